import { useSyncExternalStore } from 'react'
import english from '#assets/locales/en.json'
import type { LocaleCode } from '#common/locales.ts'
import { type Catalogue, createTexts } from '#common/texts.ts'

const texts = createTexts(english)

/** The page's texts. Components that show any call `useLocale` first, so that they follow a switch. */
export const { t, getLocale, subscribeLocale } = texts

/** English comes with the page, any other language when it is chosen. */
const catalogues: Record<Exclude<LocaleCode, 'en'>, () => Promise<{ default: Catalogue }>> = {
  de: () => import('#assets/locales/de.json'),
  es: () => import('#assets/locales/es.json'),
  fr: () => import('#assets/locales/fr.json'),
  hi: () => import('#assets/locales/hi.json'),
  ja: () => import('#assets/locales/ja.json'),
  ko: () => import('#assets/locales/ko.json'),
  pl: () => import('#assets/locales/pl.json'),
  'pt-BR': () => import('#assets/locales/pt-BR.json'),
  tr: () => import('#assets/locales/tr.json'),
  'zh-Hans': () => import('#assets/locales/zh-Hans.json'),
  'zh-Hant': () => import('#assets/locales/zh-Hant.json'),
}

let chosen: LocaleCode = 'en'

/** Rejects when they can't be fetched. */
export async function fetchTexts(code: LocaleCode): Promise<Catalogue> {
  return code === 'en' ? english : (await catalogues[code]()).default
}

/** Switches to a language once its texts are there. Rejects when they can't be fetched, and changes nothing. */
export async function setLocale(code: LocaleCode) {
  chosen = code
  const catalogue = await fetchTexts(code)
  // Another language may have been chosen meanwhile.
  if (chosen === code) texts.setLocale(code, catalogue)
}

export function useLocale() {
  return useSyncExternalStore(subscribeLocale, getLocale)
}
