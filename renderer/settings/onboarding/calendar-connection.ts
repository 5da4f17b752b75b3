import { createStore } from 'zustand/vanilla'
import type { ConnectedAccount } from '#common/records/connected-apps.ts'
import { ofType, watchUpdates } from '#renderer/data/events.ts'
import { t } from '#renderer/data/texts.ts'
import { calendarSlug } from '../calendars.ts'
import type { OneAtATime } from '../one-at-a-time.ts'
import type { OnboardingOptions } from './create-onboarding.ts'

type State = {
  /** The services whose calendar is connected, by their slugs. */
  connected: readonly string[]
  /** The page on which the user still has to allow it. */
  waiting: string
}

export type Calendar = {
  slug: 'googlecalendar' | 'microsoft-outlook-calendar'
  label: string
  icon: 'google' | 'outlook'
  /** As which it may be listed once it is connected. */
  listedAs: readonly string[]
}

/** Their labels are names, which no language translates. */
export const calendars: readonly Calendar[] = [
  { slug: 'googlecalendar', label: 'Google Calendar', icon: 'google', listedAs: ['googlecalendar'] },
  {
    slug: 'microsoft-outlook-calendar',
    label: 'Outlook',
    icon: 'outlook',
    listedAs: ['microsoft-outlook-calendar', 'outlook'],
  },
]

const known = calendars.flatMap(({ listedAs }) => listedAs)

type Surroundings = Pick<OnboardingOptions, 'api' | 'connectMeetingCalendar' | 'openExternal'>

/** Connects the user's calendar, which they allow in a browser. `onConnected` is called once they have. */
export function createCalendarConnection(
  { api, connectMeetingCalendar, openExternal }: Surroundings,
  { run, tell }: OneAtATime,
  onConnected: () => void,
) {
  const store = createStore<State>(() => ({ connected: [], waiting: '' }))
  const { getState: get, setState: set } = store

  async function read() {
    try {
      const { items } = await api<{ items: ConnectedAccount[] }>('/calendar-accounts')
      const connected = items
        .filter(({ status }) => status === 'ACTIVE')
        .map(calendarSlug)
        .filter((slug) => known.includes(slug))
      set({ connected })
      if (connected.length > 0 && get().waiting) onConnected()
    } catch (failure) {
      tell(failure)
    }
  }

  /** Begins within the click, which alone may open a tab. */
  const connect = ({ slug, label }: Calendar) =>
    run(label, async () => {
      const { connected, url } = await connectMeetingCalendar(slug)
      if (connected) return set((state) => ({ connected: [...state.connected, slug] }))
      if (!url) throw new Error(t('Something went wrong. Please try again.'))
      set({ waiting: url })
      await openExternal(url)
    })

  return {
    store,
    connect,
    isConnected: () => get().connected.length > 0,
    reopen: () => run('reopen', () => openExternal(get().waiting)),
    /** Follows what is connected until the returned function is called. */
    follow: () => watchUpdates(read, ofType('connectors'), true),
  }
}
