/*
 * Shows the connected calendars, the buttons to connect more, and the preferences for recording.
 * The parts read the calendar and recording stores for themselves and share one busy state, so
 * while one operation runs the other controls are held back. Calendar changes go through
 * `settings.run`, recording changes through `settings.changeRecording`. A phone gets a single
 * switch in place of the recording method and the auto-record switch.
 */
import { ChevronRight, Mic, X } from 'lucide-react'
import { useStore } from 'zustand'
import type { ConnectedAccount } from '#common/records/connected-apps.ts'
import { isMobileBrowser } from '#renderer/data/platform.ts'
import { t } from '#renderer/data/texts.ts'
import { CalendarIcon } from '#renderer/kit/calendar-icon.tsx'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { MeetingBotGlyph } from '#renderer/kit/meeting-bot-icon.tsx'
import { MobileAnimatedList } from '#renderer/kit/mobile-animated-list.tsx'
import { Toggle } from '#renderer/kit/toggle.tsx'
import { calendarService, calendarSlug, connectableCalendars } from './calendars.ts'
import { inPersonDescription, mobileRecordingPreferences } from './recording/recording-presets.ts'
import type { Settings } from './settings.ts'
import { SettingsGroup } from './settings-group.tsx'
import { SettingsRow } from './settings-row.tsx'
import './meetings-section.css'

/**
 * `mobile` chooses the layout and comes from the caller. It is separate from `isMobileBrowser`,
 * which the recording method asks to learn what the device can do.
 */
type MeetingsSectionProps = { settings: Settings; mobile?: boolean }

/** Which calendars the meetings come from, and how they are recorded. */
export function MeetingsSection({ settings, mobile = false }: MeetingsSectionProps) {
  // This comes with the recording preferences, not from the calendars' store, and is shown as it
  // arrives, without translation.
  const calendarError = useStore(settings.recording, ({ preferences }) => preferences?.calendar_error)

  return (
    <>
      <section className="settings-group">
        <h3 className="group-heading">{t('Connected calendars')}</h3>
        <ConnectedCalendars settings={settings} />
        <ConnectCalendars settings={settings} mobile={mobile} />
        {calendarError && (
          <p className="calendar-error" role="status">
            {calendarError}
          </p>
        )}
      </section>
      <SettingsGroup title={t('Recording preferences')}>
        {mobile ? (
          <AutoInvite settings={settings} />
        ) : (
          <>
            <RecordingMethod settings={settings} />
            <AutoRecord settings={settings} />
          </>
        )}
      </SettingsGroup>
    </>
  )
}

/**
 * Turned into a boolean inside the selector, so a component renders again when work begins or
 * ends, not when one operation's name follows another's.
 */
const useBusy = ({ operations }: Settings) => useStore(operations, ({ busy }) => Boolean(busy))

function ConnectedCalendars({ settings }: { settings: Settings }) {
  // Null means not read yet, and then neither rows nor a message appear. Only a list that was read
  // and is empty says that no calendars are connected.
  const calendars = useStore(settings.calendars.store, (state) => state.calendars)
  const isBusy = useBusy(settings)
  return (
    <MobileAnimatedList className="rows" allSizes enabled={calendars !== null}>
      {calendars?.map((account) => (
        <CalendarRow
          key={account.id}
          account={account}
          disabled={isBusy}
          onDisconnect={() => void settings.run(() => settings.calendars.disconnectCalendar(account.id))}
        />
      ))}
      {calendars?.length === 0 && <p className="no-calendars">{t('No calendars connected.')}</p>}
    </MobileAnimatedList>
  )
}

type CalendarRowProps = { account: ConnectedAccount; disabled: boolean; onDisconnect: () => void }

function CalendarRow({ account, disabled, onDisconnect }: CalendarRowProps) {
  // The store's list holds only accounts with a known service, so the fallbacks are there for the
  // types.
  const { name = '', icon = 'outlook' } = calendarService(calendarSlug(account)) ?? {}
  // Two accounts of one service share a title, so the line below tells them apart: the email if
  // there is one, else the person's name, else just that it is connected.
  const { email, name: person } = account.user_info ?? {}
  return (
    <SettingsRow
      title={name}
      description={email || person || t('Connected')}
      icon={<CalendarIcon service={icon} />}
    >
      <IconButton
        className="small destructive"
        title={t('Disconnect calendar')}
        aria-label={t('Disconnect {{v0}}{{v1}}', { v0: name, v1: email ? ` (${email})` : '' })}
        disabled={disabled}
        onClick={onDisconnect}
      >
        <X aria-hidden />
      </IconButton>
    </SettingsRow>
  )
}

