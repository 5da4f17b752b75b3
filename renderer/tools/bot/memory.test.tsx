/*
 * Mounts the memory view against a service that first refuses and then answers with a bot's own
 * memory alone. The button for another try leads from the one answer to the next, and a link in
 * that memory is clicked last.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { Bot } from '#common/records/bot.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

test('only an answer says that there is no memory, and its links leave the app alone', async () => {
  const { service } = await signInPage({ account: 'lively' })
  const { account } = await import('#renderer/data/account.ts')
  const { Memory } = await import('./memory.tsx')
  const [bot] = await account().api<Bot[]>('/bots')
  if (!bot) throw new Error('There is no bot.')
  // The view's first request gets the refusal; the one after the retry gets the memory.
  await service.next('GET /bots/:bot/memory', { status: 409, body: { detail: 'Refused' } })
  await service.next('GET /bots/:bot/memory', { body: { own: 'See [the shop](https://shop.example/)' } })
  mount(<Memory bot={bot} onError={() => {}} />)
  const retry = page.getByRole('button', { name: 'Try again' })
  await expect.element(retry).toBeVisible()
  // Covers the sentences of both parts, for neither is known to be empty yet.
  expect(page.getByText(/No .* yet/).elements()).toEqual([])

  await userEvent.click(retry)
  await expect.element(page.getByText('No shared memories yet.')).toBeVisible()
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  await userEvent.click(page.getByText('the shop'))
  expect(open.mock.lastCall?.[0]).toBe('https://shop.example/')
})
