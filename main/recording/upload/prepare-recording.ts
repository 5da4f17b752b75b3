import { randomUUID } from 'node:crypto'
import { readdir, readFile, rename, rm, stat } from 'node:fs/promises'
import { extname, join } from 'node:path'
import type { RecordingTiming } from '#bridge/contract.ts'
import { ignoreMissing } from '../../ignore-missing.ts'
import { type RunTool, runTool } from '../../run-tool.ts'
import { t } from '../../texts.ts'
import { runEncoder } from '../encoder.ts'

/** A track that was captured in several pieces. Offsets are in seconds; a negative one marks a piece to leave out. */
type Piece = { file: string; offset: number }
type AudioSegments = { duration: number } & Record<SoundTrack, Piece[]>
type SoundTrack = 'system' | 'microphone'

/** In seconds. */
const longestRecording = 21_600
const mostPieces = 5

/**
 * Makes what the service takes from what was captured: `audio.m4a`, the computer's sound and the microphone in one,
 * and `playback.mp4`, the picture with that sound, where there is one and `video` wants it. What is there already
 * isn't made again.
 */
export async function prepareRecording(
  directory: string,
  encoder: string,
  video: boolean,
  run: RunTool = runTool,
) {
  const path = (name: string) => join(directory, name)
  const start = (args: string[]) => runEncoder(run, encoder, args)
  const input = (name: string) => ['-protocol_whitelist', 'file,pipe', '-i', path(name)]

  /** A name never holds half a file. Nor do two encoders share one: the program outlives an app that is killed. */
  async function encode(name: string, args: string[]) {
    const extension = extname(name)
    const unfinished = path(`${name.slice(0, -extension.length)}-${randomUUID()}.tmp${extension}`)
    try {
      await start([...args, unfinished])
      await rename(unfinished, path(name))
    } finally {
      await rm(unfinished, { force: true }).catch(() => {})
    }
  }

  /** Whether the file has anything to play: a header alone is what a capture leaves that was broken off at once. */
  async function holds(name: string, stream: 'a' | 'v') {
    if (!(await hasContent(path(name)))) return false
    const look = [...input(name), '-map', `0:${stream}:0`, '-t', '1', '-c', 'copy']
    try {
      await start([...look, '-abort_on', 'empty_output', '-f', 'null', '-'])
      return true
    } catch (error) {
      // Only the program's own verdict counts, not that it was ended or couldn't start.
      if (typeof (error as { code?: unknown }).code === 'number') return false
      throw error
    }
  }

  async function joinPieces({ duration, ...tracks }: AudioSegments) {
    if (!isBetween(duration, 0, longestRecording) || duration === 0) throw invalidTiming()
    const found: [SoundTrack, Piece[]][] = []
    for (const track of ['system', 'microphone'] as const) {
      const pieces = tracks[track].filter(({ offset }) => !(offset < 0))
      const isValid = ({ file, offset }: Piece) =>
        new RegExp(`^${track}-[0-4]\\.m4a$`).test(file) && isBetween(offset, 0, duration)
      if (pieces.length > mostPieces || !pieces.every(isValid)) throw invalidTiming()
      const whole: Piece[] = []
      for (const piece of pieces) if (await holds(piece.file, 'a')) whole.push(piece)
      found.push([track, whole])
    }
    if (found.every(([, pieces]) => pieces.length === 0)) throw incomplete()
    for (const [track, pieces] of found) {
      if (await hasContent(path(`${track}.m4a`))) continue
      const delayed = pieces.map(({ offset }, i) => `[${i}:a]adelay=${milliseconds(offset)}:all=1[p${i}]`)
      const all = pieces.map((_, i) => `[p${i}]`).join('')
      const mix = `${all}amix=inputs=${pieces.length}:normalize=0,apad,atrim=duration=${duration}[a]`
      const sound =
        pieces.length > 0
          ? [
              ...pieces.flatMap(({ file }) => input(file)),
              '-filter_complex',
              [...delayed, mix].join(';'),
              '-map',
              '[a]',
            ]
          : ['-f', 'lavfi', '-i', 'anullsrc=r=24000:cl=mono']
      await encode(`${track}.m4a`, [...sound, '-t', `${duration}`, '-ac', '1', '-ar', '24000', '-c:a', 'aac'])
    }
  }

  async function mixTracks(microphoneOffset: number) {
    const delay = `adelay=${milliseconds(microphoneOffset)}:all=1`
    const hasSystem = await holds('system.m4a', 'a')
    const hasMicrophone = await holds('microphone.m4a', 'a')
    if (!hasSystem && !hasMicrophone) throw incomplete()
    const [inputs, graph] =
      hasSystem && hasMicrophone
        ? [
            [...input('system.m4a'), ...input('microphone.m4a')],
            `[1:a]${delay}[m];[0:a][m]amix=inputs=2:duration=longest:normalize=1[a]`,
          ]
        : hasSystem
          ? [input('system.m4a'), '[0:a]anull[a]']
          : [input('microphone.m4a'), `[0:a]${delay}[a]`]
    const format = [
      '-vn',
      '-ac',
      '1',
      '-ar',
      '24000',
      '-c:a',
      'aac',
      '-b:a',
      '64k',
      '-movflags',
      '+faststart',
    ]
    await encode('audio.m4a', [
      ...inputs,
      '-filter_complex',
      graph,
      '-map',
      '[a]',
      '-t',
      `${longestRecording}`,
      ...format,
    ])
  }

  for (const name of await readdir(directory))
    if (/\.tmp\.m(4a|p4)$/.test(name)) await rm(path(name), { force: true }).catch(() => {})

  const { microphoneOffset, videoOffset } = await readTiming(path('timing.json'))
  const segments = await readSegments(path('audio-segments.json'))
  if (!(await hasContent(path('audio.m4a')))) {
    if (segments) await joinPieces(segments)
    await mixTracks(microphoneOffset)
  }
  if (!video || (await hasContent(path('playback.mp4'))) || !(await holds('video.mp4', 'v'))) return
  const streams = ['-map', '0:v:0', '-map', '1:a:0', '-c', 'copy', '-movflags', '+faststart']
  await encode('playback.mp4', [
    '-itsoffset',
    `${videoOffset}`,
    ...input('video.mp4'),
    ...input('audio.m4a'),
    ...streams,
    '-t',
    `${longestRecording}`,
  ])
}

