/*
 * Tests the keyboard shortcuts by sending keydown events to the window and reading the workspace's
 * state afterwards. Each test starts its own workspace and its own listener, which ends with the
 * test, since one left over would answer the keys of the next.
 */
import { expect, onTestFinished, test } from 'vitest'
import { startWorkspace } from '#renderer/workspace.test-support.ts'
import { listenToShortcuts } from './shortcuts.ts'

function startTyping(change: Parameters<ReturnType<typeof startWorkspace>['set']>[0]) {
  const workspace = startWorkspace()
  workspace.set(change)
  onTestFinished(listenToShortcuts(() => workspace))
  return workspace
}

const reply = { id: 'message' } as never
/**
 * The event must be cancelable, or preventDefault would have no effect. dispatchEvent then returns
 * false when a shortcut took the key, and true when it was left alone.
 */
const press = (key: string, modifiers: KeyboardEventInit = {}) =>
  dispatchEvent(new KeyboardEvent('keydown', { key, cancelable: true, ...modifiers }))

// Capital letters stand for what the browser reports with Shift held. The pane starts open, so
// toggling it gives false.
test.each([
  { key: 'k', modifiers: { metaKey: true }, expected: { modal: 'search', search: '' } },
  { key: 'K', modifiers: { ctrlKey: true, shiftKey: true }, expected: { modal: 'search' } },
  { key: 'n', modifiers: { ctrlKey: true }, expected: { modal: 'new', referenceGroup: null } },
  { key: 'I', modifiers: { ctrlKey: true, shiftKey: true }, expected: { pane: false } },
  { key: ',', modifiers: { metaKey: true }, expected: { modal: 'settings', settingsTab: 'meetings' } },
  { key: 'k', modifiers: {}, expected: { modal: null } },
])('$key with $modifiers gives $expected', ({ key, modifiers, expected }) => {
  const referenceGroup = { kind: 'meetings' as const, ids: ['plan'] }
  const { get } = startTyping({ pane: true, search: 'old', settingsTab: 'meetings', referenceGroup })
  const isFree = press(key, modifiers)
  expect(get()).toMatchObject(expected)
  expect(isFree).toBe(!Object.keys(modifiers).length)
})

test('Escape takes back one thing at a time, and nothing under a new chat or a confirmation', () => {
  // The new-chat modal stops Escape before the reply and the pane are looked at, so both survive.
  const { get, set } = startTyping({ reply, pane: true, modal: 'new' })
  press('Escape')
  expect(get()).toMatchObject({ reply, pane: true })

  set({ modal: null, accountMenu: true })
  const confirmation = document.createElement('div')
  confirmation.role = 'alertdialog'
  document.body.append(confirmation)
  press('Escape')
  // A command is held back by the confirmation just like Escape: modal stays null.
  press('k', { metaKey: true })
  expect(get()).toMatchObject({ accountMenu: true, reply, pane: true, modal: null })

  confirmation.remove()
  press('Escape')
  expect(get()).toMatchObject({ accountMenu: false, reply, pane: true })
  press('Escape')
  expect(get()).toMatchObject({ reply: null, pane: true })
  press('Escape')
  expect(get().pane).toBe(false)
})
