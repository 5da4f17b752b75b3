import type { CalendarEvent } from '#common/records/calendar.ts'
import type { Meeting } from '#common/records/meeting.ts'
import { t, useLocale } from '#renderer/data/texts.ts'

export type ComingUpProps = {
  /** What the user searches the meetings for; the agenda then shows only what matches. */
  searchQuery?: string
  /** The meetings of the list below. Those that are still to come stand here too. */
  meetings: readonly Meeting[]
  /** Opens one of them. */
  open: (id: string) => void
  /** Shows a calendar event that has no link to follow. */
  openEvent: (event: CalendarEvent) => void
}

/** What the calendar holds next, above the meetings that were. */
export function ComingUp(_: ComingUpProps) {
  useLocale()
  return (
    <section className="coming-up" aria-label={t('Coming up')}>
      <h2>{t('Coming up')}</h2>
    </section>
  )
}
