/*
 * Checks that rendered texts are reused, and that the one unused for longest goes first.
 */
import { expect, test, vi } from 'vitest'
import { createRenderedTexts } from './rendered-texts.ts'

test('a text is rendered once, and again only after others have taken its place', () => {
  const render = vi.fn((text: string) => <p>{text}</p>)
  const rendered = createRenderedTexts(render, 6)
  const first = rendered('one')
  rendered('two')
  expect(rendered('one')).toBe(first)
  // Makes nine characters where six fit, so "two" goes: "one" was just used.
  rendered('six')
  expect(rendered('one')).toBe(first)
  rendered('two')
  expect(render.mock.calls.flat()).toEqual(['one', 'two', 'six', 'two'])
})
