import { readFileSync } from 'node:fs'
import type { Plugin } from 'vite'

/**
 * English texts are their own keys, and stand in the code already: of the English catalogue the page gets only the
 * entries that say something else, the plural forms.
 */
export function englishTexts(): Plugin {
  return {
    name: 'english-texts',
    enforce: 'pre',
    load(id) {
      if (!id.endsWith('/assets/locales/en.json')) return
      const texts = Object.entries<string>(JSON.parse(readFileSync(id, 'utf8')))
      return JSON.stringify(Object.fromEntries(texts.filter(([key, text]) => key !== text)))
    },
  }
}