function ConnectCalendars({ settings, mobile }: { settings: Settings; mobile: boolean }) {
  const calendars = useStore(settings.calendars.store, (state) => state.calendars)
  const isBusy = useBusy(settings)
  // Compared by name and not by slug, because two slugs share the name Outlook Calendar. An
  // account listed as `outlook` thus turns the button for `microsoft-outlook-calendar` into
  // "Connect another Outlook Calendar". Before the first read the set is empty and the buttons
  // speak of a first connection.
  const connected = new Set(calendars?.map((account) => calendarService(calendarSlug(account))?.name))
  return (
    <div className={mobile ? 'rows' : 'connect-calendars'}>
      {connectableCalendars.map((slug) => {
        // Each connectable slug has its entry among the services, so these fallbacks only satisfy
        // the types.
        const { name = '', icon = 'google' } = calendarService(slug) ?? {}
        return (
          <button
            key={slug}
            type="button"
            className={mobile ? 'settings-link' : 'button'}
            disabled={isBusy}
            onClick={() => void settings.run(() => settings.calendars.connectCalendar(slug))}
          >
            <CalendarIcon service={icon} />
            <span>
              {connected.has(name)
                ? t('Connect another {{name}}', { name })
                : t('Connect {{v0}}', { v0: name })}
            </span>
            {mobile && <ChevronRight className="forward" aria-hidden />}
          </button>
        )
      })}
    </div>
  )
}

/**
 * The keys are the values kept in `recording_method`, so they can't be renamed freely. The labels
 * are text keys, translated where they are drawn.
 */
const methods = {
  desktop: { label: isMobileBrowser ? 'In-person' : 'Bot-free', Icon: Mic },
  invite: { label: 'Tandelo joins', Icon: MeetingBotGlyph },
} as const

function RecordingMethod({ settings }: { settings: Settings }) {
  const preferences = useStore(settings.recording, (state) => state.preferences)
  const isBusy = useBusy(settings)
  // Whatever isn't `desktop` counts as `invite`, also while the preferences are still missing. The
  // radio buttons are disabled then, so that guess can't be saved by accident.
  const current = preferences?.recording_method === 'desktop' ? 'desktop' : 'invite'
  // Only the order differs: a phone offers joining first, a computer offers its own recording
  // first.
  const order = isMobileBrowser ? (['invite', 'desktop'] as const) : (['desktop', 'invite'] as const)
  const onDesktop = isMobileBrowser ? inPersonDescription : 'Meetings are captured using computer audio.'

  // The first argument is the choice itself, the second holds the preferences that go with it. On
  // a phone these depend on the method; elsewhere meeting detection and calendar recording are
  // passed as true for both methods. Choosing a method on a computer leaves `auto_record` out, as
  // that has its own switch.
  function choose(recording_method: 'desktop' | 'invite') {
    void settings.changeRecording(
      { recording_method },
      isMobileBrowser
        ? mobileRecordingPreferences(recording_method)
        : { auto_detect_meetings: true, auto_record_calendar: true },
    )
  }

  return (
    <SettingsRow
      title={t('Default recording method')}
      description={
        current === 'desktop' ? t(onDesktop) : t('Tandelo joins meetings as a participant and records.')
      }
    >
      <div className="recording-method" role="radiogroup" aria-label={t('Default recording method')}>
        {order.map((method) => {
          // The icon gets a capital letter because JSX would take a lowercase name for an HTML
          // element.
          const { label, Icon } = methods[method]
          return (
            <label key={method}>
              <input
                type="radio"
                name="default-recording-method"
                checked={current === method}
                disabled={isBusy || !preferences}
                onChange={() => choose(method)}
              />
              <Icon aria-hidden />
              <span>{t(label)}</span>
            </label>
          )
        })}
      </div>
    </SettingsRow>
  )
}

function AutoRecord({ settings }: { settings: Settings }) {
  // Missing preferences show as off and disabled. Whichever way the switch goes, the two
  // accompanying preferences are passed as true, and only `auto_record` follows the switch.
  const preferences = useStore(settings.recording, (state) => state.preferences)
  const isBusy = useBusy(settings)
  return (
    <SettingsRow title={t('Auto-record meetings')}>
      <Toggle
        label={t('Auto-record meetings')}
        checked={preferences?.auto_record === true}
        disabled={!preferences}
        pending={isBusy}
        onChange={(auto_record) =>
          void settings.changeRecording(
            { auto_record },
            { auto_detect_meetings: true, auto_record_calendar: true },
          )
        }
      />
    </SettingsRow>
  )
}

/** On a phone there is one question: whether Tandelo comes to the meetings by itself. */
function AutoInvite({ settings }: { settings: Settings }) {
  const preferences = useStore(settings.recording, (state) => state.preferences)
  const isBusy = useBusy(settings)
  // The switch stands for three preferences and is on only if all agree. With `auto_record` and
  // `auto_record_calendar` true but the method `desktop`, it is off. Switching it on therefore
  // sends the whole preset for `invite`, while switching it off needs only `auto_record: false`
  // and leaves the method as it was.
  const { recording_method, auto_record, auto_record_calendar } = preferences ?? {}
  return (
    <SettingsRow
      title={t('Auto-invite Tandelo')}
      description={t('Tandelo joins meetings as a participant and records.')}
    >
      <Toggle
        label={t('Auto-invite Tandelo')}
        checked={Boolean(auto_record && auto_record_calendar && recording_method === 'invite')}
        disabled={!preferences}
        pending={isBusy}
        onChange={(invites) =>
          void settings.changeRecording(
            invites ? mobileRecordingPreferences('invite') : { auto_record: false },
          )
        }
      />
    </SettingsRow>
  )
}
