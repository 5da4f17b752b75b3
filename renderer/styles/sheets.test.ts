import { expect, test } from 'vitest'

const sheets = Object.entries(
  import.meta.glob<string>('../**/*.css', { query: '?raw', import: 'default', eager: true }),
).map(([path, text]) => [path, text.replace(/\/\*.*?\*\//gs, '')] as const)

const tokens = new Set(sheets.find(([path]) => path.endsWith('/tokens.css'))?.[1].match(/--[\w-]+(?=:)/g))
const families = new Set([...tokens].map((token) => token.split('-')[2]))

test('every token that a style sheet uses exists', () => {
  expect(tokens).toContain('--color-page')
  const unknown = sheets.flatMap(([path, text]) =>
    [...text.matchAll(/var\((--(\w+)-[\w-]+)\)/g)]
      .filter(
        ([, name = '', family]) => families.has(family) && !tokens.has(name) && !text.includes(`${name}:`),
      )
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
