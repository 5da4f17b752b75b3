/*
 * Runs the deletion of an account against prepared answers. Each test chooses what the request to
 * delete and the later question about it bring, then checks the store, the callbacks and how often
 * the service was asked.
 */
import { expect, test, vi } from 'vitest'
import { startAccount } from '#renderer/workspace.test-support.ts'
import { createAccountDeletion } from './account-deletion.ts'

const lost = new TypeError('Failed to fetch')

/**
 * `answer` is for the request to delete, `deletion` for the question that follows a failure. An
 * error in either place makes that call fail.
 */
function startDeletion(answer: unknown, deletion: unknown = { pending: false }) {
  const { account, answers, countOf, end } = startAccount()
  answers['DELETE /account'] = answer
  answers['GET /account/deletion'] = deletion
  const onBusyChange = vi.fn()
  const onDeleted = vi.fn(async () => end())
  const created = createAccountDeletion({
    account,
    isPaused: async () => (await account.api<{ pending: boolean }>('/account/deletion')).pending,
    onBusyChange,
    onDeleted,
  })
  return { ...created, answers, countOf, end, onBusyChange, onDeleted, get: created.store.getState }
}

test('two presses delete the account once, and forget it here', async () => {
  const request = Promise.withResolvers<object>()
  const { start, countOf, onBusyChange, onDeleted, get } = startDeletion(() => request.promise)
  // The first press sets `isRunning` before it waits for anything, so the second finds it set and
  // returns at once.
  const presses = [start(), start()]
  expect(get()).toMatchObject({ isRunning: true, hasStarted: true })
  request.resolve({})
  await Promise.all(presses)
  expect(countOf('DELETE /account')).toBe(1)
  expect(onDeleted).toHaveBeenCalledOnce()
  expect(onBusyChange.mock.calls).toEqual([[true], [false]])
})

test.each([
  ['that the service refuses', new Error('Try later.'), { pending: false }, 'Try later.'],
  ['that failed halfway', new Error('Try later.'), { pending: true }, ''],
  ['whose answer was lost', lost, { pending: true }, ''],
  ['that may have arrived', lost, lost, 'Connection lost. Please try again.'],
])('tells the truth about a deletion %s', async (_, answer, deletion, error) => {
  // A pending deletion leaves the error empty, since `look` returns true and `start` stops there.
  // With false, or with no answer while the account's signal stands, the message is set.
  const { start, onDeleted, get } = startDeletion(answer, deletion)
  await start()
  expect(get()).toEqual({ hasStarted: true, isRunning: false, error })
  expect(onDeleted).not.toHaveBeenCalled()
})

test('nobody goes back before it is known whether the account is there', async () => {
  const { start, leave, answers, countOf, get } = startDeletion(lost, lost)
  await start()
  // The failed start has asked once. Leaving asks again, which makes two, and this answer settles
  // the doubt, so the second `leave` asks nothing.
  answers['GET /account/deletion'] = { pending: false }
  await leave()
  expect(countOf('GET /account/deletion')).toBe(2)
  await leave()
  expect(countOf('GET /account/deletion')).toBe(2)
  expect(get().error).toBe('')
})
