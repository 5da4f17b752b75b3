// node scripts/draw-recording.ts: draws the recording that the local service plays, and its preview picture.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { createDays } from '#local/service/lively-account/days.ts'
import { makeMeetings } from '#local/service/lively-account/meetings.ts'
import { makePeople } from '#local/service/lively-account/people.ts'
import { findProgram } from './find-program.ts'

/**
 * Relative to the working directory, and without an ending: .mp4 and .jpg are appended below.
 */
const target = 'local/service/lively-account/launch-plan'
const [width, height, frameRate, sampleRate] = [960, 540, 10, 16_000]
/**
 * In seconds. It must equal frame / frameRate exactly for some frame, as 90 / 10 does here, or no
 * preview is written.
 */
const preview = 9

/**
 * The look and voice of one tile. The head's centre is the origin for behind and before, while
 * room uses the tile's own 470 by 258 units.
 */
type Guest = {
  color: string
  skin: string
  hair: string
  shirt: string
  /** In hertz */
  voice: number
  /** Drawn behind and before the head */
  behind: string
  before: string
  room: string
}

/**
 * The books stand on y and grow upwards from it. Each takes 11 units, so seven of them need a
 * board of 7 * 11 + 10 = 87.
 */
const shelf = (x: number, y: number, colors: string[]) =>
  colors
    .map((color, index) => {
      // Uneven but not random, so each run draws the same shelf: the first books are 34, 41, 35
      // and 42 high.
      const tall = 34 + ((index * 7) % 13)
      return `<rect x="${x + index * 11}" y="${y - tall}" width="9" height="${tall}" rx="1.5" fill="${color}" />`
    })
    .join('') +
  `<rect x="${x - 6}" y="${y}" width="${colors.length * 11 + 10}" height="4" rx="2" fill="#0002" />`

const books = ['#d58989', '#f1e5cf', '#8fa3dc', '#60a886', '#f1e5cf', '#d8b47c', '#79b9cf']

/** Everybody who speaks in the meeting, in the order of their tiles. */
const guests: Guest[] = [
  {
    color: '#b9c2f3',
    skin: '#efc6a4',
    hair: '#5b4034',
    shirt: '#4b5be0',
    voice: 165,
    behind: '<path d="M-37 8c-6-62 80-62 74 0l-3 26h-68z" />',
    before: '<path d="M-33.5 0A33.5 37.5 0 0 1 33.5 0c-16-6-30-14-38-24-6 12-16 20-29 24z" />',
    room: shelf(40, 84, books),
  },
  {
    color: '#b5d8c5',
    skin: '#8d5a3b',
    hair: '#231a17',
    shirt: '#f1e5cf',
    voice: 108,
    behind: '',
    before:
      '<path d="M-34-2A34 39 0 0 1 34-2c-4-16-12-21-34-21s-30 5-34 21z" /><g fill="none" stroke="#231a17" stroke-width="2.6"><circle cx="-13" cy="-1" r="9.5" /><circle cx="13" cy="-1" r="9.5" /><path d="M-3.5-2h7" /></g>',
    room: '<rect x="336" y="26" width="92" height="74" rx="6" fill="#fff9" /><path d="M382 26v74M336 63h92" stroke="#b5d8c5" stroke-width="4" />',
  },
  {
    color: '#e9cbe8',
    skin: '#f3d3b8',
    hair: '#d9a441',
    shirt: '#8a4f89',
    voice: 205,
    behind: '<circle cy="-44" r="17" /><path d="M-35 2c-4-56 74-56 70 0z" />',
    before: '<path d="M-33.5 0A33.5 37.5 0 0 1 33.5 0c-6-16-20-23-33.5-23s-27.5 7-33.5 23z" />',
    room: '<path d="M396 118c-4-30-26-40-40-40 4 22 18 36 40 40zm0 0c0-36 14-54 36-60 2 28-12 52-36 60z" fill="#60a886" /><path d="M378 116h36l-5 32h-26z" fill="#c98a6b" />',
  },
  {
    color: '#f0dcb9',
    skin: '#b57a52',
    hair: '#2b1d1a',
    shirt: '#2f8f86',
    voice: 188,
    behind: '<path d="M-37 0c-4-58 78-58 74 0l6 66h-86z" />',
    before: '<path d="M-33.5 0A33.5 37.5 0 0 1 33.5 0c-3-13-13-23-28-27-8 13-25 20-39 27z" />',
    room: shelf(340, 88, [...books].reverse()),
  },
]

