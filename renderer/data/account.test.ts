import { expect, test, vi } from 'vitest'
import { sessionOf } from '#renderer/workspace.test-support.ts'
import { createAccounts } from './account.ts'

test('a part belongs to one account; what the former one still waits for changes nobody else’s', async () => {
  const answer = Promise.withResolvers<string>()
  const accounts = createAccounts(() => (() => answer.promise) as never)
  const part = accounts.perAccount(({ id, api }) => ({ id, read: () => api('/secret') }))
  const begun: (string | null)[] = []
  const stop = accounts.eachAccount(({ id }) => begun.push(id))
  accounts.take(sessionOf('ada'))
  const { signal } = accounts.account()
  const ofAda = part()
  expect(part()).toBe(ofAda)
  const secret = ofAda.read()

  accounts.take(sessionOf('ben'))
  answer.resolve('of ada')
  await expect(secret).rejects.toThrow('Account changed')
  expect(signal.aborted).toBe(true)
  expect(part().id).toBe('ben')
  accounts.take(null)
  stop()
  accounts.take(sessionOf('cleo'))
  expect(begun).toEqual([null, 'ada', 'ben', null])
})

test('a new token keeps everything; a repeated session tells nobody', () => {
  const accounts = createAccounts(() => (async () => []) as never)
  accounts.take(sessionOf('ada'))
  const account = accounts.account()
  const listener = vi.fn()
  accounts.store.subscribe(listener)
  accounts.take(sessionOf('ada'))
  expect(listener).not.toHaveBeenCalled()
  accounts.take(sessionOf('ada', 'newer'))
  expect(listener).toHaveBeenCalledOnce()
  expect(accounts.account()).toBe(account)
  expect(account.session()?.access_token).toBe('newer')
})

test('what begins with an account hears only of later sessions', () => {
  const accounts = createAccounts(() => (async () => []) as never)
  const read = vi.fn()
  accounts.eachAccount(({ id }) => {
    if (id) accounts.onNewSession(read)
  })
  accounts.take(sessionOf('ada'))
  expect(read).not.toHaveBeenCalled()
  accounts.take(sessionOf('ada', 'newer'))
  expect(read).toHaveBeenCalledOnce()
})
