import type english from '#assets/locales/en.json'
import type { LocaleCode } from './locales.ts'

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
type Translate = <Text extends string>(
  text: string extends Text ? Text : TextKey,
  ...values: ValueArguments<Text>
) => string

/** Puts the values in place of their placeholders, in one pass: what a value holds is never read again. */
export function fill(text: string, values: TextValues = {}) {
  return text.replace(/\{\{(\w+)\}\}/g, (placeholder, name) =>
    Object.hasOwn(values, name) ? String(values[name]) : placeholder,
  )
}

/** Speaks English until another language's catalogue is there. English texts are their own keys. */
export function createTexts(english: Catalogue) {
  const listeners = new Set<() => void>()
  let locale: LocaleCode = 'en'
  let current = english

  function find(catalogue: Catalogue, language: LocaleCode, text: string, count: unknown) {
    const forms =
      typeof count === 'number'
        ? [...(count === 0 ? ['_zero'] : []), `_${new Intl.PluralRules(language).select(count)}`, '']
        : ['']
    const form = forms.find((form) => Object.hasOwn(catalogue, text + form))
    return form === undefined ? undefined : catalogue[text + form]
  }

  function translate(text: string, values?: TextValues) {
    const count = values?.count
    const wording = find(current, locale, text, count) ?? find(english, 'en', text, count) ?? text
    return fill(wording, values)
  }

  return {
    t: translate as Translate,
    getLocale: () => locale,
    /** Listeners are told before this returns, and only when the language differs. */
    setLocale(code: LocaleCode, catalogue: Catalogue) {
      if (code === locale) return
      locale = code
      current = catalogue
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
