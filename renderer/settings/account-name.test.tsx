/*
 * Edits the user's name in a real page against a test service. It covers a save by key, a save
 * after the field has gone, and answers that do not carry the new name.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { Toaster } from '#renderer/kit/toaster.tsx'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

/**
 * These modules are imported only after the page is signed in; static imports would be evaluated
 * before this line.
 */
const { service } = await signInPage()
const { AccountName } = await import('./account-name.tsx')
const { account, useUser } = await import('#renderer/data/account.ts')
const { library } = await import('#renderer/data/library.ts')
const { peekLibrary, refreshLibrary } = await import('#renderer/data/library-cache.ts')

function Name() {
  const user = useUser()
  return user && <AccountName user={user} />
}

/**
 * Opens the editor and fills it without saving. The caller decides how the edit ends: by key, or
 * by unmounting.
 */
async function type(name: string) {
  const { unmount } = mount(<Name />)
  await page.getByRole('button').click()
  await userEvent.fill(page.getByRole('textbox'), name)
  return { unmount }
}

test('a new name is also that of the user among the people', async () => {
  // Saving refreshes the people only if they have been loaded already; without this line the poll
  // below would find none.
  await refreshLibrary(library.people)
  // The spaces are trimmed before saving, so the button and the list both show "Ann".
  await type(' Ann ')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('button', { name: 'Ann' })).toHaveFocus()
  await expect.poll(() => peekLibrary(library.people)?.find(({ is_self }) => is_self)?.name).toBe('Ann')
})

test('a name whose field has gone is saved all the same, and offered again when that fails', async () => {
  // Only one answer fails, so the retry from the notice can succeed.
  await service.next('PUT /user', { status: 500 })
  const { unmount } = await type('Zoe')
  // The effect's cleanup saves the name. By the time the failure arrives there is no field to show
  // it under, so it becomes a notice.
  unmount()
  mount(
    <>
      <Name />
      <Toaster />
    </>,
  )
  const retry = page.getByRole('button', { name: 'Retry' })
  await expect.element(retry).toBeInTheDocument()
  // A busy computer takes longer to use the mouse than a notice stays.
  ;(retry.element() as HTMLElement).click()
  await expect.element(page.getByRole('button', { name: 'Zoe' })).toBeVisible()
})

test.each([
  ['nobody', () => ({})],
  ['the user as before', (user: unknown) => user],
])('an answer with %s saves no name', async (whom, answer) => {
  const before = account().session()?.user
  // The answer is a success by status, yet its user lacks the new name, and that has to count as a
  // failure.
  await service.next('PUT /user', { body: answer(before) })
  await type(`Not ${whom}`)
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('alert')).toHaveTextContent("Couldn't save your name. Try again.")
  expect(account().session()?.user).toEqual(before)
  // A field that goes would save once more, during the next test.
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('textbox')).not.toBeInTheDocument()
})
