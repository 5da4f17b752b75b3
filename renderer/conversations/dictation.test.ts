/*
 * Checks what becomes of dictated words when the user moves on before they are written down. Each
 * test starts a workspace, records with the voice of `ada`, changes the place in the app state and
 * then looks at the drafts, the focus or the errors shown. Transcription is replaced, so that the
 * outcome is known.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { transcribeVoice } from '#renderer/data/voice-transcription.ts'
import { startWorkspace, testBot } from '#renderer/workspace.test-support.ts'

// Vitest lifts this above the imports, so the workspace gets the replacement too. Each recording
// reads as "Ada" unless a test says otherwise.
vi.mock('#renderer/data/voice-transcription.ts', () => ({
  transcribeVoice: vi.fn(async () => 'Ada'),
  UselessRecording: class extends Error {},
}))

const ada = { section: 'bots', selected: 'ada' } as const
const ben = { section: 'bots', selected: 'ben' } as const
const list = { section: 'team', selected: 'ada' } as const
const meeting = { section: 'meetings', selected: 'ada' } as const
const bots = [testBot('ada'), testBot('ben')]

// `draft` names the one draft that has to grow. In a meeting that is `library`, although `ada` is
// selected there as well.
test.each([
  { move: 'from a conversation to another', from: ada, to: ben, draft: 'ada' },
  { move: 'from a conversation to a phone’s list of bots', from: ada, to: list, draft: 'ada' },
  { move: 'from a conversation to a meeting', from: ada, to: meeting, draft: 'ada' },
  { move: 'from a meeting to a conversation', from: meeting, to: ben, draft: 'library' },
] as const)('words stay where they were said when their user goes $move', async ({ from, to, draft }) => {
  const { conversations, get, set } = startWorkspace()
  const drafts = { ada: 'Hello', ben: 'Hi', library: 'Hey' }
  set({ bots, drafts, ...from })
  const voice = conversations.voiceOf('ada')
  await voice.start()
  set(to)
  voice.leave()
  // `leave` is not awaited here, so the test waits for the idle phase before it reads the drafts.
  await expect.poll(() => voice.getSnapshot().phase).toBe('idle')
  // From `ada` to `ben`, "Hello" becomes "Hello Ada", while "Hi" and "Hey" have to stay as they
  // are.
  expect(get().drafts).toEqual({ ...drafts, [draft]: `${drafts[draft]} Ada` })
})

test.each([
  { who: 'whoever has waited for them', isElsewhere: false },
  { who: 'nobody who writes elsewhere by then', isElsewhere: true },
])('the words lead $who into the message', async ({ isElsewhere }) => {
  const notes = document.body.appendChild(document.createElement('textarea'))
  onTestFinished(() => notes.remove())
  const focusComposer = vi.fn()
  const { conversations, set } = startWorkspace({ services: { focusComposer } })
  set({ bots, ...ada })
  const voice = conversations.voiceOf('ada')
  await voice.start()
  if (isElsewhere) notes.focus()
  await voice.finish(true)
  expect(focusComposer.mock.calls.length > 0).toBe(!isElsewhere)
})

test.each([
  { who: 'somebody who has gone on', to: ben, told: 1 },
  { who: 'nobody who sees it in the composer', to: ada, told: 0 },
])('a failure to send what was said is told to $who', async ({ to, told }) => {
  // Holds for one call only; later ones succeed again.
  vi.mocked(transcribeVoice).mockRejectedValueOnce(new Error('Connection lost'))
  const { conversations, set, showError } = startWorkspace()
  set({ bots, ...ada })
  const voice = conversations.voiceOf('ada')
  await voice.start()
  // Awaited only after the move, so that the failure meets a user who is already elsewhere.
  const heard = voice.finish(true)
  set(to)
  await heard
  expect(showError).toHaveBeenCalledTimes(told)
})
