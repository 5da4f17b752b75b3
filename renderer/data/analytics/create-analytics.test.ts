import type { CaptureResult } from 'posthog-js'
import { afterEach, expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { defaultBuildSettings } from '#common/build-settings.ts'
import { createAnalytics } from './create-analytics.ts'

const settings = {
  ...defaultBuildSettings,
  webAppUrl: 'https://app.example.com',
  analyticsHost: 'https://events.example.com',
  analyticsProjectUrl: 'https://analytics.example.com/project/1',
  analyticsExcludedEmails: ['maker@example.com'],
}
const storageKey = 'korvel_bots_notified_session_desktop'

/** The analytics service, which has recordings switched on. The client takes `fetch` when it is imported. */
const requests: string[] = []
vi.stubGlobal('fetch', async (address: string | URL) => {
  requests.push(new URL(address).pathname)
  return Response.json({ status: 1, sessionRecording: { endpoint: '/s/' }, supportedCompression: [] })
})
const { posthog } = await import('./client.ts')

const sent: CaptureResult[] = []
posthog.on('eventCaptured', (event: CaptureResult) => void sent.push(event))
const eventNamed = (name: string) => sent.find(({ event }) => event === name)
const names = () => sent.map(({ event }) => event).filter((name) => name !== '$snapshot')

const analytics = createAnalytics(posthog, settings)

function open() {
  const reporter = analytics.open('desktop', `phc_${'a1'.repeat(22)}`)
  // Otherwise the client takes a browser without a window for a robot.
  posthog.set_config({ opt_out_useragent_filter: true })
  return reporter
}

const ada = { id: 'ada', email: 'ada@example.com' }
const ben = { id: 'ben', email: 'ben@example.com' }

afterEach(() => {
  sent.length = 0
})

it('reports a user from their first page on, once per session, and nothing of anybody else', async () => {
  const reporter = open()
  posthog.capture('signed out')
  for (const user of [
    null,
    { id: 'maker', email: 'Maker@Example.com' },
    { id: 'test', email: 'test@example.invalid' },
  ]) {
    reporter.setUser(user)
    posthog.capture('not tracked')
  }
  expect(names()).toEqual([])

  reporter.setUser(ada)
  reporter.setUser({ ...ada })
  expect(names().sort()).toEqual(['$identify', '$pageview', 'korvel_bots_session_started'])
  const session = posthog.get_session_id()
  expect(eventNamed('$pageview')?.properties).toMatchObject({
    $current_url: 'https://app.example.com/desktop',
    $pathname: '/desktop',
    distinct_id: 'ada',
    product: 'korvel_bots',
    surface: 'desktop',
  })
  expect(eventNamed('$pageview')?.properties).not.toHaveProperty('title')
  expect(eventNamed('$pageview')?.timestamp).toBeInstanceOf(Date)
  expect(eventNamed('korvel_bots_session_started')?.properties).toMatchObject({
    session_id: session,
    session_activity_url: `https://analytics.example.com/project/1/sessions/${session}`,
    user_email: 'ada@example.com',
    is_test: false,
  })
  reporter.stop()
  posthog.capture('stopped')
  expect(names()).toHaveLength(3)

  // As after a reload, or when React mounts the component again.
  const next = open()
  next.setUser(ada)
  expect(names().slice(3)).toEqual(['$pageview'])
  next.setUser(ben)
  expect(posthog.get_distinct_id()).toBe('ben')
  expect(localStorage.getItem(storageKey)).toBe(posthog.get_session_id())
  expect(names().slice(4).sort()).toEqual(['$identify', '$pageview', 'korvel_bots_session_started'])
  next.stop()
})

it('records the sessions of tracked users, without passwords, pictures, local addresses and keys to files', async () => {
  document.body.innerHTML = `
    <img src="file:///home/ada/app/logo%201.png"><video src="https://files.example.com/call.mp4?token=key1"></video>
    <a href="https://files.example.com/plan.pdf?token=key2">Plan</a>
    <input value="a note"><input type="password" value="a secret"><p class="ph-mask">a mask</p>
    <img src="data:image/png;base64,iVBORw0KGgo=">`
  const reporter = open()
  reporter.setUser(ada)
  // Sessions are sent once their user does something.
  await userEvent.click(document.querySelector('input') as HTMLElement)
  await expect.poll(() => sent.some(({ event }) => event === '$snapshot')).toBe(true)
  const recorded = JSON.stringify(sent.map(({ properties }) => properties.$snapshot_data))
  expect(recorded).toContain('https://app.example.com/desktop-assets/logo%201.png')
  expect(recorded).toContain('a note')
  expect(recorded).toContain('https://files.example.com/call.mp4')
  for (const secret of ['file:', 'a secret', 'a mask', 'key1', 'key2', 'iVBOR', location.href])
    expect(recorded).not.toContain(secret)
  reporter.stop()
  expect(posthog.sessionRecordingStarted()).toBe(false)
  // The client reads its settings and sends events and recordings, and asks for nothing else.
  expect(requests.filter((path) => !/^\/(array|e|s)\//.test(path))).toEqual([])
})
