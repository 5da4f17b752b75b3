import { readFile, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { AnswerError, isFinalRefusal } from '#common/answer-error.ts'
import { ignoreMissing } from '../../ignore-missing.ts'
import { runToolUntil } from '../../run-tool.ts'
import { createStateFile } from '../../state-file.ts'
import { t } from '../../texts.ts'
import type { SyncRecording } from '../equipment/recording-equipment.ts'
import { RecordingAuthError } from '../recording-auth-requests.ts'
import type { RecordingManifest } from '../recording-folders.ts'
import { prepareRecording } from './prepare-recording.ts'
import { type SignedAddress, sendPart } from './send-part.ts'

/** In bytes. */
const partSize = 8 * 1024 * 1024
/** In milliseconds. */
const timeLimits = {
  answer: 60_000,
  /** The service puts the parts together meanwhile. */
  finalAnswer: 150_000,
  silence: 120_000,
}

/** The first two wait for an assistant of the service to record the meeting: nothing of this recording is there. */
const refused = new Set(['scheduled', 'capturing', 'failed', 'uncertain', 'canceled'])

type SyncOptions = {
  /** FFmpeg; undefined where it is missing. */
  encoder: string | undefined
  request?: typeof fetch
  prepare?: typeof prepareRecording
  send?: typeof sendPart
  limits?: typeof timeLimits
}

/**
 * Brings a recording to the service: says that it exists, prepares what was captured, and sends it in parts. Each part
 * that arrived is noted in the folder, so another attempt goes on where the last one ended. A recording that the
 * service already has in full is only noted. The signal ends what takes long; an answer of the service is awaited even
 * then, for what was asked may still be done.
 */
export function createSyncRecording({
  encoder,
  request = fetch,
  prepare = prepareRecording,
  send = sendPart,
  limits = timeLimits,
}: SyncOptions): SyncRecording {
  return async function syncRecording(directory, { id, title }, { apiUrl, credentials, signal }) {
    const path = (name: string) => join(directory, name)
    const text = await readFile(path('manifest.json'), 'utf8').catch(ignoreMissing)
    if (text === undefined) throw new Error(t('Recording manifest missing. Local files retained.'))
    const manifest: RecordingManifest = JSON.parse(text)
    const evidence = parseEvidence(await readFile(path('screen-evidence.json'), 'utf8').catch(ignoreMissing))

    async function ask(address: string, method = 'POST', body?: unknown): Promise<Record<string, unknown>> {
      const attempt = async (refresh: boolean) => {
        const token = await credentials(manifest.owner, refresh)
        signal.throwIfAborted()
        return request(apiUrl + address, {
          method,
          headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
          body: body === undefined ? undefined : JSON.stringify(body),
          signal: AbortSignal.timeout(address.endsWith('/finalize') ? limits.finalAnswer : limits.answer),
        }).catch(interrupted)
      }
      let answer = await attempt(false)
      if (answer.status === 401) answer = await attempt(true)
      if (answer.status === 401) throw new RecordingAuthError(t('Sign in to continue'))
      // What isn't JSON doesn't come from the service.
      const content = await answer.json().catch(interrupted)
      if (!answer.ok) {
        // A list of faults has no words for the user.
        const reason = typeof content?.detail === 'string' && content.detail
        const failed = t('Recording upload failed. Local files retained.')
        const error = new AnswerError(reason || failed, answer.status)
        throw Object.assign(error, { isOutage: !isFinalRefusal(error) })
      }
      return content ?? {}
    }

    async function upload() {
      const { save_recordings } = await ask('/recording-preferences', 'GET')
      const isVideoWanted = save_recordings !== false
      if (!encoder) throw new Error(t('Recording encoder is missing. Local files retained.'))
      await prepare(directory, encoder, isVideoWanted, runToolUntil(signal))

      const tracks: Record<string, number> = { audio: (await stat(path('audio.m4a'))).size }
      const video = isVideoWanted && (await stat(path('playback.mp4')).catch(ignoreMissing))
      if (video) tracks.video = video.size
      await ask(`/recordings/${id}/manifest`, 'POST', { tracks, microphoneOffset: 0, videoOffset: 0 })

      const progress = createStateFile(path('cloud-upload-device.json'))
      // Without it, as on a full disk, parts that arrived are sent again. That does no harm.
      const arrived = ((await progress.read().catch(() => undefined)) ?? {}) as Record<string, true>
      for (const [track, size] of Object.entries(tracks)) {
        const file = path(track === 'audio' ? 'audio.m4a' : 'playback.mp4')
        for (let part = 0; part * partSize < size; part += 1) {
          const key = `${track}/${part}`
          if (arrived[key]) continue
          const address = await ask(`/recordings/${id}/upload`, 'POST', { track, part })
          const start = part * partSize
          const length = Math.min(partSize, size - start)
          const status = await send({ file, start, length }, address as SignedAddress, {
            longestSilence: limits.silence,
            signal,
          }).catch(interrupted)
          // 412: it is stored already.
          if (status !== 412 && (status < 200 || status > 299)) interrupted(status)
          arrived[key] = true
          await progress.write(arrived).catch(() => {})
        }
      }
      await ask(`/recordings/${id}/finalize`).catch(async (error) => {
        // The service lacks what it seemed to have: the next attempt sends everything.
        if (isFinalRefusal(error)) await rm(path('cloud-upload-device.json'), { force: true })
        throw error
      })
    }

    const { status, error } = await ask('/recordings', 'POST', {
      id,
      title,
      source: 'desktop',
      title_source: manifest.titleSource,
      screen_evidence: evidence,
      ...(manifest.meetingPlatform && { meeting_platform: manifest.meetingPlatform }),
      started_at: manifest.startedAt,
    })
    // An answer that doesn't say so is no proof that the service has it.
    if (typeof status !== 'string') interrupted('No status')
    if (status === 'uploading') await upload()
    else if (refused.has(String(status)))
      throw new Error(error ? String(error) : t('Recording needs attention. Local files retained.'))
  }
}

function interrupted(cause: unknown): never {
  const error = new Error(t('Upload interrupted. Open the meeting and retry the upload.'), { cause })
  throw Object.assign(error, { isOutage: true })
}

/** It only adds to a recording. Torn, as a capture leaves it that breaks off, it must not keep that from being sent. */
function parseEvidence(text = ''): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
