/** The languages of the interface, in the order of the language picker. */
export const locales = [
  { code: 'zh-Hans', name: '简体中文', english: 'Simplified Chinese' },
  { code: 'zh-Hant', name: '繁體中文', english: 'Traditional Chinese' },
  { code: 'en', name: 'English', english: 'English' },
  { code: 'hi', name: 'हिन्दी', english: 'Hindi' },
  { code: 'pl', name: 'Polski', english: 'Polish' },
  { code: 'es', name: 'Español', english: 'Spanish' },
  { code: 'pt-BR', name: 'Português', english: 'Portuguese (Brazil)' },
  { code: 'ja', name: '日本語', english: 'Japanese' },
  { code: 'fr', name: 'Français', english: 'French' },
  { code: 'ko', name: '한국어', english: 'Korean' },
  { code: 'de', name: 'Deutsch', english: 'German' },
  { code: 'tr', name: 'Türkçe', english: 'Turkish' },
] as const

type Locale = (typeof locales)[number]
export type LocaleCode = Locale['code']
/** What a user chose: a language, or to follow the system. */
type AppLanguage = LocaleCode | 'system'

export function isLocaleCode(value: unknown): value is LocaleCode {
  return locales.some(({ code }) => code === value)
}

export function isAppLanguage(value: unknown): value is AppLanguage {
  return value === 'system' || isLocaleCode(value)
}

/** The interface language for one language tag of the system, such as "en-GB" or "zh_TW". */
export function matchLocale(tag: string): LocaleCode | undefined {
  const subtags = tag.replaceAll('_', '-').toLowerCase().split('-')
  if (!subtags.every((subtag) => /^[a-z0-9]{1,8}$/.test(subtag))) return undefined
  const [language] = subtags
  if (language === 'zh') {
    if (subtags.includes('hans')) return 'zh-Hans'
    return subtags.some((subtag) => ['hant', 'tw', 'hk', 'mo'].includes(subtag)) ? 'zh-Hant' : 'zh-Hans'
  }
  if (language === 'pt') return 'pt-BR'
  return isLocaleCode(language) ? language : undefined
}

/** `preferred` holds the system's language tags, most preferred first. */
export function resolveLocale(selection: unknown, preferred: readonly string[]): LocaleCode {
  if (isLocaleCode(selection)) return selection
  for (const tag of preferred) {
    const locale = matchLocale(tag)
    if (locale) return locale
  }
  return 'en'
}
