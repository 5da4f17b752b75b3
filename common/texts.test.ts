/*
 * Covers the look-up of texts, their plural forms, the filling of placeholders, the notice to
 * subscribers and the types of `t`. Each test creates its own texts from the real English
 * catalogue, so a language set in one doesn't reach the next. Most of the last test is checked by
 * the compiler rather than at run time.
 */
import { expect, test, vi } from 'vitest'
import english from '#assets/locales/en.json'
import { createTexts } from './texts.ts'

/**
 * The forms for few and many carry their names, so that an assertion shows which one was chosen.
 */
const polish = {
  'Keep recording': 'Nagrywaj dalej',
  'Message {{v0}}…': 'Wiadomość do {{v0}}…',
  'Expires in {{count}} days': 'Wygasa za {{count}} dni',
  'Expires in {{count}} days_zero': 'Wygasa dzisiaj',
  'Expires in {{count}} days_one': 'Wygasa za {{count}} dzień',
  'Expires in {{count}} days_few': 'Wygasa za {{count}} dni (few)',
  'Expires in {{count}} days_many': 'Wygasa za {{count}} dni (many)',
}

test('looks a text up in the current language, then in English', () => {
  const { t, setLocale } = createTexts(english)
  expect(t('Keep recording')).toBe('Keep recording')
  setLocale('pl', polish)
  expect(t('Keep recording')).toBe('Nagrywaj dalej')
  // Keys are case-sensitive: Polish has only "Keep recording", so this text falls back to its
  // English wording.
  expect(t('Keep Recording')).toBe('Keep Recording')
  expect(t('(Me)')).toBe('(Me)')
  setLocale('zh-Hant', {})
  // Each catalogue is searched by the plural rules of its own language. Chinese would choose
  // "other" for 1, but the English fallback chooses "one", hence "day".
  expect(t('Expires in {{count}} days', { count: 1 })).toBe('Expires in 1 day')
})

test('takes the plural form of the count', () => {
  const { t, setLocale } = createTexts(english)
  const expiry = (count: number) => t('Expires in {{count}} days', { count })
  expect([0, 1, 5].map(expiry)).toEqual(['Expires in 0 days', 'Expires in 1 day', 'Expires in 5 days'])
  expect(t('{{count}} more', { count: 1 })).toBe('1 more')
  setLocale('pl', polish)
  // For 0 the "_zero" form is tried before the one that the plural rules name, which in Polish
  // would be "many". The rules then give "one" for 1, "few" for 3 and "many" for 5.
  expect([0, 1, 3, 5].map(expiry)).toEqual([
    'Wygasa dzisiaj',
    'Wygasa za 1 dzień',
    'Wygasa za 3 dni (few)',
    'Wygasa za 5 dni (many)',
  ])
})

// Names such as "constructor" exist on every plain object's prototype; they come back as text
// because only a catalogue's own keys count.
test.each([
  '',
  'constructor',
  '__proto__',
  'toString',
  'a.b: c',
  'Use {{lng}} and {{constructor}} in {{v0}}',
  '$t(Save)',
  '  spaces kept ',
  'R&amp;D <b>bold</b>',
])('returns %j, which no catalogue has, as it came', (text) => {
  expect(createTexts(english).t(text)).toBe(text)
})

// "$&" and "$1" have a meaning in a replacement string, but not in what a replacer function
// returns. Placeholders inside a value stay because the text is filled in one pass.
test.each(['R&D <Team> "x"', '{{v1}} {{v0}}', '$t(Save)', '$& $1 $$', ' '])(
  'inserts %j unaltered',
  (value) => {
    const { t } = createTexts(english)
    expect(t('{{v0}} · {{v1}}', { v0: value, v1: 'end' })).toBe(`${value} · end`)
  },
)

test('tells subscribers of a change only', () => {
  const { getLocale, setLocale, subscribeLocale } = createTexts(english)
  // The check inside the listener shows that the new language is already set when listeners are
  // told.
  const listener = vi.fn(() => expect(getLocale()).toBe('de'))
  const unsubscribe = subscribeLocale(listener)
  setLocale('en', english)
  expect(listener).not.toHaveBeenCalled()
  setLocale('de', {})
  expect(listener).toHaveBeenCalledOnce()
  unsubscribe()
  setLocale('fr', {})
  expect(listener).toHaveBeenCalledOnce()
})

test('types accept only literal texts of the catalogue, with their values', () => {
  const { t } = createTexts(english)

  // @ts-expect-error the catalogue has a typographic apostrophe
  t("I'm done")
  // @ts-expect-error the catalogue has the one character "…"
  t('Saving...')
  // @ts-expect-error a plural form is chosen by the count
  t('Expires in {{count}} days_one', { count: 1 })
  // @ts-expect-error the value is missing
  t('Open {{v0}}')
  // @ts-expect-error the text has no such value
  t('Open {{v0}}', { v1: 'Ada' })
  // @ts-expect-error the text has no values
  t('Save', { v0: 'Ada' })
  // @ts-expect-error one of the two isn't in the catalogue
  t(Math.random() > 2 ? 'Save' : 'Sa ve')
  // The annotation widens the literal to string, which lifts the catalogue check and makes the
  // values optional.
  const message: string = 'Anything'
  // Math.random() stays below 1, so this is "Cancel", while the declared type remains a union of
  // two keys.
  const label: 'Save' | 'Cancel' = Math.random() > 2 ? 'Save' : 'Cancel'
  expect(t(message, { v0: 1 }) + t(label)).toBe('AnythingCancel')
})
