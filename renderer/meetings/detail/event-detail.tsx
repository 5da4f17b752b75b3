/*
 * Shows a calendar event that has no recording: its title, the day it starts and its times, with a
 * note on when notes will appear. It keeps no state and draws whatever event it is handed.
 */
import { Calendar, Clock } from 'lucide-react'
import type { CalendarEvent } from '#common/records/calendar.ts'
import { t } from '#renderer/data/texts.ts'
import { inLocale, timesText } from '#renderer/kit/dates.ts'
import { takeLostFocus } from '#renderer/kit/return-focus.ts'
import './meeting-detail.css'

/**
 * Shared with the heading of recorded meetings, so both write days alike. In an English locale
 * 2026-03-02T09:00 reads Mon, Mar 2, 2026.
 */
export const fullDate = (value: string) =>
  inLocale(value, { weekday: 'short', month: 'short', day: 'numeric', year: 'numeric' })

/** An event of the calendar that hasn't been recorded. */
export function EventDetail({ event: { title, start, end } }: { event: CalendarEvent }) {
  return (
    <article className="meeting-detail">
      <header className="meeting-heading">
        <h1 className="meeting-title" tabIndex={-1} ref={takeLostFocus}>
          {title}
        </h1>
        <p className="meeting-meta">
          <span>
            <Calendar aria-hidden />
            {fullDate(start)}
          </span>
          <span>
            <Clock aria-hidden />
            {timesText(start, end)}
          </span>
        </p>
        <p className="meeting-note">{t('Notes and transcript will appear after the meeting is recorded.')}</p>
      </header>
    </article>
  )
}