const person = { id: '', name: 'Host', email: '', color: '', is_self: true }
const { launch } = makeMeetings(createDays(Date.now()), makePeople(), person)
const lines = launch.utterances ?? []
/**
 * A Set keeps the order of first appearance, so whoever speaks first gets guests[0]. A fifth
 * speaker would be heard, at 150 hertz, but have no tile.
 */
const speakers = [...new Set(lines.map(({ speaker }) => speaker))]
/**
 * Whole seconds, so that the counts of samples and frames are whole too. At least three seconds of
 * quiet follow the last line.
 */
const length = Math.ceil((lines.at(-1)?.end ?? 0) + 3)

/** The two tones that make a vowel, in hertz */
const vowels: Record<string, [number, number]> = {
  a: [730, 1250],
  e: [520, 1750],
  i: [340, 2100],
  o: [500, 900],
  u: [350, 800],
  y: [360, 1900],
}

/** Each vowel of what is said becomes a soft sound, at about the time when it would be heard. */
const syllables = lines.flatMap(({ speaker, text, start, end }) => {
  // Seconds per character, with 0.7 kept free for the pauses around a line. For 50 characters
  // between 10 and 15.7 it is 0.1, and a vowel at index 20 sounds at 10 + 0.1 + 2 = 12.1.
  const pace = (end - start - 0.7) / text.length
  // Neighbouring vowels make one syllable that sounds like its first letter: "ea" is an e of 0.13
  // + 2 * 0.035 = 0.2 seconds.
  return [...text.matchAll(/[aeiouy]+/gi)].map(({ 0: letters, index }) => ({
    guest: speakers.indexOf(speaker),
    at: start + 0.1 + index * pace,
    lasts: 0.13 + letters.length * 0.035,
    vowel: vowels[letters.charAt(0).toLowerCase()] ?? [500, 1500],
    // A voice sinks towards the end of a sentence.
    pitch: 1.1 - 0.22 * (index / text.length) + 0.05 * Math.sin(index * 1.7),
  }))
})

/**
 * Rises from 0 to 1 at about 0.37 of the way and fades more slowly. Outside 0 to 1 the fractional
 * powers would give NaN, hence the check.
 */
const swell = (part: number) => (part <= 0 || part >= 1 ? 0 : Math.sin(Math.PI * part ** 0.7) ** 1.5)

/**
 * Reads the same syllables as makeSound, which keeps the mouths in step with the voices.
 */
function loudness(guest: number, time: number) {
  // Half a second is enough to find a syllable that still sounds, as long as it has no more than
  // ten vowels in a row.
  const heard = syllables.filter((one) => one.guest === guest && Math.abs(one.at - time) < 0.5)
  // The 0 stands for silence: without it, Math.max of no syllables would be -Infinity.
  return Math.min(1, Math.max(0, ...heard.map(({ at, lasts }) => swell((time - at) / lasts))))
}

function makeSound() {
  const sound = new Float32Array(length * sampleRate)
  for (const { guest, at, lasts, vowel, pitch } of syllables) {
    const tone = (guests[guest]?.voice ?? 150) * pitch
    const first = Math.round(at * sampleRate)
    const count = Math.round(lasts * sampleRate)
    // Stops far below half the sample rate, 8000 hertz, above which tones would come out wrong. A
    // tone of 181.5 hertz gets 16 overtones.
    for (let overtone = 1; overtone * tone < 3000; overtone++) {
      // How close the overtone lies to each of the vowel's two tones: 1 when it hits one, about
      // 0.37 when it is 160 hertz away.
      const near = vowel.map((center) => Math.exp(-(((overtone * tone - center) / 160) ** 2)))
      const volume = (0.05 + (near[0] ?? 0) + 0.35 * (near[1] ?? 0)) / (1 + overtone * 0.25)
      for (let index = 0; index < count; index++) {
        const wave = Math.sin((2 * Math.PI * overtone * tone * index) / sampleRate)
        // Added to what is there, so that overlapping syllables mix instead of cutting each other
        // off. The swell starts and ends at 0, which avoids clicks.
        sound[first + index] = (sound[first + index] ?? 0) + 0.16 * volume * swell(index / count) * wave
      }
    }
  }
  return sound
}

