/*
 * Runs the start command as a process of its own and uses it as a person would. The address and
 * the sign-in code come from the lines that it prints, in that order, and a browser signs in with
 * them. At the end the command is told to stop, and neither the page's server nor the API may
 * answer any more.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { createInterface } from 'node:readline'
import { fileURLToPath } from 'node:url'
import { chromium } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { findProgram } from '#scripts/find-program.ts'

test('the start command serves an app that a person signs in to, and leaves nothing running', async () => {
  const runner = fileURLToPath(new URL('../scripts/run.mjs', import.meta.url))
  const command = spawn(process.execPath, [runner, 'start', '--no-open'], {
    env: { ...process.env, PORT: '0' },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  onTestFinished(() => void command.kill())
  const lines = createInterface(command.stdout)[Symbol.asyncIterator]()
  // Takes exactly one line from the shared iterator and returns the pattern's first group. A line
  // too many in between fails the test, and so does output that ends early, as an empty text
  // matches neither pattern.
  const read = async (pattern: RegExp) => {
    const { value = '' } = await lines.next()
    expect(value).toMatch(pattern)
    return pattern.exec(value)?.[1] ?? ''
  }
  const address = await read(/^Tandelo is ready: (http:\/\/127\.0\.0\.1:\d+)$/)

  const browser = await chromium.launch({ executablePath: findProgram('chromium') })
  onTestFinished(() => browser.close())
  const page = await browser.newPage()
  await page.goto(address)
  await page.getByLabel('Email address').fill('mira@example.com')
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.getByLabel('Code').fill(await read(/^Sign-in code for mira@example\.com: (\d{6})$/))
  await page.getByRole('textbox', { name: 'Message' }).waitFor()
  // Read while the page is still served, for the check after the end.
  const api = await page.locator('html.web-app meta[name="tandelo-api"]').getAttribute('content')

  command.kill('SIGTERM')
  // Code 0 and no signal: the command caught SIGTERM and ended by itself. Killed outright, it
  // would give null and "SIGTERM".
  expect(await once(command, 'exit')).toEqual([0, null])
  for (const ended of [address, `${api}/config`]) await expect(fetch(ended)).rejects.toThrow('fetch failed')
})
