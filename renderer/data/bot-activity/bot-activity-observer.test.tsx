import { expect, it } from 'vitest'
import type { Bot } from '#common/records/bot.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

const { owner, service } = await signInPage({ account: 'lively', botPace: 0 })
const { account } = await import('../account.ts')
const { api } = account()
const { chatTransport } = await import('../client.ts')
const { watchEvents } = await import('../events.ts')
const { submitChat } = await import('../runs.ts')
const { botActivity, BotActivityObserver, useActivityBots } = await import('../bot-activity.ts')

function BusyBots({ bots }: { bots: Bot[] }) {
  return useActivityBots(bots)
    .filter(({ busy }) => busy)
    .map(({ id }) => id)
    .join()
}

it('marks a bot from the moment it takes a message until it has answered', async () => {
  const bots = await api<Bot[]>('/bots')
  const bot = bots[0]?.id ?? ''
  const { place } = mount(
    <>
      <BusyBots bots={bots} />
      <BotActivityObserver owner={owner} transport={chatTransport} watch={watchEvents} />
    </>,
  )
  const seen: string[] = []
  botActivity.subscribe(() =>
    seen.push(
      botActivity
        .getSnapshot()
        .map(({ bot_id }) => bot_id)
        .join(),
    ),
  )

  const body = { content: 'Hello', mode: 'interrupt', request_id: crypto.randomUUID(), attachments: [] }
  await submitChat(owner, bot, body, chatTransport)
  await expect.poll(() => seen).toContain(bot)
  await expect.poll(() => seen.at(-1)).toBe('')
  expect(place.textContent).toBe('')
  const requested = async (path: RegExp) =>
    (await service.requests()).filter((request) => path.test(request.path)).length
  expect(await requested(/^\/v2\/activity\/threads\/[^/]+\/stream$/)).toBe(1)
  // The list is read at the start, and once more because a thread went idle.
  await expect.poll(() => requested(/^\/v2\/activity\/threads$/)).toBe(2)
})
