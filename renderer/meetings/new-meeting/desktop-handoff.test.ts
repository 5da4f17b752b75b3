import { expect, onTestFinished, test, vi } from 'vitest'
import { startWorkspace } from '#renderer/workspace.test-support.ts'
import { createDesktopHandoff } from './desktop-handoff.ts'

function start({ isWindows = false } = {}) {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { app, answers, end, showError } = startWorkspace()
  const downloads = { macos: 'https://get.example/Tandelo.dmg', windows: 'http://127.0.0.1:8264/Tandelo.exe' }
  answers['GET /config'] = { downloads }
  const [open, download, tell] = [vi.fn(), vi.fn(), vi.fn()]
  const handOff = createDesktopHandoff({ app: () => app, isWindows, open, download, tell })
  return { handOff, open, download, tell, downloads, end, showError }
}

const leave = () => window.dispatchEvent(new Event('blur'))

test('the link names who asks and for which event, and each one is new', () => {
  const { handOff, open } = start()
  handOff()
  handOff('weekly & more')
  const [record, event] = open.mock.calls.map(([address]) => new URL(address))
  expect([record?.host, event?.host]).toEqual(['record', 'calendar-recording'])
  expect([...(event?.searchParams.keys() ?? [])]).toEqual(['owner', 'event', 'request', 'expires'])
  expect(event?.searchParams.get('event')).toBe('weekly & more')
  expect(record?.searchParams.get('request')).not.toBe(event?.searchParams.get('request'))
  expect(Number(record?.searchParams.get('expires'))).toBe(Date.now() + 120_000)
})

test('an app that comes in front of the page has taken it, also before the page is done', async () => {
  const { handOff, download } = start()
  const handoff = handOff()
  leave()
  const isTaken = handoff.confirm()
  await vi.advanceTimersByTimeAsync(2_500)
  expect(await isTaken).toBe(true)
  expect(download).not.toHaveBeenCalled()
})

test.each([
  { isWindows: false, name: 'macos' },
  { isWindows: true, name: 'windows' },
] as const)('who has no app gets the installer for $name', async ({ isWindows, name }) => {
  const { handOff, download, downloads, tell } = start({ isWindows })
  const isTaken = handOff().confirm()
  await vi.advanceTimersByTimeAsync(2_499)
  expect(download).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(await isTaken).toBe(false)
  expect(download).toHaveBeenCalledExactlyOnceWith(downloads[name])
  expect(tell).toHaveBeenCalledOnce()
})

test('several events that are chosen in a row bring one installer', async () => {
  const { handOff, download } = start()
  void handOff('one').confirm()
  await vi.advanceTimersByTimeAsync(1_000)
  void handOff('another').confirm()
  await vi.advanceTimersByTimeAsync(2_500)
  expect(download).toHaveBeenCalledOnce()
  void handOff('later').confirm()
  await vi.advanceTimersByTimeAsync(2_500)
  expect(download).toHaveBeenCalledTimes(2)
})

test.each([undefined, 'javascript:alert(1)', 'http://get.example/Tandelo.dmg'])(
  'the installer at %s isn’t offered',
  async (macos) => {
    const { handOff, download, downloads, showError } = start()
    Object.assign(downloads, { macos })
    void handOff().confirm()
    await vi.advanceTimersByTimeAsync(2_500)
    expect(download).not.toHaveBeenCalled()
    expect(showError).toHaveBeenCalledExactlyOnceWith('The desktop installer is currently unavailable.')
  },
)

test.each(['canceled', 'of a former account'])('one that is %s comes to nothing', async (how) => {
  const { handOff, end, download, showError } = start()
  const handoff = handOff()
  const isTaken = handoff.confirm()
  if (how === 'canceled') handoff.cancel()
  else end()
  await vi.advanceTimersByTimeAsync(2_500)
  expect(await isTaken).toBe(false)
  expect(download).not.toHaveBeenCalled()
  expect(showError).not.toHaveBeenCalled()
})
