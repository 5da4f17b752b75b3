/*
 * Checks how followService answers live events and failed messages, with a page that is signed in
 * once for the whole file. Events are published on the bus and messages go through the real
 * outbox, while the test tells the service how to answer. Both paths run asynchronously, so the
 * tests poll for a visible sign before they go on.
 */
import { toast } from 'sonner'
import { expect, test } from 'vitest'
import type { ThreadEvent } from '#common/records/thread-event.ts'
import { publishEvent } from '#renderer/data/events/event-bus.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

const { service } = await signInPage()
/**
 * Static imports would be evaluated before the sign-in above; these modules are loaded after it.
 */
const { enqueueMessage, messageOutbox } = await import('#renderer/data/outbox.ts')
const { startWorkspace, testBot } = await import('#renderer/workspace.test-support.ts')
const { followService } = await import('./follow-service.ts')

test('nothing is read of a conversation whose account is being deleted elsewhere', async () => {
  const { app, bots, conversations, countOf, requests } = startWorkspace()
  followService(conversations)
  await bots.refresh()
  app.set({ selected: 'penny' })
  const change: ThreadEvent = {
    id: '1',
    user_id: 'ada',
    event_type: 'account',
    operation: 'INSERT',
    entity_id: 'ada',
  }
  // The event names no bot, so it concerns all of them, penny included. This round shows that her
  // runs are normally read.
  publishEvent(change)
  await expect.poll(() => countOf('GET /bots/penny/runs')).toBe(1)

  requests.length = 0
  let asked = 0
  bots.checkFirst(async () => {
    asked += 1
    return false
  })
  publishEvent(change)
  await expect.poll(() => asked).toBe(1)
  // A second round gives a read that wrongly followed the first one time to show up in the
  // requests.
  publishEvent(change)
  await expect.poll(() => asked).toBe(2)
  expect(requests).toEqual([])
})

test('whoever has gone elsewhere hears which bot did not get their message', async () => {
  const { conversations, set, showError } = startWorkspace()
  set({ section: 'bots', selected: 'ben', bots: [testBot('ben'), testBot('cleo')] })
  followService(conversations)
  for (const bot of ['ben', 'cleo']) {
    await service.next('POST /messages', { status: 422 })
    await enqueueMessage(`/bots/${bot}/messages`, { content: 'Hello', request_id: crypto.randomUUID() })
    // The failure must be in before the next answer is prepared, so that each message meets its
    // own 422.
    await expect.poll(() => messageOutbox.getSnapshot().at(-1)?.state).toBe('failed')
  }
  expect(showError).toHaveBeenCalledExactlyOnceWith('Could not send to cleo. Retry your message.')
})

test('that a message did not leave is no longer told once its user has sent it again', async () => {
  const { conversations, set, showError } = startWorkspace()
  showError.mockImplementation((text) => toast.error(text, { id: text }))
  // Not a bot of the test before: failures are told by path, and an older failed entry with the
  // same path would keep the toast.
  set({ section: 'bots', selected: 'ben', bots: [testBot('ben'), testBot('dora')] })
  followService(conversations)
  await service.next('POST /messages', { status: 422 })
  const id = crypto.randomUUID()
  await enqueueMessage('/bots/dora/messages', { content: 'Hello', request_id: id })
  await expect.poll(() => toast.getToasts().length).toBe(1)
  await service.next('POST /messages', { body: { run_id: 'answer' } })
  await messageOutbox.retry(id)
  await expect.poll(() => toast.getToasts()).toEqual([])
})
