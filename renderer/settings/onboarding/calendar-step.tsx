/*
 * Shows one entry per known calendar and, apart from them, a line for a connection that still has
 * to be finished in the browser. Both parts read `onboarding.calendars.store`, so they agree on
 * what is connected without passing props to each other. Their buttons also go by `busy` from the
 * shared `operations` store and are disabled together while it is set.
 */
import { useEffect } from 'react'
import { useStore } from 'zustand'
import { t } from '#renderer/data/texts.ts'
import { CalendarIcon } from '#renderer/kit/calendar-icon.tsx'
import { ConnectorCredit } from '#renderer/kit/connector-credit.tsx'
import { Settled } from '#renderer/kit/settled.tsx'
import { calendarConnectionDescription } from '../recording/recording-presets.ts'
import { type Calendar, calendars } from './calendar-connection.ts'
import type { Onboarding } from './create-onboarding.ts'

/** Which calendar tells of the meetings. */
export function CalendarStep({ onboarding }: { onboarding: Onboarding }) {
  const { automatic } = useStore(onboarding.store)
  // Nothing on the page uses `waiting`. It is read so that a change of it ends the running
  // `follow` through its cleanup and starts a new one.
  const { waiting } = useStore(onboarding.calendars.store)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new connection is looked for at once.
  useEffect(() => onboarding.calendars.follow(), [onboarding, waiting])
  return (
    <>
      <h1 tabIndex={-1}>{t('Connect your calendar')}</h1>
      <p className="lead">{t(calendarConnectionDescription(automatic))}</p>
      <div className="calendars">
        {calendars.map((calendar) => (
          <CalendarEntry key={calendar.slug} calendar={calendar} onboarding={onboarding} />
        ))}
      </div>
      <ConnectorCredit onError={onboarding.operations.tell} />
    </>
  )
}

function CalendarEntry({ calendar, onboarding }: { calendar: Calendar; onboarding: Onboarding }) {
  const { label, icon, listedAs } = calendar
  const { connected } = useStore(onboarding.calendars.store)
  const { busy } = useStore(onboarding.operations.store)
  // One entry can answer to several slugs: it counts as connected as soon as one of them is in
  // `listedAs`. With an empty `listedAs` it would keep its button.
  if (connected.some((slug) => listedAs.includes(slug)))
    return (
      // biome-ignore lint/a11y/useSemanticElements: nothing is filled in here.
      <div className="calendar" role="group" aria-label={t('{{v0}} connected', { v0: label })}>
        <CalendarIcon service={icon} size={20} />
        {label}
        <Settled>{t('Connected')}</Settled>
      </div>
    )
  // While `busy` is set no entry can be pressed, but only the one whose label equals it says
  // “Opening…”.
  return (
    <button
      type="button"
      className="button calendar"
      disabled={Boolean(busy)}
      onClick={() => void onboarding.calendars.connect(calendar)}
    >
      <CalendarIcon service={icon} size={20} />
      {busy === label ? t('Opening…') : t('Connect {{v0}}', { v0: label })}
    </button>
  )
}

/** Stands below the button, where nothing has to make room for it. */
export function CalendarWaiting({ onboarding: { calendars, operations } }: { onboarding: Onboarding }) {
  const { waiting, connected } = useStore(calendars.store)
  const { busy } = useStore(operations.store)
  // One connected calendar, whichever it is, hides the line even while `waiting` is still set. The
  // return stands below both `useStore` calls because hooks must run in the same order on every
  // render.
  if (!waiting || connected.length > 0) return null
  return (
    <p className="waiting" role="status">
      {t('Finish connecting in your browser.')}{' '}
      <button
        type="button"
        className="button link"
        disabled={Boolean(busy)}
        onClick={() => void calendars.reopen()}
      >
        {t('Reopen')}
      </button>
    </p>
  )
}
