import { createReadStream } from 'node:fs'
import http from 'node:http'
import https from 'node:https'
import { pipeline } from 'node:stream/promises'

type FilePart = { file: string; start: number; length: number }
export type SignedAddress = { url: string; headers?: Record<string, string> }

/**
 * Sends a piece of a file as it is read from disk, with no headers but those given, and answers the status. `fetch`
 * would lose an answer that comes before it has sent everything, and hold the whole piece in memory. However long it
 * takes over a slow line, it goes on; one that carries nothing for `longestSilence` milliseconds is dead.
 */
export async function sendPart(
  { file, start, length }: FilePart,
  { url, headers }: SignedAddress,
  { longestSilence, signal }: { longestSilence: number; signal: AbortSignal },
) {
  const { promise, resolve, reject } = Promise.withResolvers<number>()
  const { request } = url.startsWith('https:') ? https : http
  const sending = request(
    url,
    { method: 'PUT', headers: { ...headers, 'content-length': length }, signal },
    (answer) => {
      answer.resume()
      resolve(answer.statusCode ?? 0)
    },
  )
  sending.setTimeout(longestSilence, () => sending.destroy(new Error('The line is dead')))
  sending.on('error', reject)
  const content = createReadStream(file, { start, end: start + length - 1, highWaterMark: 1024 * 1024 })
  pipeline(content, sending).catch(reject)
  return promise
}
