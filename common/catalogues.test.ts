/*
 * Checks the translations twice: by rule against the English catalogue, then by sample sentences.
 * The rule pass reads each language's JSON from disk and compares keys, placeholders, tags and
 * leading white space. The samples go through `createTexts` with the same JSON, so wording, plural
 * forms and filled-in values are tested as a user would see them.
 */
import { readFileSync } from 'node:fs'
import { describe, expect, test } from 'vitest'
import english from '#assets/locales/en.json'
import { type LocaleCode, locales } from './locales.ts'
import { type Catalogue, createTexts } from './texts.ts'

const read = (code: LocaleCode): Catalogue =>
  JSON.parse(readFileSync(new URL(`../assets/locales/${code}.json`, import.meta.url), 'utf8'))

/** What a translation has to keep, in whatever order. */
const marks = (text: string) => (text.match(/\{\{\w+\}\}|<\/?\w+>/g) ?? []).sort()

test.each(locales.map(({ code }) => code))('%s has each text, with its placeholders and tags', (code) => {
  const catalogue = read(code)
  expect(Object.keys(catalogue).sort()).toEqual(Object.keys(english).sort())
  // Sorted marks may change places, as in the Japanese "Adaとのメッセージ3件", but a lost or doubled one
  // counts as broken. White space at the start has to be in both texts or in neither; its length
  // is free.
  const broken = Object.entries(english).filter(([key, source]) => {
    const text = catalogue[key] ?? ''
    return (
      !text.trim() || marks(text).join() !== marks(source).join() || /^\s/.test(text) !== /^\s/.test(source)
    )
  })
  // Comparing with an empty list instead of counting makes a failure print each broken key with
  // its English text.
  expect(broken).toEqual([])
})

describe('each language in its own way', () => {
  const speak = (code: LocaleCode) => {
    const { t, setLocale } = createTexts(english)
    setLocale(code, read(code))
    return t
  }

  // The count picks the plural form by the rules of the language: 0 takes the plural in Spanish
  // ("0 habilidades") but the singular in French ("0 jour").
  test.each<[LocaleCode, string, Record<string, string | number>, string]>([
    ['es', 'Expires in {{count}} days', { count: 1 }, 'Caduca en 1 día'],
    ['es', '{{count}} skills · Connected app', { count: 0 }, '0 habilidades · Aplicación conectada'],
    ['es', 'B', {}, 'N'],
    ['zh-Hans', 'Expires in {{count}} days', { count: 1 }, '1 天后过期'],
    ['zh-Hans', 'Copy {{v0}}', { v0: '笔记' }, '复制笔记'],
    ['zh-Hans', 'Add action', {}, '添加行动项'],
    ['zh-Hans', 'Add Action', {}, '添加任务'],
    ['zh-Hans', 'Code (sign-in)', {}, '验证码'],
    ['zh-Hant', 'No results for “{{v0}}”', { v0: 'Ada' }, '找不到符合「Ada」的結果'],
    ['zh-Hant', '{{v0}} ({{v1}}m left)', { v0: 'Standup', v1: 5 }, 'Standup（剩餘 5 分鐘）'],
    ['hi', 'Expires in {{count}} months', { count: 1 }, '1 महीने में समय-सीमा समाप्त होगी'],
    ['hi', 'Delete {{v0}}?', { v0: 'Ada' }, 'Ada को हटाएँ?'],
    ['pl', 'Complete {{v0}}', { v0: 'Plan' }, 'Oznacz Plan jako ukończone'],
    ['pl', 'Expires in {{count}} days', { count: 1 }, 'Wygasa za 1 dzień'],
    ['pt-BR', 'Connect to {{v0}}', { v0: 'Mail' }, 'Conectar a Mail'],
    ['pt-BR', 'B', {}, 'N'],
    ['ja', 'Add {{v0}}', { v0: 'Mail' }, 'Mailを追加'],
    ['ja', 'B', {}, 'B'],
    ['ja', '{{v0}} messages with {{v1}}', { v0: 3, v1: 'Ada' }, 'Adaとのメッセージ3件'],
    ['fr', 'Expires in {{count}} days', { count: 0 }, 'Expire dans 0 jour'],
    ['fr', 'Continuing...', {}, 'Redirection en cours...'],
    ['fr', 'Connecting…', {}, 'Connexion…'],
    ['ko', 'Copy {{v0}}', { v0: '노트' }, '노트 복사'],
    ['de', 'Clear transcript search', {}, 'Transkriptsuche zurücksetzen'],
    ['de', 'Select language', {}, 'Sprache auswählen'],
    ['tr', 'Copy {{v0}}', { v0: 'Notlar' }, 'Notlar kopyala'],
  ])('%s: %s %j', (code, text, values, shown) => {
    expect(speak(code)(text as string, values)).toBe(shown)
  })
})
