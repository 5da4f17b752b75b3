/*
 * Records from the tray and follows the recording's phase through the bridge that the page uses.
 * The service then holds back its answer to the last upload request, and the app is asked to quit
 * in the meantime. It may end only after that answer has been released.
 */
import { expect, test } from 'vitest'
import type { DesktopBridge } from '#bridge/contract.ts'
import { findProgram } from '#scripts/find-program.ts'
import { signInThroughBrowser, startDesktopApp } from './open-page.ts'

test('the tray records, the page sees it, and the app ends only when the recording has arrived', async () => {
  const { service, app, page } = await startDesktopApp({}, { env: { TANDELO_FFMPEG: findProgram('ffmpeg') } })
  await signInThroughBrowser(page, service, app)
  // A call that fails gives undefined, so a poll tries again where it would otherwise end with the
  // error.
  const shown = () =>
    page.evaluate(() =>
      (window as unknown as { desktop: DesktopBridge }).desktop.recordingState().catch(() => undefined),
    )
  await expect.poll(shown).toMatchObject({ phase: 'idle' })
  await app.clickTray(['New Meeting', 'In-person'])
  await expect.poll(shown).toMatchObject({ phase: 'recording', title: 'New meeting', error: '' })
  await app.clickTray(['Pause'])
  await expect.poll(shown).toMatchObject({ phase: 'paused' })
  // The hold must be in place before the recording stops, or the upload could finish before anyone
  // sees it.
  service.next('POST /recordings/:id/finalize', { hold: true })
  await app.clickTray(['Stop and Save Recording'])
  const uploads = () => service.requests().filter(({ path }) => path.endsWith('/finalize'))
  await expect.poll(uploads).toHaveLength(1)
  expect(await shown()).toMatchObject({ phase: 'uploading' })
  await page.getByRole('button', { name: 'Saving meeting…' }).click()
  // An upload under way doesn't keep the user from starting the next recording.
  expect(await page.getByRole('menuitem', { name: 'In-person' }).isEnabled()).toBe(true)
  await app.quit()
  await page.getByText('Tandelo closes once your recording is saved.').waitFor()
  service.release()
  expect(await app.waitForExit()).toMatchObject({ code: 0 })
  // Still one request, now answered: the app waited for it and didn't send another.
  expect(uploads()).toMatchObject([{ status: 200 }])
})
