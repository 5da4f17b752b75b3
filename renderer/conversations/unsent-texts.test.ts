import { expect, test } from 'vitest'
import { ownSignOut } from '#renderer/data/own-sign-out.ts'
import { startWorkspace } from '#renderer/workspace.test-support.ts'
import { keepUnsentTexts } from './unsent-texts.ts'

/** The page as it comes up after a reload, or for somebody else. */
function load(user = 'ada') {
  const { conversations, get, end } = startWorkspace({ user })
  keepUnsentTexts(conversations)
  return { write: conversations.setDraft, written: () => get().drafts, end }
}

test('a text that isn’t sent outlives a reload and a refused session, and goes with its user', () => {
  const { write } = load()
  write('otto', 'Book the')
  write('nora', 'Sent')
  write('nora', '')
  expect(load('ben').written()).toEqual({})
  const { written, end } = load()
  expect(written()).toEqual({ otto: 'Book the' })
  // The service has ended the session, or the user has.
  end()
  const next = load()
  expect(next.written()).toEqual({ otto: 'Book the' })
  ownSignOut('ada').write('done')
  next.end()
  expect(load().written()).toEqual({})
})

test('a reload takes a meeting’s link back out unless its user has written beside it', () => {
  const open = () => {
    const { app, conversations, get } = startWorkspace({ user: 'mira' })
    keepUnsentTexts(conversations)
    const found = get().drafts.library
    app.set({ activeMeeting: { kind: 'meeting', id: 'm1', title: 'Plan', source: '' } })
    conversations.linkOpenMeeting()
    return { found, write: (text: string) => conversations.setDraft('library', text) }
  }
  open().write('Call Tom')
  open()
  const { found, write } = open()
  expect(found).toBe('Call Tom')
  write('Call Tom today\n\n[Plan](meeting:m1)')
  expect(open().found).toBe('Call Tom today\n\n[Plan](meeting:m1)')
})

test('the page asks before it goes until what was said has become text', async () => {
  const isLeavingAsked = () => !dispatchEvent(new Event('beforeunload', { cancelable: true }))
  const voice = startWorkspace().conversations.voiceOf('otto')
  await voice.start()
  void voice.finish(true)
  expect(isLeavingAsked()).toBe(true)
  voice.cancel()
  expect(isLeavingAsked()).toBe(false)
})
