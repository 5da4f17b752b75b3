/*
 * Checks that an id stays one segment of the path whatever characters it holds, and that an id
 * which encoding can't keep in place is refused.
 */
import { expect, test } from 'vitest'
import { requestPath } from './request-path.ts'

test.each([
  ['a-1', '/meetings/a-1/notes'],
  ['../settings', '/meetings/..%2Fsettings/notes'],
  ['..\\settings', '/meetings/..%5Csettings/notes'],
  ['a?x=1#y', '/meetings/a%3Fx%3D1%23y/notes'],
  ['%2e%2e', '/meetings/%252e%252e/notes'],
])('keeps the id %j in its place', (id, path) => {
  expect(requestPath('meetings', id, 'notes')).toBe(path)
  // The URL parser resolves dot segments and reads backslashes as slashes, so an unchanged
  // pathname shows that the encoding withstands both.
  expect(new URL(`http://service/v1${path}`).pathname).toBe(`/v1${path}`)
})

test.each(['', '.', '..'])('refuses the id %j', (id) => {
  expect(() => requestPath('meetings', id)).toThrow('Invalid request path')
})
