/*
 * Checks the transcript cache through a real journal in a temporary folder made anew for each
 * test. Opening a second cache on the same folder plays the restart: it knows only what the first
 * one wrote to the journal. Some tests also damage or compare that file directly.
 */
import { appendFile, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { openLiveTranscriptCache } from './live-transcript-cache.ts'

let directory: string
let journal: string
beforeEach(async () => {
  directory = await mkdtemp(join(tmpdir(), 'transcript-'))
  journal = join(directory, 'live-transcript.jsonl')
  return () => rm(directory, { recursive: true, force: true, maxRetries: 5 })
})

test('each bot reads every version of a turn once, also after a restart', () => {
  const cache = openLiveTranscriptCache(directory)
  cache.update('1', 'Good mor', false)
  expect(cache.snapshot('a', 'penny').text).toBe('[Provisional turn 1; provisional]\nGood mor')
  cache.acknowledge('a')
  cache.update('1', 'Good morning', true)
  // Ignored: a final turn never becomes provisional again. So turn 1 stays at version 2 and turn 2
  // gets version 3.
  cache.update('1', 'Good mor', false)
  cache.update('2', 'Hello', true)

  const both = '[Final turn 1; replaces provisional text]\nGood morning\n[Final turn 2]\nHello'
  const asked = cache.snapshot('b', 'penny')
  expect(asked.text).toBe(both)
  // Version 4 lies beyond what "b" covers, so acknowledging "b" leaves just this turn for "c".
  cache.update('3', 'Later', true)
  const reopened = openLiveTranscriptCache(directory)
  expect(reopened.snapshot('b', 'penny')).toEqual(asked)
  reopened.acknowledge('b')
  expect(reopened.snapshot('c', 'penny').text).toBe('[Final turn 3]\nLater')
  expect(reopened.snapshot('d', 'other').text).toContain(both)
})

test('half a line costs that line only, whether the app was killed or the disk was full', async () => {
  const cache = openLiveTranscriptCache(directory)
  // ü and ß take two bytes each in UTF-8, so the cut must count bytes, not characters.
  cache.update('1', 'Grüße', true)
  await appendFile(journal, '{"type":"entry","entry":{"key":"2","te')
  cache.update('3', 'Hello', true)
  const whole = await readFile(journal, 'utf8')
  expect(
    whole
      .trim()
      .split('\n')
      .map((line) => JSON.parse(line).entry.key),
  ).toEqual(['1', '3'])

  await appendFile(journal, '{"type":"ent')
  const reopened = openLiveTranscriptCache(directory)
  expect(reopened.snapshot('a').text).toBe('[Final turn 1]\nGrüße\n[Final turn 3]\nHello')
  // This line has its end, so it isn't cut off as torn, and parsing it fails.
  await writeFile(journal, 'not JSON\n')
  expect(() => openLiveTranscriptCache(directory)).toThrow()
})

test('a context that is too long is refused and leaves nothing behind', async () => {
  const cache = openLiveTranscriptCache(directory)
  const header = '[Final turn 1]\n'
  cache.update('1', 'a'.repeat(80_000 - header.length), true)
  expect(cache.snapshot('fits').text).toHaveLength(80_000)
  // Nothing was acknowledged, so turn 1 counts again: 80,000 + 17 characters.
  cache.update('2', 'b', true)
  const before = await readFile(journal, 'utf8')
  expect(() => cache.snapshot('more')).toThrow('Live transcript context is too large for one question.')
  expect(await readFile(journal, 'utf8')).toBe(before)
})
