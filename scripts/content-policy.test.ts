import { expect, test } from 'vitest'
import { contentPolicy } from './content-policy.ts'

test.each([
  ['https://api.example.com/v1', ['127.0.0.1', 'localhost']],
  ['http://127.0.0.1:57321/v1', ['127.0.0.1', 'localhost']],
  ['http://tandelo.test:3000', ['127.0.0.1', 'localhost', 'tandelo.test']],
])('the page of a build for %s reaches without a certificate: %j', (apiUrl, hosts) => {
  const connections = /connect-src ([^;]+)/.exec(contentPolicy(apiUrl))?.[1]?.split(' ') ?? []
  expect(connections.filter((source) => /^(http|ws):/.test(source))).toEqual([
    ...hosts.map((host) => `http://${host}:*`),
    ...hosts.map((host) => `ws://${host}:*`),
  ])
})
