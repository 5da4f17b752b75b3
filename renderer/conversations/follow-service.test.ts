import { expect, test } from 'vitest'
import type { ThreadEvent } from '#common/records/thread-event.ts'
import { publishEvent } from '#renderer/data/events/event-bus.ts'
import { startWorkspace } from '#renderer/workspace.test-support.ts'
import { followService } from './follow-service.ts'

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
  publishEvent(change)
  await expect.poll(() => asked).toBe(2)
  expect(requests).toEqual([])
})
