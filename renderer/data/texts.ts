import { useSyncExternalStore } from 'react'
import english from '#assets/locales/en.json'
import { createTexts } from '#common/texts.ts'

/** The page's texts. Components that show any call `useLocale` first, so that they follow a switch. */
export const { t, fill, getLocale, setLocale, subscribeLocale } = createTexts({ en: english })

export function useLocale() {
  return useSyncExternalStore(subscribeLocale, getLocale)
}
