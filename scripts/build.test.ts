import { cp, mkdtemp, rename, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { fingerprintSources } from './build.ts'

const sourceFile = fileURLToPath(new URL('build.ts', import.meta.url))
let folder: string
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'sources-'))
  await cp(fileURLToPath(new URL('.', import.meta.url)), join(folder, 'scripts'), { recursive: true })
})
afterEach(() => rm(folder, { recursive: true }))

const write = (file: string) => () => writeFile(join(folder, file), 'changed')

test.each([
  ['a source changes', write('scripts/build.ts'), true],
  ['a source is renamed', () => rename(join(folder, 'scripts/dev.ts'), join(folder, 'scripts/a.ts')), true],
  ['a dependency changes', write('package-lock.json'), true],
  ['a test changes', write('scripts/build.test.ts'), false],
  ['a source is saved as it was', () => cp(sourceFile, join(folder, 'scripts/build.ts')), false],
])('when %s, a new build is due: %3$s', async (_, change, isDue) => {
  const before = fingerprintSources(folder, {})
  await change()
  expect(fingerprintSources(folder, {}) !== before).toBe(isDue)
})

test('other settings make another build', () => {
  expect(fingerprintSources(folder, { apiUrl: 'https://one.example' })).not.toBe(
    fingerprintSources(folder, { apiUrl: 'https://two.example' }),
  )
})
