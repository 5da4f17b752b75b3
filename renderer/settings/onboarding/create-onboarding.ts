import { createStore } from 'zustand/vanilla'
import type { DesktopBridge } from '#bridge/contract.ts'
import type { RecordingPreferences } from '#common/records/recording-preferences.ts'
import type { connectMeetingCalendar } from '#renderer/data/connections.ts'
import type { Api } from '#renderer/data/create-api.ts'
import { ofType, watchUpdates } from '#renderer/data/events.ts'
import type { openExternal } from '#renderer/data/external-links.ts'
import { timeLimits } from '#renderer/data/time-limits.ts'
import { createOneAtATime } from '../one-at-a-time.ts'
import { type AccessBridge, createRecordingAccess } from '../recording/recording-access.ts'
import {
  onboardingRecordingChoice,
  onboardingRecordingPreferences,
  type RecordingMethod,
} from '../recording/recording-presets.ts'
import { changeFields } from '../shared-record.ts'
import { createCalendarConnection } from './calendar-connection.ts'
import { desktopSetupStep, saveDesktopSetupStep } from './desktop-setup.ts'
import { findInstaller, startDownload } from './download.ts'
import type { MeetingOnboardingState, OnboardingStep } from './onboarding-state.ts'
import { shownStep, stepAfter, stepBefore, type Where } from './steps.ts'

export type OnboardingOptions = {
  owner: string
  where: Where
  /** For which system the desktop app would be fetched. */
  isWindows: boolean
  api: Api
  bridge: (AccessBridge & Partial<DesktopBridge>) | undefined
  connectMeetingCalendar: typeof connectMeetingCalendar
  openExternal: typeof openExternal
  /** Takes over once the onboarding is complete. */
  onDone: () => Promise<void>
}

type State = {
  /** Null until it has been read. */
  record: MeetingOnboardingState | null
  method: RecordingMethod
  automatic: boolean
  /** Nothing is left but to hand over. */
  isComplete: boolean
}

const limit = { timeoutMs: timeLimits.setting }

/**
 * A new user's first steps. The service keeps them, so that they go on wherever the user signs in next; a replay only
 * sets up this computer, which keeps its own.
 */
export function createOnboarding(options: OnboardingOptions) {
  const { owner, where, isWindows, api, bridge, onDone } = options
  const isReplay = where === 'replay'
  const store = createStore<State>(() => ({
    record: null,
    method: where === 'phone' ? 'invite' : 'desktop',
    automatic: true,
    isComplete: false,
  }))
  const { getState: get, setState: set } = store
  const operations = createOneAtATime()
  const { run, tell } = operations
  let handingOver: Promise<void> | undefined

  const step = () => shownStep(get().record?.step, where)

  /** Several may find out that it is complete: one of them hands over, and a failure can be made up for. */
  function finish() {
    if (bridge) saveDesktopSetupStep(owner, 'complete')
    set({ isComplete: true })
    handingOver ??= onDone().catch((error: unknown) => {
      handingOver = undefined
      throw error
    })
    return handingOver
  }

  async function read() {
    const [record, preferences] = await Promise.all([
      api<MeetingOnboardingState>('/meeting-onboarding', 'GET', undefined, limit),
      api<RecordingPreferences>('/recording-preferences', 'GET', undefined, limit),
    ])
    if (record.completed && !isReplay) return finish()
    const recording_method = (isReplay && preferences.recording_method) || record.recording_method
    // Only a replay writes the preferences. Otherwise this choice stands in the record from its first save on.
    const hasChosen = !isReplay && Boolean(record.step) && record.step !== 'capture'
    const auto_record = (hasChosen ? record.auto_record : undefined) ?? preferences.auto_record
    set({
      record: { ...record, ...(isReplay && { step: desktopSetupStep(owner) }) },
      method: onboardingRecordingChoice({ ...record, recording_method }, where === 'phone'),
      automatic: auto_record !== false,
    })
  }

  /** Stores where the user goes next, with what they have chosen so far. */
  async function save(next: OnboardingStep | 'complete', change: MeetingOnboardingState = {}) {
    const { record, method, automatic } = get()
    if (isReplay) {
      const { failure } = await changeFields<RecordingPreferences>(
        api,
        '/recording-preferences',
        { recording_method: method, auto_record: automatic },
        onboardingRecordingPreferences(method, automatic),
      )
      if (failure) throw failure
      if (next === 'complete' || next === 'calendar') return finish()
      saveDesktopSetupStep(owner, next)
      return set({ record: { ...record, step: next } })
    }
    const answers: MeetingOnboardingState = {
      auto_record: automatic,
      recording_method: method,
      calendar_skipped: record?.calendar_skipped ?? true,
      ...change,
    }
    const { stored, failure } = await changeFields<MeetingOnboardingState>(
      api,
      '/meeting-onboarding',
      { step: next },
      answers,
      next === 'complete' ? 'POST' : 'PATCH',
    )
    // Another device may have been quicker.
    if (stored?.completed) return finish()
    if (failure) throw failure
    set({ record: stored })
  }

  /** Until the returned function is called. Somebody who installs the desktop app may go on, and finish, there. */
  function followOtherDevices() {
    if (isReplay) return () => {}
    const check = async () => {
      const { completed } = await api<MeetingOnboardingState>('/meeting-onboarding')
      if (completed) finish().catch(tell)
    }
    return watchUpdates(check, ofType('onboarding'), true)
  }

  const access = createRecordingAccess(bridge, operations)
  const calendars = createCalendarConnection(options, operations, () =>
    run('save', () => save('complete', { calendar_skipped: false })),
  )

  /** What leaving a step says about it. */
  function answersOf(left: OnboardingStep): MeetingOnboardingState {
    const { access: allowed } = access.store.getState()
    if (left === 'capture' && where === 'phone') return { permissions_skipped: true }
    if (left === 'permissions') return { permissions_skipped: !(allowed?.microphone && allowed.systemAudio) }
    if (left === 'calendar') return { calendar_skipped: !calendars.isConnected() }
    return {}
  }

  return {
    store,
    operations,
    access,
    calendars,
    where,
    isWindows,
    step,
    load: () => run('load', read),
    /** Also after a hand-over that failed: nothing else is repeated. */
    handOver: () => run('save', finish),
    goOn: () => run('save', () => save(stepAfter(step(), where, get().method), answersOf(step()))),
    goBack: () => run('save', () => save(stepBefore(step(), where, get().method))),
    /** Fetches the desktop app. The step is stored before, so that another device can go on from there. */
    download: () =>
      run('download', async () => {
        const installer = await findInstaller(api, isWindows)
        if (step() === 'capture') await save('automatic')
        startDownload(installer)
      }),
    followOtherDevices,
  }
}

export type Onboarding = ReturnType<typeof createOnboarding>
