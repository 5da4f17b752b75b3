import { createInstance } from 'i18next'
import type english from '#assets/locales/en.json'
import { type LocaleCode, locales } from './locales.ts'

/** Texts by their English wording. Plural forms add "_one", "_few" and so on to it. */
export type Catalogue = Readonly<Record<string, string>>

/** Every text that code may name literally. */
export type TextKey = Exclude<
  keyof typeof english,
  `${string}_${'zero' | 'one' | 'two' | 'few' | 'many' | 'other'}`
>

export type TextValues = Readonly<Record<string, string | number>>

type Placeholder<Text extends string> = Text extends `${string}{{${infer Name}}}${infer Rest}`
  ? Name | Placeholder<Rest>
  : never

type ValuesOf<Text extends string> = {
  readonly [Name in Placeholder<Text>]: Name extends 'count' ? number : string | number
}

/** A literal text comes with exactly the values it has placeholders for. */
type ValueArguments<Text extends string> = Text extends unknown
  ? string extends Text
    ? [values?: TextValues]
    : [Placeholder<Text>] extends [never]
      ? []
      : [values: ValuesOf<Text>]
  : never

/**
 * The text in the current language. A literal must be in the English catalogue; a text that is only known
 * at run time, such as a service's message, comes back as it is when no catalogue has it.
 */
export type Translate = <Text extends string>(
  text: string extends Text ? Text : TextKey,
  ...values: ValueArguments<Text>
) => string

export function createTexts(catalogues: { en: Catalogue } & Partial<Record<LocaleCode, Catalogue>>) {
  const listeners = new Set<() => void>()
  let locale: LocaleCode = 'en'

  const i18n = createInstance()
  void i18n.init({
    initAsync: false,
    lng: locale,
    fallbackLng: 'en',
    supportedLngs: locales.map(({ code }) => code),
    load: 'currentOnly',
    resources: Object.fromEntries(
      Object.entries(catalogues).map(([code, translation]) => [code, { translation }]),
    ),
    keySeparator: false,
    nsSeparator: false,
    interpolation: { escapeValue: false, skipOnVariables: true },
  })

  /** Puts the values in place of their placeholders, in one pass: what a value holds is never read again. */
  function fill(text: string, values?: TextValues) {
    return values ? i18n.services.interpolator.interpolate(text, values, locale, {}) : text
  }

  function translate(text: string, values?: TextValues) {
    const count = typeof values?.count === 'number' ? values.count : undefined
    return fill(i18n.t(text, { lng: locale, count, skipInterpolation: true }), values)
  }

  return {
    t: translate as Translate,
    fill,
    getLocale: () => locale,
    /** Listeners are told before this returns, and only when the language differs. */
    setLocale(code: LocaleCode) {
      if (code === locale) return
      locale = code
      for (const listener of [...listeners]) listener()
    },
    subscribeLocale(listener: () => void) {
      listeners.add(listener)
      return () => {
        listeners.delete(listener)
      }
    },
  }
}