async function readTiming(file: string): Promise<RecordingTiming> {
  // A capture that broke off may not have written it: its tracks then begin together.
  const timing = JSON.parse((await readFile(file, 'utf8').catch(ignoreMissing)) ?? '{}')
  const microphoneOffset = Number(timing.microphoneOffset || 0)
  const videoOffset = Number(timing.videoOffset || 0)
  if (!isBetween(microphoneOffset, 0, 60) || !isBetween(videoOffset, -60, longestRecording))
    throw invalidTiming()
  return { microphoneOffset, videoOffset }
}

async function readSegments(file: string): Promise<AudioSegments | undefined> {
  const text = await readFile(file, 'utf8').catch(ignoreMissing)
  if (text === undefined) return undefined
  const { duration, system = [], microphone = [] } = JSON.parse(text)
  if (!Array.isArray(system) || !Array.isArray(microphone)) throw invalidTiming()
  return { duration, system, microphone }
}

/** An empty file counts as none. */
async function hasContent(file: string) {
  const found = await stat(file).catch(ignoreMissing)
  return found !== undefined && found.size > 0
}

const isBetween = (value: unknown, least: number, most: number) =>
  typeof value === 'number' && value >= least && value <= most
const milliseconds = (seconds: number) => Math.round(seconds * 1000)
const invalidTiming = () => new Error(t('Invalid recording timing'))
const incomplete = () => new Error(t('Audio recording is incomplete; local files retained.'))
