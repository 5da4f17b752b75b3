/*
 * Offers a button for each of two calendar services and, while a connection is being finished in
 * the browser, a way to reopen that page or give up. Nothing about the connection is kept here:
 * `connecting` comes from the caller, and each click is handed on to the agenda's functions.
 */
import { Calendar } from 'lucide-react'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t } from '#renderer/data/texts.ts'
import { CalendarIcon } from '#renderer/kit/calendar-icon.tsx'
import { ConnectorCredit } from '#renderer/kit/connector-credit.tsx'
import { meetings } from '../meetings.ts'
import type { AgendaState, CalendarSlug } from './agenda.ts'
import './connect-calendar.css'

/** In place of the days, as long as no calendar is connected. */
export function ConnectCalendar({ connecting }: Pick<AgendaState, 'connecting'>) {
  const isPhone = usePhoneLayout()
  const { connect, endConnecting, openLink, fail } = meetings().agenda
  // Any connection under way disables both buttons, so that no second one is started beside it.
  // With `{ opening: 'googlecalendar' }` only the Google button reads "Opening…". Once
  // `connecting` holds a `url` and no `opening`, both show their own text again, still disabled,
  // and the line with Reopen and Cancel stands below.
  const calendar = (slug: CalendarSlug, service: 'google' | 'outlook', text: string) => (
    <button type="button" className="button" disabled={connecting !== null} onClick={() => connect(slug)}>
      <CalendarIcon service={service} />
      {connecting && 'opening' in connecting && connecting.opening === slug ? t('Opening…') : text}
    </button>
  )
  return (
    <div className="connect-calendar">
      <Calendar aria-hidden />
      <h3>{t('Connect your calendar')}</h3>
      <p>
        {isPhone
          ? t("See what's coming up and which online meetings you want Tandelo to record.")
          : t("See what's coming up and which meetings you want to capture.")}
      </p>
      <div className="calendars">
        {calendar('googlecalendar', 'google', t('Connect Google Calendar'))}
        {calendar('microsoft-outlook-calendar', 'outlook', t('Connect Outlook'))}
      </div>
      {connecting && 'url' in connecting && (
        <p className="waiting" role="status">
          <span>{t('Finish connecting in your browser.')}</span>
          <button type="button" className="button link" onClick={() => openLink(connecting.url)}>
            {t('Reopen')}
          </button>
          <button type="button" className="button link" onClick={endConnecting}>
            {t('Cancel')}
          </button>
        </p>
      )}
      <ConnectorCredit onError={(error) => fail(error)} />
    </div>
  )
}
