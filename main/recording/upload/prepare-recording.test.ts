/*
 * Runs `prepareRecording` on throwaway folders, mostly with a real ffmpeg, and judges the files it
 * leaves. `openFolder` hands out helpers that write marked sound or film, start the preparation
 * and read the marks back, so a track's place in the mix can be measured. Inputs have to be
 * written before `prepare`, which decides by what lies in the folder.
 */
import { execFileSync } from 'node:child_process'
import { mkdtemp, readdir, readFile, rm, stat, truncate, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { faultsOf, readMarks, type Track, whole, writeMarks } from '#local/capture/sound-marks.ts'
import { findProgram } from '#scripts/find-program.ts'
import { runTool } from '../../run-tool.ts'
import { prepareRecording } from './prepare-recording.ts'

const ffmpeg = findProgram('ffmpeg') ?? 'ffmpeg'

async function openFolder(files: Record<string, unknown> = {}) {
  const folder = await mkdtemp(join(tmpdir(), 'prepare-'))
  onTestFinished(() => rm(folder, { recursive: true, force: true }))
  const path = (name: string) => join(folder, name)
  // Spread last, so a test's `timing.json` replaces the default as a whole: with `{
  // microphoneOffset: 61 }` no `videoOffset` is left, which reads as 0.
  const all = { 'timing.json': { microphoneOffset: 0, videoOffset: 0 }, ...files }
  for (const [name, content] of Object.entries(all)) await writeFile(path(name), JSON.stringify(content))
  const speak = (name: string, seconds: number, track: Track) =>
    writeMarks(path(name), seconds, track, { ffmpeg })
  const film = (name: string, seconds: number) =>
    execFileSync(ffmpeg, `-v error -f lavfi -i testsrc=s=64x48:r=5:d=${seconds} ${path(name)}`.split(' '))
  // `-t 0` yields a file that has a size but no sound, so `hasContent` accepts it and a trial run
  // of the encoder has to tell.
  const headerOnly = (name: string) =>
    execFileSync(ffmpeg, [
      ...`-v error -f lavfi -i anullsrc=r=16000:cl=mono -t 0`.split(' '),
      ...`-c:a aac ${path(name)}`.split(' '),
    ])
  const marks = (track: Track, name = 'audio.m4a') => readMarks(path(name), track, { ffmpeg })
  const prepare = (video = true) => prepareRecording(folder, ffmpeg, video)
  return { folder, path, speak, film, headerOnly, marks, prepare }
}

test('both sounds become one, each in its place, and the picture gets them', async () => {
  const { folder, speak, film, marks, prepare } = await openFolder({
    'timing.json': { microphoneOffset: 1.25, videoOffset: 0.5 },
  })
  // The microphone's 4 seconds, delayed by 1.25, end at 5.25, within the system track's 6, so the
  // mix lasts as long as the system track.
  await speak('system.m4a', 6, 'system')
  await speak('microphone.m4a', 4, 'microphone')
  film('video.mp4', 4)
  await writeFile(join(folder, 'audio-1.tmp.m4a'), 'left by an app that was killed')
  await prepare()
  expect(faultsOf(await marks('system'), 0, 5)).toEqual(whole)
  const microphone = await marks('microphone')
  expect(faultsOf(microphone, 0, 3)).toEqual(whole)
  expect(microphone[0]?.at).toBeCloseTo(1.25, 1)
  expect(faultsOf(await marks('system', 'playback.mp4'), 0, 5)).toEqual(whole)
  // The exact list shows that the stale `.tmp.m4a` was swept away and that no temporary file of
  // this run stayed behind.
  const made = ['audio.m4a', 'microphone.m4a', 'playback.mp4', 'system.m4a', 'timing.json', 'video.mp4']
  expect((await readdir(folder)).toSorted()).toEqual(made)

  const { mtimeMs } = await stat(join(folder, 'audio.m4a'))
  await prepare()
  expect((await stat(join(folder, 'audio.m4a'))).mtimeMs).toBe(mtimeMs)
})

// `system-2.m4a` is never written: its negative offset takes it out before anything looks for the
// file. The microphone loses its one piece the same way and becomes silence.
test('a track in pieces is put together, and one without any is silent', async () => {
  const { speak, marks, prepare } = await openFolder({
    'audio-segments.json': {
      duration: 9,
      system: [
        { file: 'system-0.m4a', offset: 0 },
        { file: 'system-1.m4a', offset: 5.5 },
        { file: 'system-2.m4a', offset: -1 },
      ],
      microphone: [{ file: 'microphone-0.m4a', offset: -1 }],
    },
  })
  await speak('system-0.m4a', 3, 'system')
  await speak('system-1.m4a', 3, 'system')
  await prepare()
  // The marks count from 0 in each piece, so second 0 of the next one turns up at 5.5.
  const found = (await marks('system')).map(({ second, at }) => [second, Math.round(at * 10) / 10])
  expect(found).toEqual([
    [0, 0],
    [1, 1],
    [2, 2],
    [0, 5.5],
    [1, 6.5],
    [2, 7.5],
  ])
  expect(await marks('microphone')).toEqual([])
})

test('a capture that broke off at once costs neither the other track nor the recording', async () => {
  const { path, speak, headerOnly, marks, prepare } = await openFolder()
  await rm(path('timing.json'))
  headerOnly('system.m4a')
  await writeFile(path('video.mp4'), 'broken')
  // The missing `timing.json` merely means offsets of 0; what is refused is a folder in which
  // neither track has sound.
  await expect(prepare()).rejects.toThrow('Audio recording is incomplete; local files retained.')
  await speak('microphone.m4a', 3, 'microphone')
  await prepare()
  expect(faultsOf(await marks('microphone'), 0, 2)).toEqual(whole)
  await expect(stat(path('playback.mp4'))).rejects.toThrow('ENOENT')
})

const piece = { file: 'system-0.m4a', offset: 0 }
// Each row breaks one rule: 61 exceeds 60 seconds, `soon` becomes `NaN` and fails the range check,
// `../` doesn't match the name pattern, offset 10 lies beyond duration 9, 6 pieces exceed 5, and a
// duration of 0 is refused separately.
test.each([
  ['a microphone that comes too late', { 'timing.json': { microphoneOffset: 61 } }],
  ['a picture without a time', { 'timing.json': { videoOffset: 'soon' } }],
  [
    'a piece from elsewhere',
    { 'audio-segments.json': { duration: 9, system: [{ ...piece, file: '../system-0.m4a' }] } },
  ],
  ['a piece beyond the end', { 'audio-segments.json': { duration: 9, system: [{ ...piece, offset: 10 }] } }],
  ['too many pieces', { 'audio-segments.json': { duration: 9, system: Array(6).fill(piece) } }],
  ['no end', { 'audio-segments.json': { duration: 0, system: [piece] } }],
])('refuses %s', async (_, files) => {
  const { folder } = await openFolder(files)
  const run = vi.fn(async () => '')
  await expect(prepareRecording(folder, ffmpeg, true, run)).rejects.toThrow('Invalid recording timing')
  expect(run).not.toHaveBeenCalled()
})

test('an encoder that is ended takes no sound with it', async () => {
  const { folder, path, speak, marks, prepare } = await openFolder()
  await speak('system.m4a', 2, 'system')
  await speak('microphone.m4a', 2, 'microphone')
  // A `code` that isn't a number is no verdict on the file. The second run tests the microphone
  // track; taking this failure for silence would mix the recording without it.
  const killed = Object.assign(new Error('killed'), { code: null, killed: true })
  let runs = 0
  const falter: typeof runTool = async (file, args, limits) => {
    runs += 1
    if (runs === 2) throw killed
    return runTool(file, args, limits)
  }
  await expect(prepareRecording(folder, ffmpeg, false, falter)).rejects.toBe(killed)
  // An empty `audio.m4a` counts as none, so the next run mixes again instead of keeping it.
  await writeFile(path('audio.m4a'), '')
  await truncate(path('audio.m4a'))
  await prepare(false)
  expect(faultsOf(await marks('microphone'), 0, 1)).toEqual(whole)
  expect(await readFile(path('timing.json'), 'utf8')).toContain('microphoneOffset')
})
