import type { ReactElement } from 'react'
import { createStore } from 'zustand/vanilla'
import type { AppLanguage } from '#common/locales.ts'
import { interfaceLocale, type Preferences } from '#renderer/data/preferences.ts'
import { setLocale } from '#renderer/data/texts.ts'
import { LanguageSetting } from '../settings/language-setting.tsx'
import type { SettingsSync } from '../settings/settings-sync.ts'

type Settings = { preferences: Preferences | null }

/** Settings that are kept nowhere. They switch the gallery's language all the same. */
function settingsWith(preferences: Preferences | null): SettingsSync {
  const store = createStore<Settings>(() => ({ preferences }))
  async function chooseLanguage(app_language: AppLanguage) {
    await setLocale(interfaceLocale({ app_language }))
    store.setState({ preferences: { app_language } })
  }
  return { store, chooseLanguage, sync: async () => {} }
}

const refusing: SettingsSync = {
  ...settingsWith({ app_language: 'pt-BR' }),
  chooseLanguage: () => Promise.reject(new Error('Could not load this language. Please try again.')),
}

export const settingsScreens: Record<string, ReactElement> = {
  'language-setting': (
    <main className="editors-page">
      <LanguageSetting settings={settingsWith({ app_language: 'system' })} />
      <LanguageSetting settings={refusing} />
      <LanguageSetting settings={settingsWith(null)} />
    </main>
  ),
}
