/*
 * Runs the choice of the main bot through a table of cases, each with a list of bots and the id
 * that should win.
 */
import { expect, test } from 'vitest'
import type { Bot } from '#common/records/bot.ts'
import { mainTriggerBot } from './main-trigger-bot.ts'

/**
 * By default bots share a creation date and bear their id as name, so a row names just what it
 * tests.
 */
const bot = (id: string, more: Partial<Bot> = {}) =>
  ({ id, name: id, created_at: '2026-01-05', ...more }) as Bot

test.each<[string, Bot[], string | undefined]>([
  ['bears the name of the app', [bot('old', { created_at: '2020' }), bot('a', { name: 'TANDELO' })], 'a'],
  ['isn’t hidden', [bot('Korvel', { hidden: true }), bot('b')], 'b'],
  [
    'is the oldest',
    [bot('a', { created_at: undefined }), bot('b'), bot('c', { created_at: '2026-01-04' })],
    'c',
  ],
  ['comes first by its id', [bot('b'), bot('a')], 'a'],
  ['doesn’t exist', [bot('a', { hidden: true })], undefined],
])('the bot that a phone’s triggers notify %s', (_, bots, id) => {
  expect(mainTriggerBot(bots)?.id).toBe(id)
})