function drawGuest(guest: Guest, index: number, time: number) {
  // Two tiles to a row. The fourth begins at 482, 274 and ends at 952, 532, which leaves a margin
  // of 8 in a picture of 960 by 540. Another picture size needs other numbers here.
  const [x, y] = [(index % 2) * 474 + 8, Math.floor(index / 2) * 266 + 8]
  const voice = loudness(index, time)
  const line = lines.find(({ speaker, start, end }) => {
    return speakers.indexOf(speaker) === index && time >= start && time < end - 0.3
  })
  // Who speaks moves a little; it begins and ends at rest.
  const part = line ? (time - line.start) / (line.end - 0.3 - line.start) : 0
  // The first sine is 0 at both ends of a line, so the head doesn't jump when the line begins or
  // ends.
  const sway = 4 * Math.sin(Math.PI * part) * Math.sin(time * 1.3)
  const nod = 2 * Math.sin(Math.PI * part) * Math.sin(time * 3.1)
  // A blink of 0.13 seconds comes every 3.7 seconds, shifted by 1.3 for each guest so that they
  // don't blink together.
  const isBlinking = (time + index * 1.3) % 3.7 < 0.13
  const eye = (side: number) =>
    `<ellipse cx="${side * 13}" cy="-1" rx="3" ry="${isBlinking ? 0.6 : 3.4}" fill="#2a2320" />`
  return `
    <svg x="${x}" y="${y}" width="470" height="258" viewBox="0 0 470 258">
      <rect width="470" height="258" rx="14" fill="${guest.color}" />
      ${guest.room}
      <g transform="translate(235 132) scale(1.28)">
        <g transform="translate(${sway} ${nod})" fill="${guest.hair}">${guest.behind}</g>
        <path d="M-72 104c0-44 34-54 72-54s72 10 72 54z" fill="${guest.shirt}" />
        <path d="M-13 22h26v26c0 14-26 14-26 0z" fill="${guest.skin}" />
        <path d="M-13 34c8 8 18 8 26 0v6c-8 7-18 7-26 0z" fill="#0001" />
        <g transform="translate(${sway} ${nod})">
          <ellipse rx="33" ry="37" fill="${guest.skin}" />
          ${eye(-1)}${eye(1)}
          <path d="M-9 15q9 ${6 - voice * 3} 18 0q-9 ${6 + voice * 17} -18 0z" fill="#7c2f33" stroke="#7c2f33" stroke-width="1.6" stroke-linejoin="round" />
          <g fill="${guest.hair}">${guest.before}</g>
        </g>
      </g>
      ${line ? '<rect x="2.5" y="2.5" width="465" height="253" rx="12" fill="none" stroke="#4b5be0" stroke-width="5" />' : ''}
    </svg>`
}

/**
 * Depends on nothing but the time, so frames carry no state from one to the next.
 */
const drawMoment = (time: number) =>
  `<svg width="${width}" height="${height}" style="display:block;background:#17181c">${guests
    .map((guest, index) => drawGuest(guest, index, time))
    .join('')}</svg>`

const folder = mkdtempSync(join(tmpdir(), 'recording-'))
const browser = await chromium.launch({ executablePath: findProgram('chromium') })
try {
  const soundFile = join(folder, 'sound.raw')
  writeFileSync(soundFile, new Uint8Array(makeSound().buffer))
  const pictures = `-f image2pipe -framerate ${frameRate} -i -`
  const sound = `-f f32le -ar ${sampleRate} -ac 1 -i ${soundFile}`
  const film = `-c:v libx264 -preset veryslow -tune animation -crf 32 -g ${frameRate * 30} -pix_fmt yuv420p`
  // The options are split at each space, so none of them may contain one, the sound file's path
  // included.
  const options = `-y -loglevel error ${pictures} ${sound} ${film} -c:a aac -b:a 10k -movflags +faststart`
  const encoder = spawn('ffmpeg', [...options.split(' '), `${target}.mp4`], {
    stdio: ['pipe', 'inherit', 'inherit'],
  })
  const page = await browser.newPage({ viewport: { width, height } })
  await page.setContent('<body style="margin:0">')
  for (let frame = 0; frame < length * frameRate; frame++) {
    const time = frame / frameRate
    // Replaces the drawing in one open page, which spares loading a page for each frame.
    await page.locator('body').evaluate((body, drawing) => {
      body.innerHTML = drawing
    }, drawMoment(time))
    if (time === preview) await page.screenshot({ path: `${target}.jpg`, quality: 70 })
    // Frames carry no time of their own, so they must arrive in order. When the encoder falls
    // behind, waiting for the drain keeps the pictures from piling up in memory.
    if (!encoder.stdin.write(await page.screenshot())) await once(encoder.stdin, 'drain')
  }
  encoder.stdin.end()
  // The film is finished when ffmpeg has exited. Until then it may still read the sound file,
  // which the cleanup below deletes.
  await once(encoder, 'close')
} finally {
  await browser.close()
  rmSync(folder, { recursive: true })
}
