import { createStore } from 'zustand/vanilla'
import { isFinalRefusal } from '#common/answer-error.ts'
import type { RecordingPreferences } from '#common/records/recording-preferences.ts'
import { type App, app } from '#renderer/app/app.ts'
import { showFailureToast } from '#renderer/app/failure-toast.ts'
import { endWith } from '#renderer/app/watch.ts'
import { onNewSession, perAccount } from '#renderer/data/account.ts'
import { chatErrorMessage } from '#renderer/data/error-message.ts'
import { ofType, watchUpdates } from '#renderer/data/events.ts'
import { deviceTimezone } from '#renderer/data/preferences.ts'
import { t } from '#renderer/data/texts.ts'
import { createCalendars } from './calendars.ts'
import { createCapture } from './capture.ts'
import { createOneAtATime } from './one-at-a-time.ts'
import { createPreferencesSync } from './preferences-sync.ts'
import { changeFields, createReader } from './shared-record.ts'

/** Everything that the user decides once and changes rarely. One change at a time: what is asked for meanwhile is ignored. */
export function createSettings(app: App) {
  const { account, desktop, fail } = app
  const { api } = account
  const operations = createOneAtATime()
  const preferences = createPreferencesSync(account)
  const calendars = createCalendars(app)
  const capture = createCapture(desktop)

  /** Null until they have been read. */
  const recording = createStore<{ preferences: RecordingPreferences | null }>(() => ({ preferences: null }))
  const showRecording = (preferences: RecordingPreferences) => recording.setState({ preferences })
  const recordingReader = createReader(
    () => api<RecordingPreferences>('/recording-preferences'),
    showRecording,
  )

  /** Whether all of it has been asked for once. */
  const store = createStore(() => ({ hasLoaded: false }))
  let isOpen = false
  let hasLoadFailed = false
  /** Made again by another try, when it is what went wrong last. */
  let failedChange: (() => Promise<unknown>) | undefined

  /** Beside the settings while they are open, and else where everything is told. */
  function tell(error: unknown) {
    failedChange = undefined
    if (isOpen) operations.tell(error)
    else fail(error)
  }

  /** Begins at once: within a click, the work may still open a tab. */
  function run(work: () => Promise<unknown>): Promise<void> {
    hasLoadFailed = false
    return operations.run('change', async () => {
      try {
        await work()
      } catch (error) {
        if (!account.signal.aborted) offerAgain(work, error)
      }
    })
  }

  /** By the settings' own "Retry", or by a toast once they have been closed. */
  function offerAgain(change: () => Promise<unknown>, error: unknown) {
    if (isOpen) {
      tell(error)
      failedChange = change
    } else {
      const reason = new Error(t(chatErrorMessage(error)))
      showFailureToast(app, reason, { text: t('Settings'), retry: () => run(change) })
    }
  }

  const clearError = () => operations.store.setState({ error: '' })

  /** Reads all that the service has. What arrives is shown, also when something else fails. */
  async function refresh() {
    const loads = [preferences.sync(), recordingReader.refresh(), calendars.refresh()]
    const failed = (await Promise.allSettled(loads)).find(({ status }) => status === 'rejected')
    if (account.signal.aborted) return
    if (failed?.status === 'rejected') {
      // Whoever has closed the settings meanwhile waits for none of it.
      if (isOpen) tell(failed.reason)
    } else if (hasLoadFailed) {
      clearError()
    }
    hasLoadFailed = Boolean(failed)
    store.setState({ hasLoaded: true })
  }

  /** Makes the change that failed again. After any other failure all is read, which clears it. */
  function retry() {
    if (failedChange) return run(failedChange)
    hasLoadFailed = true
    return refresh()
  }

  /** How meetings are recorded, and what goes along with that. Only what the service has taken is shown. */
  function changeRecording(choice: RecordingPreferences, along?: RecordingPreferences) {
    return run(async () => {
      await recordingReader.during(async () => {
        const { stored, failure } = await changeFields(api, '/recording-preferences', choice, along)
        if (stored) showRecording(stored)
        if (failure) throw failure
      })
      await desktop?.refreshRecordingAgenda?.()
    })
  }

  /** Keeps the open settings in step with the service, until the returned function is called. */
  function open() {
    isOpen = true
    clearError()
    const stopWatching = watchUpdates(refresh, ofType('recording-preferences', 'connectors'), true)
    return () => {
      isOpen = false
      stopWatching()
    }
  }

  return {
    operations: operations.store,
    preferences,
    recording,
    calendars,
    capture,
    run,
    tell,
    clearError,
    store,
    retry,
    open,
    changeRecording,
    save: (...change: Parameters<typeof preferences.save>) => run(() => preferences.save(...change)),
  }
}

export type Settings = ReturnType<typeof createSettings>

/** The settings of whoever is signed in now. */
export const settings = perAccount(() => createSettings(app()), followAccount)

/** The account's look and language are kept in step with the service also while the settings are closed. */
function followAccount({ preferences, tell }: Settings) {
  const { account, store } = app()
  const { signal } = account
  const sync = async () => {
    try {
      await preferences.sync()
    } catch (error) {
      // An account that is being deleted refuses everything, and has a screen of its own that says so.
      if (!signal.aborted && !isFinalRefusal(error)) tell(error)
    }
  }
  let timezone = deviceTimezone()
  function followTimezone() {
    if (deviceTimezone() === timezone) return
    timezone = deviceTimezone()
    void sync()
  }
  void sync()
  addEventListener('languagechange', () => void sync(), { signal })
  // Nothing tells of a new time zone. Whoever has travelled comes back to the window.
  addEventListener('focus', followTimezone, { signal })
  endWith(
    signal,
    onNewSession(() => void (signal.aborted || sync())),
    watchUpdates(sync, ofType('settings')),
    store.subscribe(({ selected }, { selected: before }) => {
      if (selected && selected !== before) void sync()
    }),
  )
}
