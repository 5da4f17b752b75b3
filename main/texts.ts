import english from '#assets/locales/en.json' with { type: 'json' }
import { createTexts, type TextKey } from '#common/texts.ts'

/** The main process's texts, in the language that `followLanguage` sets. */
export const { t, getLocale, setLocale, subscribeLocale } = createTexts(english)

/** The text as it may stand in HTML, between tags or in a quoted attribute. */
export function localizedHtml(text: TextKey) {
  return t(text as string)
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;')
}
