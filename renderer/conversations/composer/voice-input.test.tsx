/*
 * Runs the voice input in a real browser page against a test service, from the press on the button
 * to the text handed over. Two mocks receive the outcome: `onResult` gets the words and whether to
 * send them, and `onBusy` tells when work starts and ends. The tests also watch the opened
 * microphone tracks, since each way out of a recording must end them. Failures are staged in the
 * microphone, the recorder or the service, and one test drives the recorder alone with a fake
 * clock.
 */
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'
import type { VoiceRecorder } from './voice-recorder.ts'

const onResult = vi.fn<(text: string, send: boolean) => void>()
const onBusy = vi.fn<(isBusy: boolean) => void>()
const transcript = 'What should I prepare for my meetings tomorrow?'
const button = (name: string) => page.getByRole('button', { name })
let service: Awaited<ReturnType<typeof signInPage>>['service']
/**
 * Just the types are named here. The modules themselves are imported in `beforeAll`, after the
 * page has been signed in, because a static import would run them before that.
 */
let VoiceInput: typeof import('./voice-input.tsx').VoiceInput
let createVoiceRecorder: typeof import('./voice-recorder.ts').createVoiceRecorder

beforeAll(async () => {
  ;({ service } = await signInPage())
  ;({ VoiceInput } = await import('./voice-input.tsx'))
  ;({ createVoiceRecorder } = await import('./voice-recorder.ts'))
})

beforeEach(async () => {
  // The mocks are shared by all tests, so their calls are forgotten before each one. Clearing
  // leaves the spy on `MediaRecorder` in place, which restoring would remove.
  onResult.mockClear()
  onBusy.mockClear()
  recorders.mockClear()
  await page.viewport(1000, 700)
})

/**
 * Each call makes a new recorder unless the test passes its own `voice`, which wins because the
 * props are spread last.
 */
const show = (props: { hasContent?: boolean; voice?: VoiceRecorder } = {}) =>
  mount(
    <VoiceInput voice={createVoiceRecorder({ onResult, onBusy })} {...props}>
      <button type="button">Send message</button>
    </VoiceInput>,
  )

/**
 * The real `start` still runs. The spy is there for its `contexts`, which hold the MediaRecorder
 * of each call and give the tests a way to reach it.
 */
const recorders = vi.spyOn(MediaRecorder.prototype, 'start')

/** What holds no sound can't be transcribed. */
async function someSound() {
  // The latest recorder is the one in use. Waiting for three of its pieces makes sure that there
  // is something to transcribe before the test goes on.
  const recorder = recorders.mock.contexts.at(-1) as MediaRecorder
  for (let pieces = 0; pieces < 3; pieces += 1) {
    await new Promise((resolve) => recorder.addEventListener('dataavailable', resolve, { once: true }))
  }
}

/** Whether the service has been asked for the words, and hasn't answered. */
async function isAsked() {
  const last = (await service.requests()).at(-1)
  return last?.path.includes('/listen') && !last.status
}

/** Every microphone that is opened from now on. */
function watchMicrophones() {
  const opened: MediaStreamTrack[] = []
  // Taken before the spy is installed, since the mock would otherwise call itself, and bound
  // because `getUserMedia` needs its `mediaDevices` as `this`.
  const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices)
  const spy = vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(async (constraints) => {
    const stream = await open(constraints)
    opened.push(...stream.getTracks())
    return stream
  })
  onTestFinished(() => spy.mockRestore())
  // The states are read when asked for, not when the track was opened, so a test sees 'live' turn
  // into 'ended' once a track is stopped.
  return { spy, states: () => opened.map(({ readyState }) => readyState) }
}

test.each([
  ['Transcribe to draft', false],
  ['Transcribe and send', true],
])('"%s" hands over what was said', async (choice, send) => {
  const { states } = watchMicrophones()
  show()
  await button('Start voice input').click()
  await expect.element(page.getByRole('status')).toHaveTextContent('Recording')
  await expect.poll(() => document.querySelectorAll('.waveform .heard').length).toBeGreaterThan(3)
  await button(choice).click()
  // Comparing the whole list of calls also proves that the words were handed over exactly once.
  await expect.poll(() => onResult.mock.calls).toEqual([[transcript, send]])
  expect(onBusy.mock.calls).toEqual([[true], [false]])
  expect(states()).toEqual(['ended'])
  const requests = await service.requests()
  expect(requests.findLast(({ path }) => path.includes('/listen'))?.headers['content-type']).toBe(
    'audio/webm',
  )
})

