/*
 * Names the open meeting or calendar event and leads back to the list it was opened from. The
 * title is taken from the calendar event, else from a recording pending on this computer, else
 * from the meeting as read from the library. A wide layout gets a trail of text with the meeting's
 * options beside it, a phone a single button drawn into the mobile bar through a portal. The
 * buttons and the browser's own back share closeMeeting.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { useLayoutEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { app, useApp } from '#renderer/app/app.ts'
import { library } from '#renderer/data/library.ts'
import { useLibraryResource } from '#renderer/data/library-cache.ts'
import { useLiveRecording } from '#renderer/data/live-recording.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t } from '#renderer/data/texts.ts'
import { BrowserBack } from '#renderer/kit/browser-back.tsx'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { MeetingOptions } from '../detail/meeting-options.tsx'
import { closeMeeting } from '../navigation.ts'
import './breadcrumb.css'

/** Where one is, and the way back. */
export function Breadcrumb() {
  const { section, meetingTarget, calendarEvent } = useApp((place) => place)
  // The service doesn't know it before it has left this computer, and would be taken at its word afterwards.
  const local = useLiveRecording()?.pending.find(({ id }) => id === meetingTarget?.id)
  // Once the recording leaves the pending list, local is undefined and the next render names the
  // meeting here.
  const { data: meeting } = useLibraryResource(
    meetingTarget?.id && !calendarEvent && !local ? library.meeting(meetingTarget.id) : null,
  )
  const isPhone = usePhoneLayout()
  const isFromAction = section === 'action-items'
  const back = isFromAction ? t('Back to actions') : t('Back to meetings')
  // The options wait for a meeting that has been read and isn't marked local, so they are missing
  // beside a calendar event or a pending recording.
  return (
    <>
      <BrowserBack leave={() => app().leaveByBack(closeMeeting)} />
      {isPhone ? (
        <BackToList title={back} />
      ) : (
        <nav className="library-breadcrumb" aria-label={t('Breadcrumb')}>
          <button type="button" aria-label={back} onClick={closeMeeting}>
            {isFromAction ? t('Actions') : t('Meetings')}
          </button>
          <ChevronRight aria-hidden />
          <span aria-current="page">
            {calendarEvent?.title ?? local?.title ?? meeting?.title ?? t('Meeting')}
          </span>
        </nav>
      )}
      {!isPhone && meeting && !meeting.local && <MeetingOptions meeting={meeting} />}
    </>
  )
}

/** On a phone it stands first in the bar above. */
function BackToList({ title }: { title: string }) {
  const [bar, setBar] = useState<Element | null>(null)
  // The bar is drawn by another component, so it can only be looked up once the page's elements
  // stand. A layout effect does so before the browser paints, which spares the button a late
  // appearance. It runs once per mount; without a bar nothing is drawn.
  useLayoutEffect(() => setBar(document.querySelector('.mobile-bar .controls')), [])
  return (
    bar &&
    createPortal(
      <IconButton className="back-to-list" title={title} onClick={closeMeeting}>
        <ChevronLeft aria-hidden />
      </IconButton>,
      bar,
    )
  )
}
