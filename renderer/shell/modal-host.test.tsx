import { expect, test } from 'vitest'
import { app } from '#renderer/app/app.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { ModalHost } from './modal-host.tsx'

test('a search begun over an open file lies on top of it, and takes what is typed at once', async () => {
  const dialogs = () =>
    [...document.querySelectorAll('[aria-modal="true"]')].map(({ ariaLabel }) => ariaLabel)
  mount(<ModalHost />)
  app().set({
    searchFile: { path: 'plan.txt', name: 'Plan.txt', mimeType: 'text/plain', size: 4, workspace: '' },
  })
  await expect.poll(dialogs).toEqual(['Plan.txt'])
  app().set({ modal: 'search' })
  // Before the next frame, which a busy page shows late.
  await Promise.resolve()
  expect(document.activeElement?.role).toBe('combobox')
  await expect.poll(dialogs).toEqual(['Plan.txt', 'Search'])
})
