/*
 * Checks on real sockets how listen treats busy and impossible ports. Both servers are shared by
 * the tests and closed after each.
 */
import { createServer } from 'node:http'
import { afterEach, expect, test } from 'vitest'
import { listen } from './listen.ts'

const servers = [createServer(), createServer()] as const
afterEach(() => {
  for (const server of servers) server.close()
})

test('a busy port is passed over, unless it was asked for', async () => {
  // Port 0 lets the system choose a free one, so the test relies on no fixed number.
  const busy = Number(new URL(await listen(servers[0], { asked: 0, first: 0 })).port)
  await expect(listen(servers[1], { asked: busy, first: 0 })).rejects.toThrow(
    `Port ${busy} is in use by another program. Close it or choose another port.`,
  )
  const next = Number(new URL(await listen(servers[1], { first: busy })).port)
  expect(next).toBeGreaterThan(busy)
})

// None of these reaches the socket: listen refuses them first.
test.each([Number('abc'), -1, 70_000, 80.5])('%d is no port', async (asked) => {
  await expect(listen(servers[0], { asked, first: 0 })).rejects.toThrow(
    'A port is a whole number up to 65535.',
  )
})
