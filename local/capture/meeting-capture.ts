/**
 * Stands in for the program that hears and sees a Mac for the app. It speaks the same lines and leaves the same files,
 * with real sound in which every second names itself. What it sees is the played call.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { readLines } from '#main/lines.ts'
import type { CaptureSource, HelperAction, HelperLine } from '#main/recording/capture/helper-session.ts'
import { findProgram } from '#scripts/find-program.ts'
import { readPlayedCall, showCall } from './played-call.ts'
import { createPlayedPermissions } from './played-permissions.ts'
import { markedSecond, sampleRate, type Track } from './sound-marks.ts'

const ffmpeg = findProgram('ffmpeg') ?? 'ffmpeg'
/** In milliseconds between two pieces of sound. */
const beat = 100

// The app may be gone before this is.
process.stdout.on('error', () => {})

const say = (line: HelperLine | Record<string, unknown>) => process.stdout.write(`${JSON.stringify(line)}\n`)
const permissions = createPlayedPermissions()
const look = () => showCall(readPlayedCall())

const answers: Record<string, () => object> = {
  status: permissions.all,
  devices: () => ({
    microphones: [
      { id: 'built-in', name: 'Pretended microphone', kind: 'built-in', isDefault: true },
      { id: 'headset', name: 'Pretended headset', kind: 'bluetooth', isDefault: false },
    ],
  }),
  audio: permissions.askForSound,
  'meeting-windows': () => ({
    ...look().meetingWindows(),
    screenCaptureAllowed: permissions.isAllowed('video'),
  }),
}

/** An encoder whose file can be read up to its last second, also when it is killed. */
function startEncoder(file: string, input: string[]) {
  const fragments = ['-movflags', '+frag_keyframe+empty_moov+default_base_moof', '-frag_duration', '1000000']
  return spawn(ffmpeg, ['-y', '-v', 'error', ...input, ...fragments, '-flush_packets', '1', file], {
    stdio: ['pipe', 'ignore', 'ignore'],
  })
}

const tracks = ['system', 'microphone'] as const satisfies Track[]

