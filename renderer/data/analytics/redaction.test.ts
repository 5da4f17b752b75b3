import { expect, it } from 'vitest'
import { createRedaction } from './redaction.ts'

const { cleanDesktopProperties, sessionLinks } = createRedaction({
  webAppUrl: 'https://app.example.com',
  analyticsProjectUrl: 'https://analytics.example.com/project/1',
})
const date = new Date()

it.each([
  ['a page', 'at file:///C:/Users/Ada/index.html#top now', 'at https://app.example.com/desktop now'],
  [
    'files in a style',
    'url("file:///a/b%20c.png") url(file:///d.svg)',
    'url("https://app.example.com/desktop-assets/b%20c.png") url(https://app.example.com/desktop-assets/d.svg)',
  ],
  ['an address that is none', 'file://[/secret.png', 'https://app.example.com/desktop'],
  [
    'keys to files, whatever those are named',
    `<video src="https://a.example/Ada's%20call%20(1).mp4?as=Call%20(1).mp4&token=secret" controls>`,
    `<video src="https://a.example/Ada's%20call%20(1).mp4" controls>`,
  ],
  [
    'keys in brackets, which stay closed',
    `(see https://a.example/b?x=1), url(https://a.example/b?x=1); url('https://a.example/b?as=(1).png&x=1') https://a.example/b?as=(1)`,
    `(see https://a.example/b), url(https://a.example/b); url('https://a.example/b') https://a.example/b`,
  ],
  [
    'path names',
    { $prev_pathname: '/home/ada', pathname: null },
    { $prev_pathname: '/desktop', pathname: '/desktop' },
  ],
  [
    'nested values',
    { list: [{ href: 'file:///a.html' }, 3] },
    { list: [{ href: 'https://app.example.com/desktop' }, 3] },
  ],
  [
    'everything else',
    { date, none: null, url: 'https://example.com' },
    { date, none: null, url: 'https://example.com' },
  ],
])('cleans %s', (_, value, cleaned) => {
  expect(cleanDesktopProperties(value)).toEqual(cleaned)
})

it('links to a session, and to its recording when there is one', () => {
  const session = '0190A1b2-0000-7000-8000-00000000000f'
  const session_activity_url = `https://analytics.example.com/project/1/sessions/${session}`
  expect(sessionLinks(session, 'true')).toEqual({ session_activity_url })
  expect(sessionLinks(session, true)).toEqual({
    session_activity_url,
    session_replay_url: `https://analytics.example.com/project/1/replay/${session}`,
  })
  expect(sessionLinks(`${session}/../x`, true)).toEqual({})
})
