import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { isLocaleCode, type LocaleCode, resolveLocale } from '#common/locales.ts'
import type { Program } from './program.ts'
import { createStateFile } from './state-file.ts'
import { setLocale } from './texts.ts'

/**
 * Speaks the language of the page. Until the page tells it, that is the one that it told last, so that a start shows
 * the menus as they were left; on a new computer it is the system's.
 */
export function followLanguage({ electron: { app }, messages, file }: Program) {
  const remembered = createStateFile(join(app.getPath('userData'), 'app-language.json'))

  function speak(code: LocaleCode) {
    setLocale(code, JSON.parse(readFileSync(file(`assets/locales/${code}.json`), 'utf8')))
  }

  speak(resolveLocale(remembered.readAtOnce(), app.getPreferredSystemLanguages()))
  messages.answer('app-locale', async (locale) => {
    if (!isLocaleCode(locale)) throw new Error('Invalid app locale')
    speak(locale)
    await remembered.write(locale)
  })
}
