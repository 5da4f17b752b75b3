import { createStore } from 'zustand/vanilla'
import { chatErrorMessage } from '#renderer/data/error-message.ts'
import { isWindows } from '#renderer/data/platform.ts'
import { microphoneConstraints } from '#renderer/data/preferences.ts'
import { t } from '#renderer/data/texts.ts'
import { transcribeVoice, UselessRecording } from '#renderer/data/voice-transcription.ts'

export type VoiceState =
  /** With the reason why the last attempt ended, if it failed, and what needn't be said again. */
  | { phase: 'idle'; error: string; unheard?: { audio: Blob; send: boolean } }
  | { phase: 'starting' }
  | { phase: 'recording'; analyser: AnalyserNode }
  | { phase: 'transcribing'; send: boolean }

type Options = {
  /** Asks for the microphone, and the user for leave. */
  openMicrophone?: () => Promise<MediaStream>
  transcribe?: (audio: Blob, signal: AbortSignal) => Promise<string>
  /** `send`: at once, instead of keeping it as a draft. */
  onResult: (text: string, send: boolean) => void
  onBusy: (isBusy: boolean) => void
}

const longestRecording = 300_000
const largestRecording = 25 * 1024 * 1024
const webm = 'audio/webm;codecs=opus'
const failed = 'Transcription failed. Please try again.'

const openChosenMicrophone = async () =>
  navigator.mediaDevices.getUserMedia({ audio: await microphoneConstraints() })

/** Records one spoken message at a time and has it transcribed. What fails to be is kept for another try. */
export function createVoiceRecorder({
  openMicrophone = openChosenMicrophone,
  transcribe = transcribeVoice,
  onResult,
  onBusy,
}: Options) {
  const store = createStore<VoiceState>(() => ({ phase: 'idle', error: '' }))
  const show = (state: VoiceState) => store.setState(state, true)
  /** Aborted when the attempt ends: whatever belongs to it ends with it, and what still arrives is dropped. */
  let attempt: AbortController | undefined
  let stopRecording: (() => Promise<Blob>) | undefined

  function end(error = '', unheard?: { audio: Blob; send: boolean }) {
    if (!attempt) return
    attempt.abort()
    attempt = undefined
    stopRecording = undefined
    show({ phase: 'idle', error, unheard })
    onBusy(false)
  }

  async function start() {
    if (attempt) return
    attempt = new AbortController()
    const { signal } = attempt
    show({ phase: 'starting' })
    onBusy(true)
    try {
      const microphone = await openMicrophone()
      if (signal.aborted) return stopTracks(microphone)
      const capture = record(microphone, signal, end)
      stopRecording = capture.stop
      const limit = setTimeout(() => void finish(false), longestRecording)
      signal.addEventListener('abort', () => clearTimeout(limit))
      show({ phase: 'recording', analyser: capture.analyser })
    } catch (error) {
      if (!signal.aborted) end(microphoneFailure(error))
    }
  }

  async function finish(send: boolean) {
    if (store.getState().phase !== 'recording' || !attempt || !stopRecording) return
    await hear(stopRecording, send, attempt.signal)
  }

  /** Has the same words transcribed again. */
  async function retry() {
    const state = store.getState()
    if (attempt || state.phase !== 'idle' || !state.unheard) return
    const { audio, send } = state.unheard
    attempt = new AbortController()
    onBusy(true)
    await hear(async () => audio, send, attempt.signal)
  }

  async function hear(takeAudio: () => Promise<Blob>, send: boolean, signal: AbortSignal) {
    show({ phase: 'transcribing', send })
    let audio: Blob | undefined
    try {
      audio = await takeAudio()
      if (signal.aborted) return
      const text = await transcribe(audio, signal)
      if (signal.aborted) return
      end()
      onResult(text, send)
    } catch (error) {
      if (signal.aborted) return
      const hasReason = error instanceof Error && error.message
      const reason = hasReason ? chatErrorMessage(error) : failed
      end(t(reason), audio && !(error instanceof UselessRecording) ? { audio, send } : undefined)
    }
  }

  /** Nobody sees the recording any more, so it ends. What was said becomes a draft; what is on its way goes on. */
  function leave() {
    const state = store.getState()
    if (state.phase === 'starting') end()
    else if (state.phase === 'recording') void finish(false)
    else if (state.phase === 'idle' && !state.unheard) show({ phase: 'idle', error: '' })
  }

  return {
    getSnapshot: store.getState,
    subscribe: store.subscribe,
    start,
    finish,
    retry,
    cancel: () => end(),
    leave,
  }
}

export type VoiceRecorder = ReturnType<typeof createVoiceRecorder>

/** Records until it is stopped, which gives the microphone back, or until `signal` aborts. */
function record(microphone: MediaStream, signal: AbortSignal, fail: (error: string) => void) {
  const release = new AbortController()
  signal.addEventListener('abort', () => release.abort())
  release.signal.addEventListener('abort', () => stopTracks(microphone))

  const sound = new AudioContext()
  release.signal.addEventListener('abort', () => void sound.close())
  const analyser = new AnalyserNode(sound, { fftSize: 128 })
  sound.createMediaStreamSource(microphone).connect(analyser)

  const chunks: Blob[] = []
  // Safari writes WebM only since 18.4.
  const mimeType = MediaRecorder.isTypeSupported(webm) ? webm : 'audio/mp4'
  const recorder = new MediaRecorder(microphone, { mimeType })
  const listening = { signal }
  recorder.addEventListener(
    'dataavailable',
    ({ data }) => {
      if (data.size) chunks.push(data)
      const size = chunks.reduce((sum, chunk) => sum + chunk.size, 0)
      if (size > largestRecording) fail(t('Recording is too large. Try a shorter message.'))
    },
    listening,
  )
  recorder.addEventListener(
    'error',
    () => fail(t('Microphone recording failed. Please try again.')),
    listening,
  )
  for (const track of microphone.getAudioTracks()) {
    const onEnded = () => fail(t('Microphone disconnected. Please reconnect and try again.'))
    track.addEventListener('ended', onEnded, { signal: release.signal })
  }
  release.signal.addEventListener('abort', () => {
    if (recorder.state !== 'inactive') recorder.stop()
  })
  const stopped = new Promise((resolve) => recorder.addEventListener('stop', resolve, { once: true }))
  recorder.start(100)

  return {
    analyser,
    /** The last piece comes only after the recorder was told to stop. */
    async stop() {
      if (recorder.state !== 'inactive') recorder.stop()
      await stopped
      release.abort()
      return new Blob(chunks, { type: mimeType.replace(/;.*/, '') })
    },
  }
}

function stopTracks(microphone: MediaStream) {
  for (const track of microphone.getTracks()) track.stop()
}

function microphoneFailure(error: unknown) {
  if (!(error instanceof DOMException && error.name === 'NotAllowedError')) {
    return t('Could not access the microphone. Check that it is connected and try again.')
  }
  return isWindows
    ? t(
        'Microphone access was denied. Enable microphone access for desktop apps in Windows Settings → Privacy & security → Microphone.',
      )
    : t('Microphone access was denied. Allow Tandelo in System Settings → Privacy & Security → Microphone.')
}
