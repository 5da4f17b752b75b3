import { once } from 'node:events'
import { access, mkdir, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { MeetingPlatform, PendingRecording } from '#bridge/contract.ts'
import { ignoreMissing } from '../ignore-missing.ts'
import { createStateFile } from '../state-file.ts'
import { t } from '../texts.ts'
import type { RecordingUpload } from './equipment/capture-engine.ts'
import type { TitleSource } from './equipment/meeting-detection.ts'
import { isFullDisk, tellOfFullDisk } from './full-disk.ts'

/** What a recording is, written once when it starts. */
export type RecordingManifest = {
  id: string
  /** The only user who sees, uploads or removes it. */
  owner: string
  title: string
  titleSource: TitleSource
  /** Null when unknown. */
  meetingPlatform?: MeetingPlatform | null
  /** ISO 8601. */
  startedAt: string
}

/** Why a recording isn't on the service yet. */
type RecordingFailure = Required<Pick<PendingRecording, 'error' | 'authRequired' | 'isOutage' | 'failureAt'>>

/** Does what is left to do before an upload. The signal tells that nobody wants that any more. */
type Complete = (signal: AbortSignal) => Promise<void>

const uuid = /^[\da-f]{8}-[\da-f]{4}-[\da-f]{4}-[\da-f]{4}-[\da-f]{12}$/i
const journalLifetime = 7 * 24 * 60 * 60_000

/**
 * The recordings on this computer, each in a folder of its own. Its files alone tell how far it has come, so that
 * a crash at any moment loses nothing:
 *
 * - `countdown.json`: nobody has said that it should be kept;
 * - `failure.json`: why the last attempt to upload it failed;
 * - `unwanted.json`: its user wants it removed, and the service must agree. It isn't sent any more;
 * - `uploaded.json`: the service has it. The folder stays;
 * - `canceled.json`: thrown away. Nothing of it is sent any more, and the folder goes as soon as the service has
 *   forgotten the meeting, too.
 */
export function createRecordingFolders({
  root,
  now,
  sync,
  forget,
}: {
  root: string
  now: () => number
  /** Deletes what the service may have of the owner's recording. */
  forget: (id: string, owner: string) => Promise<void>
  /** Brings what is in the folder to the service. The signal tells that nobody wants that any more. */
  sync: (directory: string, recording: RecordingUpload, signal: AbortSignal) => Promise<void>
}) {
  /** The recording that is being captured. */
  let captureId: string | undefined
  /** Thrown away, and being finished by whoever did so. */
  const canceling = new Set<string>()
  /** Uploads by recording. Each has ended once nothing more of it can reach the service. */
  const uploads = new Map<string, { unwanted: AbortController; ended: Promise<unknown> }>()

  function directory(id: string) {
    if (!uuid.test(id)) throw new Error(t('Invalid meeting ID'))
    return join(root, id)
  }

  const write = (id: string, name: string, value: unknown, flag = 'w') =>
    writeFile(join(directory(id), name), JSON.stringify(value), { mode: 0o600, flag }).catch(tellOfFullDisk)

  /** Whoever makes room by throwing recordings away may have none for the mark. */
  const mark = (id: string, name: string) =>
    writeFile(join(directory(id), name), '{}', { mode: 0o600 }).catch((error) => {
      if (!isFullDisk(error)) throw error
    })

  async function discard(id: string) {
    canceling.add(id)
    uploads.get(id)?.unwanted.abort()
    await mark(id, 'canceled.json').catch(ignoreMissing)
  }

  /**
   * Throws a recording away. The service holds nobody up: it is told afterwards, and once `silence` has settled. Until
   * then something may still be on its way there that would bring the meeting back.
   */
  async function cancel(id: string, isForgotten = false, silence?: Promise<void>) {
    const folder = directory(id)
    if (captureId === id) captureId = undefined
    const isProvisional = await exists(join(folder, 'countdown.json'))
    await discard(id)
    const manifest = isForgotten || isProvisional ? undefined : await readManifest(id).catch(() => undefined)
    if (manifest) return void finishCancel(manifest, silence)
    await removeCanceled(folder)
    canceling.delete(id)
  }

  async function finishCancel({ id, owner }: RecordingManifest, silence?: Promise<void>) {
    canceling.add(id)
    try {
      await uploads.get(id)?.ended
      const folder = directory(id)
      const files = await readdir(folder)
      const media = files.filter((name) => name !== 'manifest.json' && name !== 'canceled.json')
      for (const name of media) await remove(join(folder, name))
      // The disk may have been too full for it.
      await mark(id, 'canceled.json')
      await silence
      await forget(id, owner)
      await removeCanceled(folder)
    } catch {
      // The mark stays, so the next look at the folders tries again.
    } finally {
      canceling.delete(id)
    }
  }

  const readManifest = async (id: string) =>
    (await readJson(join(directory(id), 'manifest.json'))) as RecordingManifest

  /** Rejects unless the recording may be sent. */
  async function requireWanted(id: string) {
    const folder = directory(id)
    const has = (name: string) => exists(join(folder, name))
    if (await has('countdown.json')) throw new Error('Countdown recording is not confirmed')
    // Thrown away since it was listed, and perhaps half gone.
    const isLeft = !canceling.has(id) && (await exists(folder))
    if (!isLeft || (await has('canceled.json')) || (await has('unwanted.json'))) throw unavailable()
  }

  async function send(recording: RecordingUpload, complete: Complete, signal: AbortSignal) {
    const folder = directory(recording.id)
    await requireWanted(recording.id)
    if (await exists(join(folder, 'uploaded.json'))) return
    await complete(signal)
    signal.throwIfAborted()
    await sync(folder, recording, signal)
    if (!signal.aborted) await uploaded(recording.id)
  }

  const uploaded = (id: string) =>
    createStateFile(join(directory(id), 'uploaded.json'))
      .write({ id, uploadedAt: new Date(now()).toISOString() })
      .catch(tellOfFullDisk)

  /** The recording in the folder, when it waits for its owner. Clears away what has had its time. */
  async function examine(id: string, owner: string): Promise<PendingRecording | undefined> {
    const folder = directory(id)
    const isCanceled = await exists(join(folder, 'canceled.json'))
    const manifest = await readManifest(id).catch((error) => {
      if (!isCanceled) throw error
    })
    if (!manifest) return void (await remove(folder))
    if (manifest.owner !== owner) return
    if (isCanceled) return canceling.has(id) ? undefined : void finishCancel(manifest)
    if (await exists(join(folder, 'countdown.json'))) {
      if (id !== captureId) await remove(folder)
      return
    }
    await removeOldJournals(folder, now() - journalLifetime)
    if (await exists(join(folder, 'uploaded.json'))) return
    const failure = await readJson(join(folder, 'failure.json')).catch(() => undefined)
    const { error, authRequired, isOutage, failureAt } = (failure ?? {}) as Partial<RecordingFailure>
    const isUnwanted = await exists(join(folder, 'unwanted.json'))
    return {
      id,
      title: manifest.title || t('Meeting recording'),
      started_at: manifest.startedAt,
      ...(failureAt && { error, authRequired, isOutage, failureAt }),
      ...(isUnwanted && { isUnwanted, error: t('Could not remove recording. Please try again.') }),
    }
  }

  return {
    directory,
    readManifest,
    /** Makes the folder of a recording that is about to start. One with a countdown is lost unless it is confirmed. */
    async prepareCountdown(id: string, countdown: boolean) {
      await mkdir(directory(id), { recursive: true, mode: 0o700 }).catch(tellOfFullDisk)
      captureId = id
      if (countdown) await write(id, 'countdown.json', {})
    },
    /** Fails when the folder has one already. */
    writeManifest: (manifest: RecordingManifest) => write(manifest.id, 'manifest.json', manifest, 'wx'),
    async confirmCountdown(id: string) {
      if (id !== captureId) throw new Error('Recording changed')
      await rm(join(directory(id), 'countdown.json'), { force: true })
    },
    captureEnded() {
      captureId = undefined
    },
    /** Notes that its user wants it removed: until the service knows that it stays listed, but isn't sent any more. */
    unwanted: (id: string) =>
      mark(id, 'unwanted.json').catch((error) => {
        ignoreMissing(error)
        throw unavailable()
      }),
    /**
     * Resolves once the service has it, and rejects as soon as it is thrown away, whatever the service still has to
     * answer. An error with `authRequired` wants the user to sign in again; one with `isOutage` may pass by itself.
     */
    async upload(recording: RecordingUpload, complete: Complete) {
      const { id } = recording
      const unwanted = new AbortController()
      const sent = send(recording, complete, unwanted.signal).finally(() => uploads.delete(id))
      uploads.set(id, { unwanted, ended: sent.catch(() => {}) })
      const thrownAway = once(unwanted.signal, 'abort').then(() => {
        throw unavailable()
      })
      await Promise.race([sent, thrownAway])
    },
    /** Notes that the service has it. */
    uploaded,
    /** Notes what went wrong, to be shown with the pending recording. */
    failed: (id: string, error: string, { authRequired = false, isOutage = false } = {}) =>
      write(id, 'failure.json', { error, authRequired, isOutage, failureAt: new Date(now()).toISOString() }),
    /** Notes that the recording is unwanted, while it is still being captured or sent. `cancel` follows. */
    discard,
    cancel,
    /** The owner's recordings that are neither uploaded nor thrown away. */
    async pending(owner: string) {
      const entries = await readdir(root, { withFileTypes: true }).catch(ignoreMissing)
      const found: PendingRecording[] = []
      for (const entry of entries ?? []) {
        if (!entry.isDirectory()) continue
        // A folder that can't be read, or isn't one of ours, hides no other.
        const recording = await examine(entry.name, owner).catch(() => undefined)
        if (recording) found.push(recording)
      }
      return found
    },
  }
}

export type RecordingFolders = ReturnType<typeof createRecordingFolders>

/** What live transcription keeps beside the sound is of no use after a week. */
async function removeOldJournals(folder: string, before: number) {
  const sources = join(folder, 'live-sources.bin')
  const transcript = join(folder, 'live-transcript.jsonl')
  const isOld = async (path: string) => {
    const file = await stat(path).catch(ignoreMissing)
    return file !== undefined && file.mtimeMs < before
  }
  if (await isOld(transcript)) {
    await rm(transcript, { force: true })
    await rm(sources, { force: true })
  } else if (await isOld(sources)) await rm(sources, { force: true })
}

const unavailable = () => new Error(t('Pending recording unavailable.'))

const readJson = async (path: string): Promise<unknown> => JSON.parse(await readFile(path, 'utf8'))

const remove = (folder: string) => rm(folder, { recursive: true, force: true, maxRetries: 3 })

/** Its mark may only go after its manifest: without the mark, that stands for a recording that waits. */
async function removeCanceled(folder: string) {
  await remove(join(folder, 'manifest.json'))
  await remove(folder)
}

const exists = (path: string) =>
  access(path).then(
    () => true,
    (error) => ignoreMissing(error) ?? false,
  )
