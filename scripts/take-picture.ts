// node scripts/take-picture.ts URL picture.png [--width 390] [--height 844] [--dark] [--phone] [--whole] [--scale 2]
import { parseArgs } from 'node:util'
import { chromium } from 'playwright-core'
import { findProgram } from './find-program.ts'

const { positionals, values } = parseArgs({
  allowPositionals: true,
  options: {
    width: { type: 'string' },
    height: { type: 'string' },
    scale: { type: 'string', default: '1' },
    dark: { type: 'boolean', default: false },
    /** A touch screen of 390 × 844 unless a size is given. */
    phone: { type: 'boolean', default: false },
    /** The page's full length instead of what the window shows. */
    whole: { type: 'boolean', default: false },
    /** Keeps a picture's own transparency. */
    transparent: { type: 'boolean', default: false },
  },
})
const [address, file] = positionals
if (!address || !file) throw new Error('Usage: node scripts/take-picture.ts URL picture.png [options]')

const browser = await chromium.launch({ executablePath: findProgram('chromium') })
try {
  const page = await browser.newPage({
    viewport: {
      width: Number(values.width ?? (values.phone ? 390 : 1280)),
      height: Number(values.height ?? (values.phone ? 844 : 840)),
    },
    deviceScaleFactor: Number(values.scale),
    colorScheme: values.dark ? 'dark' : 'light',
    hasTouch: values.phone,
  })
  page.on('console', (message) => {
    if (message.type() === 'error') console.error(message.text())
  })
  page.on('pageerror', (error) => console.error(error.message))
  // A live event stream keeps a page busy for ever, so quiet counts only when it comes soon.
  await page.goto(address)
  await page.waitForLoadState('networkidle', { timeout: 3000 }).catch(() => {})
  await page.screenshot({ path: file, fullPage: values.whole, omitBackground: values.transparent })
} finally {
  await browser.close()
}
