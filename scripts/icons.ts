// npm run icons: draws the tray's pictures and the installers' icons, whose files stand in the repository.
import { readFileSync, writeFileSync } from 'node:fs'
import { chromium } from 'playwright-core'
import { findProgram } from './find-program.ts'

/** The logo's two strokes, 24 wide and high. */
const mark = (first: string, second = first) => `
  <g fill="none" stroke-width="4.4" stroke-linecap="round">
    <path stroke="${first}" d="M3.2 4.6h1.1a5 5 0 0 1 5 5v9.8" />
    <path stroke="${second}" d="M20.8 4.6h-1.1a5 5 0 0 0-5 5v9.8" />
  </g>`

/**
 * At this scale the 24 units become about 14, and the logo's centre lands near 11, 6.5: the middle
 * of a picture of 22 by 13.
 */
const trayMark = (color: string) => `<g transform="translate(4 -0.5) scale(0.58)">${mark(color)}</g>`
const redDot = '<circle cx="19" cy="10" r="2.6" fill="#e5484d" />'
/** Neither too dark nor too light for any menu bar. */
const anyBackground = '#7583f2'

const line = (paths: string) =>
  `<g fill="none" stroke="#000" stroke-width="1.4" stroke-linecap="round" stroke-linejoin="round">${paths}</g>`
const screen = '<rect x="1.7" y="2.7" width="12.6" height="8.6" rx="1.8" /><path d="M5.5 14h5" />'

/** A Mac tints pictures named "Template" by itself: they are black and transparent. */
const trayPictures: Record<string, [width: number, height: number, content: string]> = {
  trayTemplate: [22, 13, trayMark('#000')],
  trayRecording: [22, 13, trayMark(anyBackground) + redDot],
  trayRecordingWithoutDot: [22, 13, trayMark(anyBackground)],
  trayWindows: [22, 22, `<g transform="scale(0.9167)">${mark('#f2a05c', anyBackground)}</g>`],
  trayWindowsRecording: [
    22,
    22,
    `<g transform="scale(0.9167)">${mark('#f2a05c', anyBackground)}</g><circle cx="17.5" cy="17.5" r="4.5" fill="#e5484d" />`,
  ],
  trayRecordTemplate: [16, 16, `${line('<circle cx="8" cy="8" r="6.3" />')}<circle cx="8" cy="8" r="2.8" />`],
  trayOnlineBotFreeTemplate: [16, 16, line(screen)],
  trayOnlineTandeloTemplate: [
    16,
    16,
    `${line(screen)}<g transform="translate(5 4) scale(0.25)">${mark('#000')}</g>`,
  ],
  trayMicTemplate: [
    16,
    16,
    line(
      '<rect x="5.7" y="1.5" width="4.6" height="8" rx="2.3" /><path d="M3 7.5a5 5 0 0 0 10 0M8 12.5v2" />',
    ),
  ],
}

/**
 * Shared by all drawings, so it may be closed only after both icons are written.
 */
const browser = await chromium.launch({ executablePath: findProgram('chromium') })

/**
 * The SVG fills the viewport, so its viewBox is scaled to the size asked for. Each call has a page
 * of its own, which lets windowsIcon draw several sizes at once.
 */
async function draw(svg: string, width: number, height = width) {
  const page = await browser.newPage({ viewport: { width, height } })
  await page.setContent(
    `<style>body { margin: 0 } svg { display: block; width: 100vw; height: 100vh }</style>${svg}`,
  )
  // Keeps the background transparent instead of white.
  const picture = await page.screenshot({ omitBackground: true })
  await page.close()
  return picture
}

for (const [name, [width, height, content]] of Object.entries(trayPictures)) {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}">${content}</svg>`
  writeFileSync(`assets/${name}.png`, await draw(svg, width, height))
  // Electron finds the picture for dense screens by this ending. It is drawn anew at 44 by 26 for
  // a 22 by 13 one, not enlarged.
  writeFileSync(`assets/${name}@2x.png`, await draw(svg, 2 * width, 2 * height))
}

const icon = readFileSync('assets/icon.svg', 'utf8')
writeFileSync('packaging/icon.icns', await macIcon())
writeFileSync('packaging/icon.ico', await windowsIcon())
await browser.close()

/** Both formats hold whole PNG files behind a short table. */
async function macIcon() {
  const sizes = { ic07: 128, ic08: 256, ic09: 512, ic10: 1024 }
  const parts: Buffer[] = []
  for (const [name, size] of Object.entries(sizes)) {
    const picture = await draw(icon, size)
    // A part is its four-letter type, its length and the PNG. The length counts those 8 bytes as
    // well: 1008 for a picture of 1000.
    parts.push(Buffer.from(name), bigEndian(picture.length + 8), picture)
  }
  const content = Buffer.concat(parts)
  return Buffer.concat([Buffer.from('icns'), bigEndian(content.length + 8), content])
}

async function windowsIcon() {
  const sizes = [16, 32, 48, 256]
  // The results keep the order of the sizes, whichever is drawn first, so one index fits both
  // lists below.
  const pictures = await Promise.all(sizes.map((size) => draw(icon, size)))
  // A header of 6 bytes and 16 for each size: 70 for four. The buffer starts zeroed, so fields
  // that aren't written stay 0.
  const table = Buffer.alloc(6 + 16 * sizes.length)
  table.writeUInt16LE(1, 2)
  table.writeUInt16LE(sizes.length, 4)
  // Counted from the start of the file: the first picture lies right behind the table, at 70, and
  // each further one where the last ended.
  let place = table.length
  for (const [index, picture] of pictures.entries()) {
    const entry = 6 + 16 * index
    // One byte for the size: 256 is written as 0.
    table[entry] = table[entry + 1] = (sizes[index] ?? 0) % 256
    table.writeUInt16LE(1, entry + 4)
    table.writeUInt16LE(32, entry + 6)
    table.writeUInt32LE(picture.length, entry + 8)
    table.writeUInt32LE(place, entry + 12)
    place += picture.length
  }
  return Buffer.concat([table, ...pictures])
}

/**
 * For the Mac's format alone: the Windows one wants its numbers little-endian.
 */
function bigEndian(value: number) {
  const bytes = Buffer.alloc(4)
  bytes.writeUInt32BE(value)
  return bytes
}
