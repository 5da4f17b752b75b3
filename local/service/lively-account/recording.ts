import { readFileSync } from 'node:fs'
import type { MediaTrack } from '../recording-media.ts'

function read(name: string): MediaTrack {
  const bytes = new Uint8Array(readFileSync(new URL(name, import.meta.url)))
  return { size: bytes.byteLength, parts: [bytes] }
}

/** What the launch meeting looked and sounded like; `scripts/draw-recording.ts` made it from its transcript. */
export const readLaunchRecording = () =>
  new Map([
    ['video', read('launch-plan.mp4')],
    ['preview', read('launch-plan.jpg')],
  ])
