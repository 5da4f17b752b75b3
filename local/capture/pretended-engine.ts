import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { EngineSurroundings, RecordingEngine } from '#main/recording/equipment/capture-engine.ts'

/** Records nothing, but keeps each recording in its folder as a real engine does. */
export function createPretendedEngine({ folders }: Pick<EngineSurroundings, 'folders'>): RecordingEngine {
  let isVideoOn = false
  return {
    async start({ countdown, ...recording }) {
      await folders.prepareCountdown(recording.id, countdown)
      await folders.writeManifest({ ...recording, startedAt: new Date().toISOString() })
      await writeFile(join(folders.directory(recording.id), 'system.m4a'), 'sound')
    },
    async stop() {
      folders.captureEnded()
    },
    async pause() {},
    async resume() {},
    confirmCountdown() {},
    complete: async () => {},
    forget: async () => {},

    get videoEnabled() {
      return isVideoOn
    },
    sourceKind: 'window',
    microphoneEnabled: true,
    systemEnabled: true,
    microphoneName: 'Pretended microphone',
    chooseWindow: async () => {
      isVideoOn = true
      return true
    },
    selectWindow: async () => {
      isVideoOn = true
    },
    selectDetected: async () => {
      isVideoOn = true
    },
    changeVideo: async (isOn) => {
      isVideoOn = isOn
    },
    changeAudio: async () => {},
    forgetUser() {},
    audioOnly() {
      isVideoOn = false
    },
  }
}
