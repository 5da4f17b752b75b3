/*
 * Types into inline drafts, fires pagehide and empties the drafts in memory, so that saveLeftTexts
 * meets them as a freshly loaded page would: in what the device keeps. What it then sends is read
 * from the stubbed PATCH answers, or its refusal from the draft itself. The last test calls
 * saveLeftDraft directly, between two texts left under one key.
 */
import { toast } from 'sonner'
import { expect, test, vi } from 'vitest'
import { deviceMemory } from '#renderer/data/device-memory.ts'
import { library } from '#renderer/data/library.ts'
import { peekLibrary } from '#renderer/data/library-cache.ts'
import { changeDraft, drafts, openDraft, saveLeftDraft } from '#renderer/kit/editors/inline-drafts.ts'
import { startWorkspace } from '#renderer/workspace.test-support.ts'
import { draftKey } from './detail/draft-key.ts'
import { saveLeftTexts } from './save-left-texts.ts'

test('what was being written about a meeting when the page went is saved at the next start', async () => {
  for (const field of ['title', 'notes']) {
    // The draft opens on 'Plan', and that stays its base: it comes back below as the value the
    // server is expected to hold.
    changeDraft(openDraft(draftKey({ id: 'plan' }, field), 'Plan'), `New ${field}`)
  }
  dispatchEvent(new Event('pagehide'))
  drafts.clear()
  const { answers, meetings } = startWorkspace()
  const saved: unknown[] = []
  answers['PATCH /meetings/plan'] = (change: object) => {
    saved.push(change)
    return { id: 'plan', ...change }
  }
  saveLeftTexts(meetings)
  // The browser lists what the device keeps in any order.
  await expect
    .poll(() => new Set(saved))
    .toEqual(
      new Set([
        { title: 'New title', expected: { title: 'Plan' } },
        { notes: 'New notes', expected: { notes: 'Plan' } },
      ]),
    )
  // Whoever opens it next waits for nothing.
  await expect.poll(() => peekLibrary(library.meeting('plan'))).toMatchObject({ id: 'plan' })
})

test('what was being written about an action then is saved as well', async () => {
  const { answers, meetings } = startWorkspace()
  const key = meetings.actions.draftKey({ id: 'tape' }, 'description')
  changeDraft(openDraft(key, 'Red'), 'Red, two rolls')
  dispatchEvent(new Event('pagehide'))
  drafts.clear()
  const saved = vi.fn(() => null)
  answers['PATCH /action-items/tape'] = saved
  saveLeftTexts(meetings)
  const change = { description: 'Red, two rolls', expected: { description: 'Red' } }
  await expect.poll(() => saved.mock.calls).toEqual([[change]])
})

test('what can’t be saved then is told where it was typed, not over another screen', async () => {
  const key = draftKey({ id: 'plan' }, 'title')
  // An empty title is refused, so the key has to be in drafts again with its error, though no
  // field has opened it.
  changeDraft(openDraft(key, 'Plan'), '')
  dispatchEvent(new Event('pagehide'))
  drafts.clear()
  saveLeftTexts(startWorkspace().meetings)
  await expect.poll(() => drafts.get(key)?.state.error).toBe('Enter a meeting title.')
  expect(toast.getToasts()).toEqual([])
})

test('what another tab leaves after that is there for whoever opens the field', async () => {
  const leave = (text: string) => deviceMemory('unsaved:title').write({ text, base: 'Plan', isLeft: true })
  leave('First')
  await saveLeftDraft('title', async () => {})
  leave('Second')
  // The field opens on 'First' while the entry was left over 'Plan'; the text that was left last
  // still wins.
  expect(openDraft('title', 'First').state.text).toBe('Second')
})
