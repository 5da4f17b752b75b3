import type { LocaleCode } from './locales.ts'

/** Names in one line: "Ada, Ben" in English, and as the language joins them elsewhere. */
export function listText(items: readonly string[], locale: LocaleCode) {
  return new Intl.ListFormat(locale, { type: locale === 'en' ? 'unit' : 'conjunction' }).format(items)
}
