import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, onTestFinished, test } from 'vitest'
import type { DesktopBridge } from '#bridge/contract.ts'
import { writePlayedCall } from '#local/capture/played-call.ts'
import { signInThroughBrowser, startDesktopApp } from './open-page.ts'

const main = fileURLToPath(new URL('../local/capture/desktop-main.ts', import.meta.url))

test('the tray records, the page sees it, and the app ends only when the recording has arrived', async () => {
  const { service, app, page } = await startDesktopApp({}, { main })
  await signInThroughBrowser(page, service, app)
  const shown = () =>
    page.evaluate(() =>
      (window as unknown as { desktop: DesktopBridge }).desktop.recordingState().catch(() => undefined),
    )
  await expect.poll(shown).toMatchObject({ phase: 'idle' })
  await app.clickTray(['New Meeting', 'In-person'])
  await expect.poll(shown).toMatchObject({ phase: 'recording', title: 'New meeting', error: '' })
  await app.clickTray(['Pause'])
  await expect.poll(shown).toMatchObject({ phase: 'paused' })
  service.next('POST /recordings', { hold: true })
  await app.clickTray(['Stop and Save Recording'])
  const uploads = () =>
    service.requests().filter(({ method, path }) => method === 'POST' && path.endsWith('/recordings'))
  await expect.poll(uploads).toHaveLength(1)
  expect(await shown()).toMatchObject({ phase: 'uploading' })
  await app.quit()
  expect(await app.windows()).toHaveLength(1)
  service.release()
  expect(await app.waitForExit()).toMatchObject({ code: 0 })
  expect(uploads()).toMatchObject([{ status: 200 }])
})

test('a call that begins on this computer is recorded by itself', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'played-call-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const file = join(folder, 'call.json')
  const { service, app, page } = await startDesktopApp({}, { main, env: { TANDELO_PLAYED_CALL: file } })
  const { access_token } = service.signIn('mira@example.com')
  await fetch(`${service.apiUrl}/recording-preferences`, {
    method: 'PATCH',
    headers: { Authorization: `Bearer ${access_token}`, 'Content-Type': 'application/json' },
    body: JSON.stringify({ recording_method: 'desktop' }),
  })
  await signInThroughBrowser(page, service, app)
  const shown = () =>
    page.evaluate(() => (window as unknown as { desktop: DesktopBridge }).desktop.recordingState())
  await expect.poll(shown).toMatchObject({ phase: 'idle' })
  writePlayedCall(file, { platform: 'zoom', title: 'Design review', start: 0 })
  await expect.poll(shown).toMatchObject({ phase: 'recording', deadline: null, title: 'Design review' })
})
