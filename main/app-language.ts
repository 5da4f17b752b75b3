import { isLocaleCode, resolveLocale } from '#common/locales.ts'
import type { Program } from './program.ts'
import { setLocale } from './texts.ts'

/** Speaks the system's language until the page tells the user's choice. */
export function followLanguage({ electron: { app }, messages }: Program) {
  setLocale(resolveLocale('system', app.getPreferredSystemLanguages()))
  messages.answer('app-locale', (locale) => {
    if (!isLocaleCode(locale)) throw new Error('Invalid app locale')
    setLocale(locale)
  })
}
