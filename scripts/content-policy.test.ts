import { expect, test } from 'vitest'
import { desktopContentPolicy } from './desktop-page.ts'

const insecure = (apiUrl: string) => {
  const connections = /connect-src ([^;]+)/.exec(desktopContentPolicy(apiUrl))?.[1] ?? ''
  return connections.split(' ').filter((source) => /^(http|ws):/.test(source))
}

test.each([
  ['https://api.example.com/v1', []],
  ['http://127.0.0.1:57321/v1', ['http://127.0.0.1:*', 'ws://127.0.0.1:*']],
  // Its other services may still say that they are on 127.0.0.1.
  [
    'http://localhost:3000',
    ['http://127.0.0.1:*', 'http://localhost:*', 'ws://127.0.0.1:*', 'ws://localhost:*'],
  ],
])('the page of a build for %s reaches without a certificate: %j', (apiUrl, sources) => {
  expect(insecure(apiUrl)).toEqual(sources)
})
