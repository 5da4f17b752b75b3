/*
 * Shows a picker for the interface's language and saves the choice through the settings' sync. The
 * chosen value comes from the synced preferences, which are fetched here if nobody has done so
 * yet; until they are there, the picker is disabled.
 */
import { useEffect } from 'react'
import { useStore } from 'zustand'
import { isAppLanguage, locales } from '#common/locales.ts'
import { chatErrorMessage } from '#renderer/data/error-message.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { useOperation } from '#renderer/kit/use-operation.ts'
import { SettingsPicker } from './settings-picker.tsx'
import { SettingsRow } from './settings-row.tsx'
import type { SettingsSync } from './settings-sync.ts'

/** In which language the interface speaks. */
export function LanguageSetting({ settings }: { settings: SettingsSync }) {
  useLocale()
  const { store, sync, chooseLanguage } = settings
  const { busy, error, run } = useOperation()
  const preferences = useStore(store, ({ preferences }) => preferences)
  // May be unset, or a language this app doesn't have. Both are shown as `system`.
  const chosen = preferences?.app_language
  const isMissing = !preferences
  // Runs on mount, and again should the preferences go missing later. A sync that brings nothing
  // leaves `isMissing` as it was, so it isn't repeated in a loop.
  useEffect(() => {
    if (isMissing) void sync()
  }, [isMissing, sync])

  return (
    <SettingsRow title={t('Language')} error={error && t(chatErrorMessage(error))}>
      <SettingsPicker
        label={t('Language')}
        texts={{
          select: t('Select language'),
          search: t('Search language'),
          close: t('Close language picker'),
        }}
        value={isAppLanguage(chosen) ? chosen : 'system'}
        disabled={busy || isMissing}
        options={[
          { value: 'system', label: t('System') },
          ...locales.map(({ code, name, english }) => ({ value: code, label: name, detail: english })),
        ]}
        onChoose={(language) => void run(() => chooseLanguage(language))}
      />
    </SettingsRow>
  )
}
