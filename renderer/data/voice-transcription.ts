import { initialize, readSession, serviceAddresses } from './client.ts'
import { t } from './texts.ts'

const largestRecording = 25 * 1024 * 1024
const timeout = 125_000

type Client = {
  initialize: typeof initialize
  readSession: typeof readSession
  serviceAddresses: typeof serviceAddresses
}

type Options = Client & { fetch: typeof fetch }

/** The same recording can't be transcribed at any time. */
export class UselessRecording extends Error {}

export function createVoiceTranscription({ initialize, readSession, serviceAddresses, fetch }: Options) {
  /** Turns a recording into text. */
  return async function transcribeVoice(audio: Blob, signal: AbortSignal) {
    await initialize()
    if (!audio.size) throw new UselessRecording(t('No audio recorded. Please try again.'))
    if (audio.size > largestRecording)
      throw new UselessRecording(t('Recording is too large. Try a shorter message.'))
    const session = await readSession()
    if (!session) throw new Error(t('Sign in to transcribe voice input.'))

    const { voiceProxy, publicKey } = serviceAddresses()
    const answer = await fetch(`${voiceProxy}?model=nova-3&punctuate=true&smart_format=true`, {
      method: 'POST',
      headers: {
        Authorization: `Bearer ${session.access_token}`,
        apikey: publicKey,
        'Content-Type': audio.type,
      },
      body: audio,
      signal: AbortSignal.any([signal, AbortSignal.timeout(timeout)]),
    })
    if (answer.status === 503) {
      throw new Error(t('Voice transcription is currently unavailable. Please try again later.'))
    }
    if (!answer.ok) {
      throw new Error(t('Voice transcription failed ({{v0}}). Please try again.', { v0: answer.status }))
    }
    const transcript = readTranscript(await answer.json())
    if (!transcript) throw new UselessRecording(t('No speech detected. Please try again.'))
    return transcript
  }
}

type Recognition = { results?: { channels?: { alternatives?: { transcript?: unknown }[] }[] } } | null

function readTranscript(answer: unknown) {
  const transcript = (answer as Recognition)?.results?.channels?.[0]?.alternatives?.[0]?.transcript
  return typeof transcript === 'string' ? transcript.trim() : ''
}

export const transcribeVoice = createVoiceTranscription({
  initialize,
  readSession,
  serviceAddresses,
  fetch: (input, init) => globalThis.fetch(input, init),
})
