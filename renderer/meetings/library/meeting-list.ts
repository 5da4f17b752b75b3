import type { PendingRecording } from '#bridge/contract.ts'
import type { Meeting } from '#common/records/meeting.ts'
import { t } from '#renderer/data/texts.ts'
import { inLocale } from '#renderer/kit/dates.ts'
import { daysBetween } from '../agenda/calendar-time.ts'
import { isMeetingHistoryAvailable, processingMessage } from '../rules/meeting-state.ts'

export const localMeeting = ({ id, title, started_at }: PendingRecording): Meeting => ({
  id,
  title,
  started_at: started_at || '',
  source: 'desktop',
  status: 'failed',
  local: true,
})

const startOf = ({ started_at }: Meeting) => Date.parse(started_at ?? '')
/** Rows without a start that can be read come last. */
const newestFirst = (one: Meeting, other: Meeting) => (startOf(other) || 0) - (startOf(one) || 0)

type Sources = {
  /** What the service has finished. */
  meetings: readonly Meeting[]
  /** What it is working on, or has failed with. */
  recordings: readonly Meeting[]
  /** What still waits on this computer. */
  pending: readonly PendingRecording[]
  /** What this computer is sending. */
  sending: readonly string[]
  /** Is being recorded here. The service takes it for one that is being uploaded. */
  running?: string
}

/** Every meeting once, newest first, wherever it is on its way into the library. */
export function listMeetings({ meetings, recordings, pending, sending, running }: Sources) {
  const waiting = new Set(pending.map(({ id }) => id).filter((id) => !sending.includes(id)))
  // The service also says of what only waits here that it is being uploaded.
  const isThere = ({ id, status }: Meeting) => status !== 'uploading' || !waiting.has(id)
  const saved = meetings.filter((row) => isMeetingHistoryAvailable(row) && isThere(row))
  const atService = recordings.filter(isThere)
  const known = new Set(saved.map(({ id }) => id))
  const there = new Set([...known, ...atService.map(({ id }) => id)])
  const local = pending.filter(({ id }) => !there.has(id)).map(localMeeting)
  const unfinished = atService.filter(
    (row) =>
      !known.has(row.id) &&
      isMeetingHistoryAvailable(row) &&
      (processingMessage(row) || row.status === 'failed' || row.status === 'uncertain'),
  )
  return [...local, ...saved, ...unfinished].filter(({ id }) => id !== running).toSorted(newestFirst)
}

/** The heading under which a meeting stands, by the days of the calendar. */
export function dateGroup(value: string | undefined, now = new Date()) {
  const time = new Date(value ?? '')
  const days = daysBetween(time, now)
  if (Number.isNaN(days)) return t('Undated')
  if (days < 0) return t('Upcoming')
  if (days === 0) return t('Today')
  if (days === 1) return t('Yesterday')
  return days < 7 ? t('Last 7 days') : inLocale(time, { month: 'long', year: 'numeric' })
}