test('a browser that writes no WebM records MP4', async () => {
  // Every format is reported as unsupported, WebM included. The content type of the request then
  // shows what the recording was sent as.
  const formats = vi.spyOn(MediaRecorder, 'isTypeSupported').mockReturnValue(false)
  onTestFinished(() => formats.mockRestore())
  show()
  await button('Start voice input').click()
  await expect.element(page.getByRole('status')).toHaveTextContent('Recording')
  await someSound()
  await button('Transcribe to draft').click()
  await expect.poll(() => onResult.mock.calls).toEqual([[transcript, false]])
  const requests = await service.requests()
  expect(requests.findLast(({ path }) => path.includes('/listen'))?.headers['content-type']).toBe('audio/mp4')
})

test('Escape gives everything up, at any moment', async () => {
  const { states } = watchMicrophones()
  show()
  await button('Start voice input').click()
  await expect.element(page.getByRole('status')).toHaveTextContent('Recording')
  await userEvent.keyboard('{Escape}')
  await expect.element(button('Start voice input')).toBeVisible()

  // The service holds back its answer to the next transcription, so that the second Escape falls
  // between the request and the answer.
  await service.next('POST /provider-proxy/deepgram/v1/listen', { hold: true })
  await button('Start voice input').click()
  await expect.element(page.getByRole('status')).toHaveTextContent('Recording')
  await someSound()
  await button('Transcribe and send').click()
  await expect.element(button('Sending voice message')).toBeDisabled()
  // Without this wait, Escape could come before the request was made, and the test would miss the
  // case that it is about.
  await expect.poll(isAsked).toBe(true)
  await userEvent.keyboard('{Escape}')
  // The answer is let go after the user gave up, and must no longer reach `onResult`.
  await service.release()
  await expect.element(button('Start voice input')).toBeVisible()
  expect(states()).toEqual(['ended', 'ended'])
  expect(onResult).not.toHaveBeenCalled()
  expect(onBusy.mock.lastCall).toEqual([false])
})

test('a microphone that is granted after the user gave up is closed again', async () => {
  const { spy, states } = watchMicrophones()
  // The watching implementation is kept and called later, so the track that is granted late is
  // still recorded in `states`.
  const open = spy.getMockImplementation()
  const leave = Promise.withResolvers<void>()
  spy.mockImplementation(async (constraints) => {
    await leave.promise
    return open?.(constraints) ?? new MediaStream()
  })
  show()
  await button('Start voice input').click()
  await userEvent.keyboard('{Escape}')
  leave.resolve()
  // The list is empty until the microphone is granted, so this passes when the late track has been
  // both opened and stopped.
  await expect.poll(states).toEqual(['ended'])
  await expect.element(button('Start voice input')).toBeVisible()
})

test.each([
  ['NotAllowedError', 'Microphone access was denied. Allow Tandelo in'],
  ['NotFoundError', 'Could not access the microphone. Check'],
])('tells what to do after a %s', async (name, text) => {
  // Replaces the watching implementation with a refusal, so no track is opened and the error's
  // name decides which advice appears.
  watchMicrophones().spy.mockRejectedValue(new DOMException('', name))
  show()
  await button('Start voice input').click()
  await expect.poll(() => document.querySelector('[role="alert"]')?.textContent).toContain(text)
  expect(onBusy.mock.lastCall).toEqual([false])
})

