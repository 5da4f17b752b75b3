/*
 * Provides the screens for starting a recording, inviting the assistant and following a
 * recording's progress, as elements keyed by screen name. The real components are drawn, with
 * their data supplied in two ways: With writes into the shared new-meeting store before its
 * children draw, and `pretend` registers answers for recording paths when the module loads.
 * Callbacks lead to an empty function, so closing a dialog changes nothing.
 */
import { type ReactElement, type ReactNode, useState } from 'react'
import { t } from '#renderer/data/texts.ts'
import { RecordingAtService, RecordingHere } from '#renderer/meetings/detail/recording-panel.tsx'
import { InviteDialog } from '#renderer/meetings/new-meeting/invite-dialog.tsx'
import { type NewMeetingState, newMeeting } from '#renderer/meetings/new-meeting/new-meeting.ts'
import { NewMeetingControl } from '#renderer/meetings/new-meeting/new-meeting-control.tsx'
import { PhoneAppDialog, PhoneCallGuide } from '#renderer/meetings/new-meeting/phone-dialogs.tsx'
import { pretend } from './pretended-service.ts'
import '#renderer/shell/sidebar/sidebar.css'

const nothing = () => {}
/**
 * `as const` keeps each entry a literal type instead of widening it to string. The first screen
 * draws one control for every entry, in this order.
 */
const phases = ['idle', 'starting', 'recording', 'paused', 'stopping', 'uploading'] as const

/** What the account knows of a new meeting, for as long as the screen is looked at. */
function With({ state, children }: { state: () => Partial<NewMeetingState>; children: ReactNode }) {
  // The useState initialiser is used for its timing: it runs once, during the first render and
  // before the children render, so a dialog finds the store filled at once. An effect would come
  // after the children's first render. The caller's values are spread last and win over the blank
  // ones. `state` is a function so that its `t()` calls run at render, when main.tsx has already
  // set the language.
  useState(() => newMeeting().store.setState({ link: '', isInviting: false, error: '', ...state() }))
  return children
}

/**
 * The panel receives only the id. Status and error have to reach it through the answer registered
 * for that id.
 */
const recordings = [
  { id: 'queued', status: 'queued' },
  { id: 'transcribing', status: 'transcribing' },
  { id: 'failed', status: 'failed', error: 'The recording has no sound.' },
  { id: 'uncertain', status: 'uncertain', error: 'The meeting ended before everybody was heard.' },
]
// Runs on import, before anything renders. The id 'failed' becomes the path `/recordings/failed`.
for (const recording of recordings) pretend(`/recordings/${recording.id}`, recording)

/**
 * Shown twice: once with a `retryingId` equal to this id, once with null, so the two must be
 * changed together.
 */
const waiting = { id: 'waiting', title: 'Launch plan', started_at: '2026-05-04T09:00:00Z' }

/** Starting a recording, inviting the assistant, and how a recording gets on */
export const inviteScreens: Record<string, ReactElement> = {
  'invite-new-meeting': (
    <div className="shell">
      <main className="sidebar" style={{ '--width': '280px' }}>
        <div className="sidebar-heading" />
        <div className="places navigation-list">
          {phases.map((phase) => (
            <NewMeetingControl key={phase} phase={phase} />
          ))}
        </div>
      </main>
    </div>
  ),
  'invite-dialog': (
    <With state={() => ({})}>
      <InviteDialog onClose={nothing} />
    </With>
  ),
  'invite-refused': (
    <With
      state={() => ({
        link: 'marlowe.example/room',
        error: t('Enter a Google Meet, Microsoft Teams, or Zoom meeting link.'),
      })}
    >
      <InviteDialog onClose={nothing} />
    </With>
  ),
  'invite-under-way': (
    <With state={() => ({ link: 'https://meet.google.com/abc-defg-hij', isInviting: true })}>
      <InviteDialog onClose={nothing} />
    </With>
  ),
  'invite-phone-calls': <PhoneCallGuide onClose={nothing} />,
  'invite-phone-app': (
    <With state={() => ({ phoneApp: { address: 'https://apps.apple.com/' } })}>
      <PhoneAppDialog onClose={nothing} />
    </With>
  ),
  'invite-recordings': (
    <main className="column-page">
      <div className="recording-panel">
        <RecordingHere
          recording={waiting}
          computer={{ phase: 'uploading', retryingId: 'waiting' }}
          onChange={nothing}
        />
        <RecordingHere
          recording={waiting}
          computer={{ phase: 'idle', retryingId: null }}
          onChange={nothing}
        />
        {recordings.map(({ id }) => (
          <RecordingAtService key={id} id={id} hidesStatus={false} onChange={nothing} />
        ))}
      </div>
    </main>
  ),
}
