import { mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createStateFile } from './state-file.ts'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'state-file-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

test('holds the last of several quick writes, for its user alone', async () => {
  const path = join(folder, 'state.json')
  const file = createStateFile(path)
  expect(await file.read()).toBeUndefined()
  await Promise.all([1, 2, 3].map((value) => file.write({ value })))
  expect(await file.read()).toEqual({ value: 3 })
  expect(readdirSync(folder)).toEqual(['state.json'])
  if (process.platform !== 'win32') expect(statSync(path).mode & 0o777).toBe(0o600)
})

test('a failed write is told, and the next one succeeds', async () => {
  const file = createStateFile(join(folder, 'later', 'state.json'))
  await expect(file.write(1)).rejects.toThrow('ENOENT')
  const damaged = join(folder, 'damaged.json')
  writeFileSync(damaged, '{')
  await expect(createStateFile(damaged).read()).rejects.toThrow(SyntaxError)
  await createStateFile(damaged).write(2)
  expect(await createStateFile(damaged).read()).toBe(2)
})