test.each([
  [
    'disconnected',
    'Microphone disconnected. Please reconnect and try again.',
    ({ stream }: MediaRecorder) => stream.getTracks()[0]?.dispatchEvent(new Event('ended')),
  ],
  [
    'heard for too long',
    'Recording is too large. Try a shorter message.',
    (recorder: MediaRecorder) => {
      // Events made by hand spare the test a long recording: one piece of 25 * 1024 * 1024 =
      // 26,214,400 bytes, then four bytes more.
      const data = new Blob([new Uint8Array(25 * 1024 * 1024)])
      recorder.dispatchEvent(new BlobEvent('dataavailable', { data }))
      recorder.dispatchEvent(new BlobEvent('dataavailable', { data: new Blob(['more']) }))
    },
  ],
])('a microphone that is %s ends the recording', async (_, text, happen) => {
  const { states } = watchMicrophones()
  show()
  await button('Start voice input').click()
  await expect.element(page.getByRole('status')).toHaveTextContent('Recording')
  happen(recorders.mock.contexts.at(-1) as MediaRecorder)
  await expect.element(page.getByRole('alert')).toHaveTextContent(text)
  expect(states()).toEqual(['ended'])
  expect(onResult).not.toHaveBeenCalled()
})

test('what was said while the connection was lost needn’t be said again', async () => {
  // The connection is dropped for the next request alone, so the retry below gets its answer.
  await service.next('POST /provider-proxy/deepgram/v1/listen', { drop: 'request' })
  show()
  await button('Start voice input').click()
  await expect.element(page.getByRole('status')).toHaveTextContent('Recording')
  await someSound()
  await button('Transcribe and send').click()
  await expect
    .poll(() => document.querySelector('[role="alert"]')?.textContent)
    .toContain('Connection lost. Please try again.')
  await button('Retry').click()
  // The choice to send is remembered through the failure: Retry hands over `true` without asking
  // again.
  await expect.poll(() => onResult.mock.calls).toEqual([[transcript, true]])
  // A single start means that the retry used the sound already recorded. The busy state ends with
  // the failure and begins anew with the retry.
  expect(recorders).toHaveBeenCalledOnce()
  expect(onBusy.mock.calls).toEqual([[true], [false], [true], [false]])
})

// Someone who leaves in the middle of a recording has made no choice, and the words then go to the
// draft and aren't sent.
test.each([
  { when: 'while they speak', choice: undefined, send: false },
  { when: 'right after “Transcribe to draft”', choice: 'Transcribe to draft', send: false },
  { when: 'right after “Transcribe and send”', choice: 'Transcribe and send', send: true },
])('what was said is not lost when its user leaves $when', async ({ choice, send }) => {
  const { states } = watchMicrophones()
  const { unmount } = show()
  await button('Start voice input').click()
  await expect.element(page.getByRole('status')).toHaveTextContent('Recording')
  await someSound()
  if (choice) await button(choice).click()
  // The component is gone before the transcript arrives, so the recorder has to finish the work
  // and report the result without it.
  unmount()
  await expect.poll(() => onResult.mock.calls).toEqual([[transcript, send]])
  expect(states()).toEqual(['ended'])
})

test('what was said in five minutes goes into the draft by itself', async () => {
  // Just these two functions are faked, so the recorder's time limit can be moved by hand while
  // the browser's own recording runs on.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const openMicrophone = () => navigator.mediaDevices.getUserMedia({ audio: true })
  const voice = createVoiceRecorder({ openMicrophone, transcribe: async () => transcript, onResult, onBusy })
  await voice.start()
  // Five minutes are 300,000 milliseconds. At 299,999 the recording must still run, and the last
  // millisecond ends it.
  vi.advanceTimersByTime(299_999)
  expect(voice.getSnapshot().phase).toBe('recording')
  vi.advanceTimersByTime(1)
  await expect.poll(() => onResult.mock.calls).toEqual([[transcript, false]])
})

test('a phone has one button, for dictation or for sending', async () => {
  // Narrower than the 1000 pixels that `beforeEach` sets, which brings up the phone's layout.
  // There `hasContent` decides which of the two buttons is drawn, and the other is absent from the
  // page, not just hidden.
  await page.viewport(390, 700)
  const { unmount } = show({ hasContent: true })
  await expect.element(button('Send message')).toBeVisible()
  expect(button('Start voice input').elements()).toEqual([])
  unmount()
  show()
  expect(button('Send message').elements()).toEqual([])
  await button('Start voice input').click()
  await expect.element(button('Stop and transcribe')).toBeVisible()
  await someSound()
  await button('Stop and transcribe').click()
  await expect.poll(() => onResult.mock.calls).toEqual([[transcript, false]])
})
