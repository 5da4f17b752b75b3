/*
 * Checks the style sheets as text, without rendering them: custom properties need a value, and
 * colours a place among the tokens.
 */
import { expect, test } from 'vitest'

/**
 * Comments are cut out, so that a name or colour in them doesn't count.
 */
const sheets = Object.entries(
  import.meta.glob<string>('../**/*.css', { query: '?raw', import: 'default', eager: true }),
).map(([path, text]) => [path, text.replace(/\/\*.*?\*\//gs, '')] as const)

const code = Object.values(
  import.meta.glob<string>(['../**/*.{ts,tsx}', '!../**/*.test.*'], {
    query: '?raw',
    import: 'default',
    eager: true,
  }),
).join('')

/** The library of the toasts gives it to them. */
const elsewhere = ['--offset-top']

test('every property that a style sheet uses gets its value somewhere', () => {
  // A name counts when a colon follows it in a sheet, or when it stands in single quotes in the
  // code, as '--auth-height' does.
  const given = new Set([
    ...elsewhere,
    ...sheets.flatMap(([, text]) => text.match(/--[\w-]+(?=:)/g) ?? []),
    ...(code.match(/(?<=')--[\w-]+(?=')/g) ?? []),
  ])
  // If no sheet were found, nothing would be unknown and the test would pass on nothing.
  expect(given).toContain('--color-page')
  // A var() with a fallback doesn't match and needs no value.
  const unknown = sheets.flatMap(([path, text]) =>
    [...text.matchAll(/var\((--[\w-]+)\)/g)]
      .filter(([, name = '']) => !given.has(name))
      .map(([, name]) => `${path}: ${name}`),
  )
  expect(unknown).toEqual([])
})

test('colours stand in the tokens alone', () => {
  const raw = sheets
    .filter(([path]) => !path.endsWith('/tokens.css'))
    .flatMap(([path, text]) =>
      [...text.matchAll(/#[\da-f]{3,8}\b|\b(?:rgb|hsl|oklch|oklab)a?\(.*?\)/gi)].map(
        ([colour]) => `${path}: ${colour}`,
      ),
    )
  expect(raw).toEqual([])
})
