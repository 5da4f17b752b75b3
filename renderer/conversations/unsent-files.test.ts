import { expect, test } from 'vitest'
import { ownSignOut } from '#renderer/data/own-sign-out.ts'
import { browserOutboxStorage } from '#renderer/data/queue-storage.ts'
import { startWorkspace } from '#renderer/workspace.test-support.ts'
import { keepUnsentFiles } from './unsent-files.ts'

/** The page as it comes up after a reload. */
async function load() {
  const { conversations, end } = startWorkspace()
  await keepUnsentFiles(conversations)
  const { attachments } = conversations
  return {
    attachments,
    names: () => attachments.filesOf('otto').map(({ name, status }) => `${name} ${status}`),
    end,
  }
}

test('a file that isn’t sent outlives a reload with its bytes, until its user sends or removes it, or signs out', async () => {
  const first = await load()
  first.attachments.add('otto', [new File(['ticket'], 'Ticket.txt', { type: 'text/plain' })])
  first.attachments.add('otto', [new File(['seat'], 'Seat.txt')])
  await expect.poll(first.names).toEqual(['Ticket.txt ready', 'Seat.txt ready'])
  first.attachments.remove('otto', first.attachments.filesOf('otto')[1]?.id ?? '')

  const second = await load()
  expect(second.names()).toEqual(['Ticket.txt ready'])
  const [ticket] = second.attachments.filesToSend('otto', 'otto')
  expect(await ticket?.blob?.text()).toBe('ticket')
  second.attachments.clear('otto')

  const third = await load()
  expect(third.names()).toEqual([])
  third.attachments.add('otto', [new File(['plan'], 'Plan.txt')])
  await expect.poll(third.names).toEqual(['Plan.txt ready'])
  const kept = browserOutboxStorage('tandelo-unsent-files')
  await expect.poll(() => kept.load('ada')).toHaveLength(1)
  // As if that tab had been closed, and its user signed out in another one
  sessionStorage.clear()
  const last = await load()
  expect(last.names()).toEqual([])
  ownSignOut('ada').write('done')
  last.end()
  await expect.poll(() => kept.load('ada')).toEqual([])
})
