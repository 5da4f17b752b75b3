/*
 * Checks in a browser where the focus goes around the dialogs of ModalHost: after a file is
 * closed, and when a search opens over one. The tests open dialogs by setting the app's state. The
 * composer's handle focuses the "Found" field, which tells a return through goOnWriting() from the
 * dialog's own return to its opener.
 */
import { expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { app } from '#renderer/app/app.ts'
import { composer } from '#renderer/conversations/composer-handle.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { ModalHost } from './modal-host.tsx'

const searchFile = { path: 'plan.txt', name: 'Plan.txt', mimeType: 'text/plain', size: 4, workspace: '' }
const dialogs = () => [...document.querySelectorAll('[aria-modal="true"]')].map(({ ariaLabel }) => ariaLabel)

test('whoever closes a file of another conversation goes on writing there, or where they opened it', async () => {
  await page.viewport(1000, 700)
  mount(<ModalHost />)
  const { place } = mount(
    <>
      <button type="button">Search</button>
      <main>
        <input aria-label="Left" />
        <textarea aria-label="Found" />
      </main>
    </>,
  )
  const [search, left, found] = place.querySelectorAll<HTMLElement>('button, input, textarea')
  composer.current = { focus: () => found?.focus(), addReference() {}, removeReference() {} }
  onTestFinished(() => {
    composer.current = null
  })
  // meanwhile runs with the file open, so it can change the page beneath before Escape.
  async function openAndClose(opener = left, meanwhile = () => {}) {
    opener?.focus()
    app().set({ searchFile })
    await expect.poll(() => document.activeElement?.ariaLabel).toBe('Plan.txt')
    meanwhile()
    await userEvent.keyboard('{Escape}')
    await expect.poll(dialogs).toEqual([])
  }
  // "Left" lies in main and gets the focus back, so the composer isn't asked.
  await openAndClose()
  await expect.poll(() => document.activeElement).toBe(left)
  // The button is outside main, so closeFile() moves on to the composer.
  await openAndClose(search)
  await expect.poll(() => document.activeElement).toBe(found)
  // A hidden field can't take the focus back, which leads to the composer as well.
  await openAndClose(left, () => left?.toggleAttribute('hidden'))
  await expect.poll(() => document.activeElement).toBe(found)
})

test('a search begun over an open file lies on top of it, and takes what is typed at once', async () => {
  mount(<ModalHost />)
  app().set({ searchFile })
  await expect.poll(dialogs).toEqual(['Plan.txt'])
  app().set({ modal: 'search' })
  // Before the next frame, which a busy page shows late.
  await Promise.resolve()
  expect(document.activeElement?.role).toBe('combobox')
  // The dialogs are listed in page order, so the last one lies on top.
  await expect.poll(dialogs).toEqual(['Plan.txt', 'Search'])
})
