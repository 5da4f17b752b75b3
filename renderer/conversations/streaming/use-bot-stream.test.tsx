/*
 * Drives the bot stream hook and the conversation stream under it through whole exchanges, with a
 * service that waits for the test before it goes on. The hook is mounted in a small component that
 * records what it returned on each render, so a test can check the states in between as well as
 * the last one. The first two tests share one service but use different bots, which keeps their
 * conversations apart. The last test needs neither hook nor service: it follows a run on fake
 * timers with no transport.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import type { Bot } from '#common/records/bot.ts'
import type { AcceptedChat, Run } from '#common/records/run.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'
import type { BotStreamState } from './use-bot-stream.ts'

const { owner, service } = await signInPage({ account: 'lively', holdBots: true })
/**
 * Loaded with await after the sign-in: static imports would be evaluated before this module's
 * first statement, and so before there is an account to read.
 */
const { account } = await import('#renderer/data/account.ts')
const { api } = account()
const { BotActivityObserver } = await import('#renderer/data/bot-activity.ts')
const { chatTransport } = await import('#renderer/data/client.ts')
const { watchEvents } = await import('#renderer/data/events.ts')
const { submitChat } = await import('#renderer/data/runs.ts')
const { useBotStream } = await import('./use-bot-stream.ts')

const bots = await api<Bot[]>('/bots')
const noRuns: Run[] = []

type ConversationProps = { bot: string; refresh: () => Promise<void>; states: BotStreamState[] }

/**
 * Adds a state on each render, whether or not anything in it changed, so neighbours in the list
 * may be equal.
 */
function Conversation({ bot, refresh, states }: ConversationProps) {
  states.push(useBotStream(owner, bot, noRuns, refresh))
  return null
}

/** Shows a bot's conversation and keeps every state that it went through. */
function open(bot: string) {
  const states: BotStreamState[] = []
  const refresh = async () => {}
  const view = (bot: string) => (
    <>
      <BotActivityObserver owner={owner} transport={chatTransport} watch={watchEvents} />
      <Conversation {...{ bot, refresh, states }} />
    </>
  )
  const { render, unmount } = mount(view(bot))
  // `show` renders the same tree with another bot, so the hook gets new arguments in a component
  // that stays mounted.
  return { states, unmount, show: (bot: string) => render(view(bot)) }
}

function send(bot: string, content: string) {
  const body = { content, mode: 'interrupt', request_id: crypto.randomUUID(), attachments: [] }
  return submitChat(owner, bot, body, chatTransport)
}

/** Each value once, in the order in which the user saw them. */
const shown = <Value,>(values: Value[]) => values.filter((value, index) => value !== values[index - 1])

it('shows a bot at work from the message to the answer, then its worker, and nothing of it elsewhere', async () => {
  const [bot = '', other = ''] = bots.map(({ id }) => id)
  const { states, show } = open(bot)
  const now = () => states.at(-1)
  const answerIn = (state?: BotStreamState) => state?.messages.find(({ role }) => role === 'assistant')
  expect(now()).toMatchObject({ isLoading: false, finished: false, mainBusy: false, messages: [] })

  const { run_id } = await send(bot, 'Please research project tools')
  await service.release()
  await expect.poll(() => now()?.activity).toBe('Planning the research')
  await service.release()
  await expect.poll(now).toMatchObject({ typing: { run: run_id }, isLoading: true, mainBusy: true })
  // The stream stores a new object for each version of a message, so comparing by identity notices
  // each new piece, even the first, when the former value is undefined.
  do {
    const before = answerIn(now())
    await service.release()
    // The bot writes its next word only when this one is on screen.
    await expect.poll(() => answerIn(now()) !== before).toBe(true)
  } while (answerIn(now())?.data.streaming)
  const answers = states.map((state) => answerIn(state)?.content ?? '')
  expect(answers.at(-1)).toMatch(/^On it\. I’ve put a researcher on this/)
  // An answer may only grow. The end is trimmed before comparing because a piece can stop at a
  // space that the next version lays out differently; the first has no predecessor and is compared
  // with ''.
  expect(answers.every((text, index) => text.startsWith(answers[index - 1]?.trimEnd() ?? ''))).toBe(true)

  await expect.poll(() => now()?.activity).toBe('Searching the web')
  expect(now()).toMatchObject({ isLoading: false, mainBusy: false, workerBusy: true })
  await service.release()
  await expect.poll(() => now()?.activity).toBe('Reading six articles')
  // Repeats are dropped before the nulls, so a step that vanished and came back would be listed
  // twice and fail the test: A, null, A becomes A, A.
  const steps = shown(states.map(({ activity }) => activity)).filter(Boolean)
  expect(steps).toEqual(['Planning the research', 'Searching the web', 'Reading six articles'])

  // Index of the first render after the switch. Checking that one, not the last, proves that the
  // former bot's messages don't appear even for a moment.
  const before = states.length
  show(other)
  expect(states[before]).toMatchObject({ messages: [], typing: null, activity: null, workerBusy: false })
})

it('delivers a message whose conversation was left, and beside a run that goes on', async () => {
  const bot = bots[2]?.id ?? ''
  const { states, unmount } = open(bot)
  await send(bot, 'Write a long report')
  await service.release()
  await expect.poll(() => states.at(-1)?.activity).toBe('Reading your latest meetings')

  await service.next('POST /messages', { hold: true })
  const answer = send(bot, 'Rather book a train')
  // A request without a status has arrived but is not answered yet; the first message to this bot
  // has its status by now and doesn't count. Leaving before this point would not test a request
  // under way.
  const isPosted = async () =>
    (await service.requests()).some(({ path, status }) => path.endsWith(`${bot}/messages`) && !status)
  await expect.poll(() => isPosted()).toBe(true)
  unmount()
  await service.release()
  await expect(answer).resolves.toMatchObject({ accepted: true } satisfies Partial<AcceptedChat>)
})

it('joins a run six times at most, and reads the conversation after each', async () => {
  const { createConversationStream } = await import('./conversation-stream.ts')
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const stream = createConversationStream(owner, 'bot')
  // Rejects each time, to show that a failed reading of the conversation neither stops the retries
  // nor escapes as an unhandled rejection.
  const refresh = vi.fn(() => Promise.reject(new Error('offline')))
  const stop = stream.follow({ run: 'run', transport: () => null, refresh })
  // Stops one millisecond short of each delay, then crosses it: after 499 ms there has been one
  // reading, and the join at 500 ms brings the second. Five waits after the first join make six.
  for (const [joins, wait] of [500, 1_000, 2_000, 4_000, 8_000].entries()) {
    await vi.advanceTimersByTimeAsync(wait - 1)
    expect(refresh).toHaveBeenCalledTimes(joins + 1)
    expect(stream.getSnapshot().finished).toBe(false)
    await vi.advanceTimersByTimeAsync(1)
  }
  expect(refresh).toHaveBeenCalledTimes(6)
  expect(stream.getSnapshot().finished).toBe(true)
  stop()
})
