import { mkdtemp, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished, vi } from 'vitest'
import type { RecordingAccess } from '#bridge/contract.ts'
import { createPretendedEngine } from '#local/capture/pretended-engine.ts'
import { createPlayedClock } from '../played-clock.test-support.ts'
import { createMeetingDetection } from './detection/create-meeting-detection.ts'
import { RecordingController, type RemoteRemoval } from './recording-controller.ts'
import { createRecordingFolders } from './recording-folders.ts'
import type { RecordingParts } from './recording-parts.ts'
import { createRecordingState } from './recording-state.ts'

export const mira = { owner: 'mira', token: 'token of Mira' }
export const ben = { owner: 'ben', token: 'token of Ben' }

/**
 * Desktop recording over real folders, with an engine that only pretends and a clock that stands still. Given the
 * `root` of another one, it is the app after a restart.
 */
export async function pretendRecording({ platform = 'darwin' as NodeJS.Platform, root = '' } = {}) {
  root ||= await mkdtemp(join(tmpdir(), 'recordings-'))
  // A recording that is still being sent when its test ends writes there once more.
  onTestFinished(() => rm(root, { recursive: true, force: true, maxRetries: 5 }))
  const clock = createPlayedClock()
  /** What the service does with a recording's folder. */
  const upload = vi.fn(async (_folder: string) => {})
  const forget = vi.fn(async (_id: string, _owner: string) => {})
  const folders = createRecordingFolders({ root, now: clock.now, sync: upload, forget })
  const engine = createPretendedEngine({ folders })
  const update = vi.fn()
  const onLimit = vi.fn()
  const saved = vi.fn()
  const removeRemote = vi.fn(async (_id: string, _token: string): Promise<RemoteRemoval> => 'removed')
  const controller = new RecordingController({
    engine,
    folders,
    clock,
    changed: () => update(),
    saved,
    removeRemote,
    onLimit,
  })
  const allowed: RecordingAccess = { microphone: true, systemAudio: true, video: true, supported: true }
  const parts = {
    platform,
    apiUrl: 'http://service',
    clock,
    state: createRecordingState(),
    controller,
    engine,
    detection: createMeetingDetection(),
    access: {
      recordingAccess: async () => allowed,
      openRecordingSettings: vi.fn(async () => {}),
      closePermissionGuide: vi.fn(),
    },
    update,
    navigate: vi.fn(),
    isInstalling: vi.fn(() => false),
  } satisfies RecordingParts
  await controller.setSession(mira)
  /** Stops the recording and waits until the service has it, or has failed to take it. */
  async function stopAndSend() {
    await controller.stop()
    await controller.whenSent()
  }
  return {
    ...parts,
    parts,
    folders,
    allowed,
    stopAndSend,
    upload,
    forget,
    removeRemote,
    saved,
    onLimit,
    root,
    kept: () => readdir(root),
  }
}

/** The engine or the folders, as the steps that their controller takes with them. */
export type Steps = Record<string, (...args: unknown[]) => Promise<void>>

/** Holds the next call of a step until it is released. */
export function hold<Step extends string>(holder: Record<Step, unknown>, step: Step) {
  const gate = Promise.withResolvers<void>()
  // It may be rejected before the step is taken.
  gate.promise.catch(() => {})
  const steps = holder as Steps
  const real = steps[step]
  vi.spyOn(steps, step).mockImplementationOnce(async (...args) => {
    await gate.promise
    await real?.(...args)
  })
  return gate
}
