/*
 * Keeps the connected calendars in a store, and connects and disconnects them. Reads go through
 * `readAll`, which drops accounts that aren't active or aren't a known calendar, and the result
 * reaches the store through `show`. A disconnection changes the store first and asks the service
 * afterwards; if that fails, a second read decides whether the calendar has to come back.
 */
import { createStore } from 'zustand/vanilla'
import { statusOf } from '#common/answer-error.ts'
import type { ConnectedAccount } from '#common/records/connected-apps.ts'
import { requestPath } from '#common/request-path.ts'
import type { App } from '#renderer/app/app.ts'
import { connectMeetingCalendar } from '#renderer/data/connections.ts'
import { openExternal } from '#renderer/data/external-links.ts'
import { restoreListItem } from '#renderer/data/library-cache.ts'
import { t } from '#renderer/data/texts.ts'
import { takeBackToast } from '#renderer/kit/take-back-toast.ts'
import { createReader } from './shared-record.ts'

type CalendarService = { name: string; icon: 'google' | 'outlook' }

/** Products' names, the same in every language */
const calendarServices: Record<string, CalendarService> = {
  googlecalendar: { name: 'Google Calendar', icon: 'google' },
  'microsoft-outlook-calendar': { name: 'Outlook Calendar', icon: 'outlook' },
  outlook: { name: 'Outlook Calendar', icon: 'outlook' },
}

/**
 * `outlook` is known above but not offered here: an account listed under it is shown, while a new
 * one is asked for as `microsoft-outlook-calendar`.
 */
export const connectableCalendars = ['googlecalendar', 'microsoft-outlook-calendar']

/**
 * An account with neither slug matches no known service, so `readAll` leaves it out.
 */
export const calendarSlug = ({ service_slug, toolkit }: ConnectedAccount) =>
  service_slug || toolkit?.slug || ''

export function calendarService(slug: string) {
  // The own-property check keeps inherited names such as `constructor` from passing as a service.
  return Object.hasOwn(calendarServices, slug) ? calendarServices[slug] : undefined
}

type Outside = {
  connect: typeof connectMeetingCalendar
  open: typeof openExternal
}

/** The calendars whose events are known as meetings. */
export function createCalendars(
  { account: { api }, showError }: Pick<App, 'account' | 'showError'>,
  { connect, open }: Outside = { connect: connectMeetingCalendar, open: openExternal },
) {
  /** Null until they have been read. */
  const store = createStore<{ calendars: readonly ConnectedAccount[] | null }>(() => ({ calendars: null }))
  const show = (calendars: readonly ConnectedAccount[]) => store.setState({ calendars })
  const readAll = async () => {
    const { items = [] } = await api<{ items?: ConnectedAccount[] }>('/calendar-accounts')
    return items.filter((one) => one.status === 'ACTIVE' && calendarService(calendarSlug(one)))
  }
  const { refresh, during } = createReader(readAll, show)

  /** Call it within the click, which alone may open a tab. The new one is listed when the service tells of it. */
  async function connectCalendar(slug: string) {
    const { connected, url } = await connect(slug)
    // Nothing has to be allowed in a browser, so no page is opened. The store isn't touched here
    // either.
    if (connected) return
    if (!url) throw new Error(t('Something went wrong. Please try again.'))
    await open(url)
  }

  /** Takes it off the list at once. It comes back when the service keeps it. */
  function disconnectCalendar(id: string) {
    return during(async () => {
      // Taken before the row goes, because restoring it needs the old list. With a, b, c and the
      // id `b`, the store shows a, c while the request runs.
      const before = store.getState().calendars ?? []
      const failure = t('Could not disconnect calendar. It has been restored.')
      // Of the try before.
      takeBackToast(failure)
      show(before.filter((one) => one.id !== id))
      try {
        await api(requestPath('accounts', id), 'DELETE')
      } catch (error) {
        // A 404 says it was gone already. After any other failure the service may still have done
        // it and only the answer got lost, so the list is read once more, just to look for the id.
        // If that read fails too, the calendar counts as kept and is restored.
        const isGone = statusOf(error) === 404 || (await readAll().then(hasNot(id), () => false))
        if (isGone) return
        // The store is asked again here, since its list may have changed while the requests were
        // under way.
        show(restoreListItem(store.getState().calendars, before, id) as ConnectedAccount[])
        showError(failure)
        throw error
      }
    })
  }

  return { store, refresh, connectCalendar, disconnectCalendar }
}

/**
 * An empty list gives true as well: when the last calendar has been removed, it counts as gone.
 */
const hasNot = (id: string) => (accounts: readonly ConnectedAccount[]) =>
  accounts.every((one) => one.id !== id)
