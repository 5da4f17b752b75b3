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

test('the page asks before it goes until what was said has become text', async () => {
  const isLeavingAsked = () => !dispatchEvent(new Event('beforeunload', { cancelable: true }))
  const voice = startWorkspace().conversations.voiceOf('otto')
  await voice.start()
  void voice.finish(true)
  expect(isLeavingAsked()).toBe(true)
  voice.cancel()
  expect(isLeavingAsked()).toBe(false)
})
