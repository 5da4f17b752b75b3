import { type ReactElement, type ReactNode, useState } from 'react'
import type { CaptureDefaults, RecordingAccess, UpdateSnapshot } from '#bridge/contract.ts'
import type { ConnectedAccount } from '#common/records/connected-apps.ts'
import type { RecordingPreferences } from '#common/records/recording-preferences.ts'
import { app } from '#renderer/app/app.ts'
import type { SettingsTab } from '#renderer/app/place.ts'
import type { Session } from '#renderer/data/client.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import type { Preferences } from '#renderer/data/preferences.ts'
import { t } from '#renderer/data/texts.ts'
import { Dialog } from '#renderer/kit/dialog.tsx'
import { type AccountDeletion, createAccountDeletion } from '#renderer/settings/account-deletion.ts'
import { AppSettings } from '#renderer/settings/app-settings.tsx'
import { DeleteAccount, DeleteAccountDialog } from '#renderer/settings/delete-account.tsx'
import { createSettings, type Settings } from '#renderer/settings/settings.ts'
import { SignOutDialog } from '#renderer/settings/sign-out-dialog.tsx'
import { UpdatesSection } from '#renderer/settings/updates/updates-section.tsx'

const nothing = () => {}

const person = (full_name: string, email: string) =>
  ({ id: email, email, user_metadata: { full_name } }) as unknown as Session['user']
const mira = person('Mira Lindt', 'mira@foliotill.example')

const calendar = (service_slug: string, email: string): ConnectedAccount => ({
  id: `${service_slug} ${email}`,
  status: 'ACTIVE',
  service_slug,
  user_info: { email },
})

type Shown = {
  preferences?: Preferences | null
  recording?: RecordingPreferences | null
  calendars?: ConnectedAccount[]
  access?: RecordingAccess
  error?: string
}

const allowed: RecordingAccess = { microphone: true, systemAudio: true, video: false, supported: true }
const microphones = [
  { id: 'built-in', name: 'Built-in Microphone', kind: 'Internal', isDefault: true },
  { id: 'desk', name: 'Desk Microphone', kind: 'USB', isDefault: false },
]
const defaults: CaptureDefaults = { microphone: '', microphoneName: '', video: 'automatic', microphones }

/** Settings that are read and kept nowhere. */
function settingsWith({
  preferences = { theme: 'system', app_language: 'system' },
  recording = { recording_method: 'invite', auto_record: true },
  calendars = [
    calendar('googlecalendar', 'mira@foliotill.example'),
    calendar('outlook', 'mira@lindt.example'),
  ],
  access = allowed,
  error = '',
}: Shown): Settings {
  const settings = createSettings(app())
  settings.preferences.store.setState({ preferences })
  settings.recording.setState({ preferences: recording })
  settings.calendars.store.setState({ calendars })
  settings.capture.store.setState({ access, defaults })
  settings.operations.setState({ error })
  return { ...settings, open: () => nothing }
}

type SettingsScreenProps = Shown & { user?: Session['user']; tab?: SettingsTab; children?: ReactNode }

function SettingsScreen({ user = mira, tab = 'general', children, ...shown }: SettingsScreenProps) {
  const mobile = usePhoneLayout()
  const [settings] = useState(() => settingsWith(shown))
  const [deletion] = useState(() => deletionWith({}))
  const [currentTab, setTab] = useState(tab)
  return (
    <>
      <Dialog title={t('Settings')} className="settings-modal" focusInput={false} showClose={!mobile}>
        <AppSettings
          settings={settings}
          user={user}
          mobile={mobile}
          tab={currentTab}
          setTab={setTab}
          isDesktop={!mobile}
          onClose={nothing}
          onSignOut={nothing}
          connectApps={nothing}
          deletion={<DeleteAccount deletion={deletion} />}
        />
      </Dialog>
      {children}
    </>
  )
}

function deletionWith(state: Partial<ReturnType<AccountDeletion['store']['getState']>>) {
  const deletion = createAccountDeletion({
    account: app().account,
    isPaused: async () => false,
    onBusyChange: nothing,
    onDeleted: async () => {},
  })
  deletion.store.setState(state)
  return deletion
}

const upToDate: UpdateSnapshot = {
  enabled: true,
  automatic: true,
  checking: false,
  ready: false,
  installing: false,
  availableVersion: '',
  downloading: false,
  percent: null,
  failed: false,
  label: 'Up to Date — Check Again',
  version: '1.0.0',
  recording: false,
}
const downloading = { downloading: true, label: 'Downloading Update…' }
const ready = { ready: true, availableVersion: '1.1.0', label: 'Restart to Update (1.1.0)' }

const updates: Partial<UpdateSnapshot>[] = [
  {},
  { enabled: false },
  { checking: true, label: 'Checking for Updates…' },
  downloading,
  { ...downloading, percent: 42.7 },
  ready,
  { ...ready, recording: true },
  { ...ready, installing: true, label: 'Restarting to Update…' },
  { failed: true, label: 'Update Check Failed — Retry' },
]

export const settingsScreens: Record<string, ReactElement> = {
  'settings-general': <SettingsScreen />,
  'settings-meetings': <SettingsScreen tab="meetings" />,
  'settings-loading': <SettingsScreen tab="meetings" preferences={null} recording={null} calendars={[]} />,
  'settings-failed': <SettingsScreen error={t('The backend took too long to respond.')} />,
  'settings-microphone-denied': (
    <SettingsScreen
      tab="meetings"
      recording={{
        recording_method: 'desktop',
        calendar_error: 'Your calendar needs to be connected again.',
      }}
      access={{ ...allowed, microphone: false }}
    />
  ),
  'settings-long-name': (
    <SettingsScreen
      user={person(
        'Maximiliane Freifrau von Hohenberg-Schillingsfürst zu Langenburg',
        'maximiliane.von-hohenberg-schillingsfuerst@international-bookshops.example',
      )}
    />
  ),
  'settings-updates': (
    <main className="editors-page">
      {updates.map((update) => (
        <UpdatesSection
          key={JSON.stringify(update)}
          settings={settingsWith({})}
          bridge={{ updateState: async () => ({ ...upToDate, ...update }), setAutomaticUpdates: undefined }}
        />
      ))}
      <UpdatesSection settings={settingsWith({})} bridge={{ updateState: () => new Promise(nothing) }} />
    </main>
  ),
  'settings-sign-out': <SignOutDialog onSignOut={nothing} onClose={nothing} />,
  'settings-delete-account': <DeleteAccountDialog deletion={deletionWith({})} onClose={nothing} />,
  'settings-deletion-running': (
    <DeleteAccountDialog deletion={deletionWith({ hasStarted: true, isRunning: true })} onClose={nothing} />
  ),
  'settings-deletion-failed': (
    <DeleteAccountDialog
      deletion={deletionWith({ hasStarted: true, error: 'The backend took too long to respond.' })}
      onClose={nothing}
    />
  ),
}
