/*
 * Checks that a write failing for lack of space reaches the caller as words a user can act on.
 */
import { mkdtempSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { openAudioJournal } from './audio-journal.ts'

test.runIf(process.platform === 'linux')('tells of a full disk in words, not as the system does', () => {
  const folder = mkdtempSync(join(tmpdir(), 'journal-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  // Every write to this device fails with ENOSPC, while opening it works, so the failure comes in
  // append.
  symlinkSync('/dev/full', join(folder, 'live.pcm'))
  const journal = openAudioJournal(folder)
  onTestFinished(journal.close)
  expect(() => journal.append(new Uint8Array(640))).toThrow('Check available disk space.')
})
