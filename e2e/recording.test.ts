import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'
import type { DesktopBridge } from '#bridge/contract.ts'
import { signInThroughBrowser, startDesktopApp } from './open-page.ts'

const main = fileURLToPath(new URL('../local/capture/desktop-main.ts', import.meta.url))

test('the page records, and the app ends only when the recording has arrived', async () => {
  const { service, app, page } = await startDesktopApp({}, { main })
  await signInThroughBrowser(page, service, app)
  const call = <Name extends keyof DesktopBridge>(name: Name, ...args: unknown[]) =>
    page.evaluate(
      ([name, args]) => {
        const { desktop } = window as unknown as { desktop: Record<string, (...args: unknown[]) => unknown> }
        return desktop[name]?.(...args)
      },
      [name, args] as const,
    )
  await expect.poll(() => call('recordingState').catch(String)).toMatchObject({ phase: 'idle' })
  expect(await call('recordingCommand', 'start')).toMatchObject({
    phase: 'recording',
    title: 'New meeting',
    error: '',
  })
  expect(await call('recordingCommand', 'pause')).toMatchObject({ phase: 'paused' })
  service.next('POST /recordings', { hold: true })
  void call('recordingCommand', 'stop').catch(() => {})
  const uploads = () =>
    service.requests().filter(({ method, path }) => method === 'POST' && path.endsWith('/recordings'))
  await expect.poll(uploads).toHaveLength(1)
  expect(await call('recordingState')).toMatchObject({ phase: 'uploading' })
  await app.quit()
  expect(await app.windows()).toHaveLength(1)
  service.release()
  expect(await app.waitForExit()).toMatchObject({ code: 0 })
  expect(uploads()).toMatchObject([{ status: 200 }])
})
