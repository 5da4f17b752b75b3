import { expect, test, vi } from 'vitest'
import type { Session } from './client.ts'
import { createVoiceTranscription } from './voice-transcription.ts'

const heard = (transcript: unknown) =>
  Response.json({ results: { channels: [{ alternatives: [{ transcript }] }] } })

function setUp(answer: () => Response, signedIn = true) {
  const fetch = vi.fn(async (_input: RequestInfo | URL, _init?: RequestInit) => answer())
  const transcribe = createVoiceTranscription({
    initialize: async () => null,
    serviceAddresses: () => ({ voiceProxy: 'http://voice/listen', publicKey: 'key' }) as never,
    readSession: async () => (signedIn ? ({ access_token: 'token' } as Session) : null),
    fetch,
  })
  return {
    fetch,
    transcribe: (size = 3) =>
      transcribe(new Blob([new Uint8Array(size)], { type: 'audio/mp4' }), new AbortController().signal),
  }
}

test('turns a recording into text', async () => {
  const { fetch, transcribe } = setUp(() => heard(' Hello there \n'))
  expect(await transcribe(25 * 1024 * 1024)).toBe('Hello there')
  const [address, init] = fetch.mock.calls[0] ?? []
  expect(address).toBe('http://voice/listen?model=nova-3&punctuate=true&smart_format=true')
  expect(init?.headers).toEqual({
    Authorization: 'Bearer token',
    apikey: 'key',
    'Content-Type': 'audio/mp4',
  })
})

test.each<[string, () => Response]>([
  [
    'Voice transcription is currently unavailable. Please try again later.',
    () => new Response('', { status: 503 }),
  ],
  ['Voice transcription failed (402). Please try again.', () => new Response('', { status: 402 })],
  ['No speech detected. Please try again.', () => heard('  ')],
  ['No speech detected. Please try again.', () => Response.json({ results: {} })],
])('says "%s"', async (message, answer) => {
  await expect(setUp(answer).transcribe()).rejects.toThrow(message)
})

test('sends nothing that can’t be transcribed', async () => {
  const { fetch, transcribe } = setUp(() => heard('x'))
  await expect(transcribe(0)).rejects.toThrow('No audio recorded. Please try again.')
  await expect(transcribe(25 * 1024 * 1024 + 1)).rejects.toThrow(
    'Recording is too large. Try a shorter message.',
  )
  await expect(setUp(() => heard('x'), false).transcribe()).rejects.toThrow(
    'Sign in to transcribe voice input.',
  )
  expect(fetch).not.toHaveBeenCalled()
})
