/*
 * Checks how system language tags and a user's choice become an interface language.
 */
import { expect, test } from 'vitest'
import { isAppLanguage, matchLocale, resolveLocale } from './locales.ts'

// A written script outranks the region: "zh-Hans-TW" is simplified although "zh-TW" is
// traditional. A malformed tag such as "en--US" matches nothing, not even by its first part.
test.each([
  ['zh-Hant', ['zh-TW', 'zh_HK', 'zh-MO', 'zh-Hant-CN']],
  ['zh-Hans', ['zh', 'zh-CN', 'zh-SG', 'zh-Hans-TW']],
  ['pt-BR', ['pt', 'pt-PT']],
  ['en', ['en-US', 'EN_gb']],
  ['de', ['de-AT']],
  [undefined, ['nl', 'sr-Latn', '', 'en--US', 'de-123456789', 'de-ä', 'system']],
])('matches %s', (locale, tags) => {
  for (const tag of tags) expect(matchLocale(tag), tag).toBe(locale)
})

test.each([
  ['ja', ['de'], 'ja'],
  ['system', ['nl-NL', 'fr-CA'], 'fr'],
  ['it', ['en--US', 'de-AT'], 'de'],
  [undefined, [], 'en'],
])('resolves %s with %j', (selection, preferred, locale) => {
  expect(resolveLocale(selection, preferred)).toBe(locale)
})

test('accepts a language of the registry or the system’s', () => {
  expect(['system', 'pt-BR', 'pt', 'en-US', undefined].map(isAppLanguage)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ])
})
