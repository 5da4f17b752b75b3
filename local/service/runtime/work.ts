/*
 * Builds the set of steps with which a bot plays out its answer: typing, tool calls, streamed
 * text, files, jobs and background workers. Steps publish events to the run's log, and what should
 * last also goes into the account's conversation, files or jobs. Timed steps share one pause that
 * is bound to the run's stop signal. Delegated work gets a set of steps of its own, built on the
 * worker's run and log.
 */
import { randomUUID } from 'node:crypto'
import type { ChatMessage } from '#common/records/chat-message.ts'
import type { Job } from '#common/records/job.ts'
import type { RunStreamEvent } from '#common/run-stream/run-stream-event.ts'
import { computersOf } from '../browsers/browser-computers.ts'
import type { ServiceContext } from '../context.ts'
import type { ComputerState } from '../contract.ts'
import { composeMessage, saveMessage } from '../conversations.ts'
import { pause as pauseAtPace } from '../pause.ts'
import { attachmentOf, type StoredFile } from '../stored-files.ts'
import type { Account } from '../world.ts'

export type RunEvent = RunStreamEvent

type Running = {
  account: Account
  bot: string
  run: { id: string }
  log: { add: (event: RunEvent) => void }
  stop: AbortController
}

type Delegate = (account: Account, bot: string, task: (state: Running) => Promise<void>) => void

/** The steps that a bot can take while it answers `message`. Each ends with an error once the run is stopped. */
export function createWork(
  context: ServiceContext,
  { account, bot, run, log, stop }: Running,
  { message, delegate }: { message: ChatMessage; delegate: Delegate },
) {
  const { now, world } = context
  const about = { bot_id: bot, run_id: run.id }
  const time = () => new Date(now()).toISOString()

  const pause = (milliseconds: number) => pauseAtPace(context, milliseconds, stop.signal)

  // The log and the conversation get the same composed record, so readers of the run and later
  // readers of the conversation see one message, not two.
  function post(details: Partial<ChatMessage>) {
    const posted = composeMessage(context, account, bot, { role: 'assistant', ...details })
    log.add({ type: 'message', ...about, message: posted })
    return saveMessage(context, account, bot, posted)
  }

  async function type(milliseconds = 700) {
    log.add({ type: 'typing', ...about, started_at: time() })
    await pause(milliseconds)
  }

  async function use(description: string, milliseconds = 1400) {
    // Ties the finish event to its start. If the pause throws, no finish event follows.
    const call_id = randomUUID()
    log.add({ type: 'tool_call', ...about, call_id, phase: 'start', description })
    await pause(milliseconds)
    log.add({ type: 'tool_call', ...about, call_id, phase: 'finish' })
  }

  /** Writes markdown word by word. What stands when the run is stopped stays in the conversation. */
  async function say(markdown: string, details: Partial<ChatMessage> = {}) {
    await type()
    // Composed once, so that the partial messages and the final one are versions of a single
    // draft.
    const draft = composeMessage(context, account, bot, { role: 'assistant', ...details })
    let written = ''
    try {
      // Each match is a word with the blanks behind it: `Hi  you` gives `Hi  ` and `you`. Blanks
      // before the first word are dropped, and empty markdown gives no partial messages.
      for (const word of markdown.match(/\S+\s*/g) ?? []) {
        written += word
        // Carries the whole text so far, not just the new word, so a reader can replace what it
        // shows without adding pieces up.
        log.add({
          type: 'message',
          ...about,
          message: { ...draft, content: written, data: { ...draft.data, streaming: true } },
        })
        await pause(24)
      }
    } finally {
      const said = { ...draft, content: written.trimEnd() }
      // The bot can be gone from the account by the time the text ends; then nothing more is
      // logged or saved for it.
      if (account.bots.some(({ id }) => id === bot)) {
        log.add({ type: 'message', ...about, message: said })
        saveMessage(context, account, bot, said)
      }
    }
  }

  function react(emoji: string) {
    // The stored copy may have changed since the run got `message`; starting from it keeps those
    // changes next to the reaction.
    const newest = account.messages.get(bot)?.find(({ id }) => id === message.id) ?? message
    const reacted = { ...newest, data: { ...newest.data, bot_reaction: { emoji } } }
    log.add({ type: 'message', ...about, message: reacted })
    saveMessage(context, account, bot, reacted)
  }

  function shareFile({ name, mimeType, text }: { name: string; mimeType: string; text: string }) {
    const bytes = new TextEncoder().encode(text)
    // `size` counts UTF-8 bytes, not characters: `é` counts as 2.
    const file: StoredFile = { id: randomUUID(), bot, name, mimeType, size: bytes.byteLength, bytes }
    // Stored before the message that names it goes out, so the file can be found as soon as a
    // client asks for it.
    account.files.set(file.id, file)
    return post({ kind: 'file', data: attachmentOf(account, file) })
  }

  function addJob(details: Pick<Job, 'name' | 'instruction'> & Partial<Job>) {
    // `details` is spread last, so a caller can replace any default, such as the trigger.
    const job: Job = { id: randomUUID(), trigger: 'on-demand', enabled: true, running: false, ...details }
    account.jobs.set(bot, [...(account.jobs.get(bot) ?? []), job])
    world.announce(account.user.id, { type: 'jobs', entity: job.id, bot })
    return post({ kind: 'job', data: { action: 'created', title: job.title ?? job.name, name: job.name } })
  }

  /** Lets a worker go through the steps in the background, then reports what came of it. */
  function delegateTo(activities: string[], report: string) {
    delegate(account, bot, async (worker) => {
      const helper = createWork(context, worker, { message, delegate })
      for (const activity of activities) {
        const call = {
          type: 'worker_activity' as const,
          bot_id: bot,
          run_id: worker.run.id,
          call_id: randomUUID(),
        }
        worker.log.add({ ...call, phase: 'start', activity, generated_at: time() })
        // Waits on the worker's stop signal, not on that of the run that delegated the work.
        await helper.pause(3500)
        worker.log.add({ ...call, phase: 'finish', generated_at: time() })
      }
      helper.post({ content: report })
    })
  }

  /** The bot's own browser. */
  const computers = computersOf(context)
  const browser = {
    open: (site: ComputerState['site']) => void computers.browse(account, bot, site),
    look: () => computers.look(bot),
    restart: () => computers.restart(bot),
  }

  return { account, bot, message, browser, pause, type, use, say, post, react, shareFile, addJob, delegateTo }
}

export type Work = ReturnType<typeof createWork>