function record(directory: string, sources: { window: number; microphone: boolean; system: boolean }) {
  const isOn: Record<Track, boolean> = { system: sources.system, microphone: sources.microphone }
  const raw = [
    '-f',
    's16le',
    '-ar',
    `${sampleRate}`,
    '-ac',
    '1',
    '-i',
    'pipe:0',
    '-c:a',
    'aac',
    '-b:a',
    '64k',
  ]
  const encoders = tracks.map((track) => startEncoder(join(directory, `${track}.m4a`), raw))
  const timing = { microphoneOffset: 0, videoOffset: 0 }
  let film: ReturnType<typeof startEncoder> | undefined
  /** In samples. */
  let recorded = 0
  let isPaused = false
  let last = performance.now()

  const note = () => writeFileSync(join(directory, 'timing.json'), JSON.stringify(timing))
  note()

  function startFilm() {
    if (film) return
    timing.videoOffset = recorded / sampleRate
    note()
    const picture = ['-re', '-f', 'lavfi', '-i', 'testsrc2=size=640x360:rate=5', '-c:v', 'libx264']
    film = startEncoder(join(directory, 'video.mp4'), [
      ...picture,
      '-preset',
      'ultrafast',
      '-pix_fmt',
      'yuv420p',
    ])
  }
  if (sources.window !== 0) startFilm()

  /** Sound of the next samples: each second's mark, or silence of a source that is off. */
  function hear(track: Track, length: number) {
    const samples = new Int16Array(length)
    if (!isOn[track]) return samples
    for (let done = 0; done < length; ) {
      const at = recorded + done
      const second = markedSecond(Math.floor(at / sampleRate), track)
      const rest = second.subarray(at % sampleRate).subarray(0, length - done)
      samples.set(rest, done)
      done += rest.length
    }
    return samples
  }

  function catchUp() {
    const now = performance.now()
    const length = Math.floor(((now - last) / 1000) * sampleRate)
    last += (length / sampleRate) * 1000
    if (isPaused || length === 0) return
    const heard = tracks.map((track) => hear(track, length))
    recorded += length
    for (const [i, samples] of heard.entries()) encoders[i]?.stdin.write(Buffer.from(samples.buffer))
    const [computer = new Int16Array(), microphone = new Int16Array()] = heard
    const mix = computer.map((sample, i) => (sample + (microphone[i] ?? 0)) / 2)
    // A line carries two seconds at most; after a longer silence of this process the rest follows.
    for (let from = 0; from < length; from += sampleRate) {
      const text = (samples: Int16Array) =>
        Buffer.from(samples.slice(from, from + sampleRate).buffer).toString('base64')
      say({ pcm: text(mix), micPCM: text(microphone), computerPCM: text(computer) })
    }
    say({ audioLevel: isOn.microphone ? Math.abs(Math.sin(recorded / sampleRate)) : 0 })
  }
  const beats = setInterval(catchUp, beat)
  say({ ready: true })
  // The screen is only wanted once its user chooses a window.
  const captured = { ...permissions.all(), video: true }
  say({ captureStatus: { permissionDenied: Object.values(captured).includes(false), ...captured } })

  return {
    do(action: HelperAction, value = 0) {
      catchUp()
      if (action === 'pause' || action === 'resume') isPaused = action === 'pause'
      else if (action === 'microphone') isOn.microphone = value === 1
      else if (action === 'system-audio') isOn.system = value === 1
      else if (value === 0) film?.stdin.write('q')
      else startFilm()
    },
    async finish() {
      catchUp()
      clearInterval(beats)
      const ends = encoders.map((encoder) => once(encoder, 'exit'))
      for (const { stdin } of encoders) stdin.end()
      if (film && film.exitCode === null) {
        ends.push(once(film, 'exit'))
        film.stdin.write('q')
      }
      await Promise.all(ends)
    },
  }
}

/** The user always chooses the call's window, or the whole screen where there is none. */
function choose(): CaptureSource {
  const [window] = look().meetingWindows().windows
  return window
    ? { sourceKind: 'window', ...window }
    : { sourceKind: 'display', windowId: 0, appName: '', windowTitle: 'Pretended screen' }
}

function obey(recorder?: ReturnType<typeof record>) {
  let recording = recorder
  async function end() {
    await recording?.finish()
    process.exit(0)
  }
  readLines(process.stdin, (text) => {
    if (text === 'stop') return
    const { id, action, window, ...start } = JSON.parse(text)
    if (action === 'start') {
      recording = record(start.directory, {
        window: 0,
        microphone: start.microphone,
        system: start.systemAudio,
      })
      if (hasChosen) recording.do('video', 1)
      return
    }
    if (action === 'choose') {
      hasChosen = true
      say({ source: choose() })
      recording?.do('video', 1)
    } else recording?.do(action, window)
    say({ ack: id, success: true })
  })
  let hasChosen = false
  // "stop" is the last line. Without it the app is gone, and what was recorded must be whole all the same.
  process.stdin.on('end', () => void end())
}

const [command = '', directory = '', window, microphone, system] = process.argv.slice(2)
if (command === 'record')
  obey(record(directory, { window: Number(window), microphone: microphone === '1', system: system === '1' }))
else if (command === 'session') obey()
else if (command === 'permission-window') {
  const bounds = { X: 200, Y: 120, Width: 720, Height: 560 }
  setInterval(() => {
    const video = permissions.isAllowed('video')
    say({ video, settingsWindowPresent: true, bounds, reduceMotion: false })
  }, 500)
} else if (Object.hasOwn(answers, command)) say(answers[command]?.() ?? {})
else {
  say({ error: `The pretended capture helper doesn’t know "${command}".` })
  process.exitCode = 1
}
