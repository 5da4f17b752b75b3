/*
 * Asks how meetings are to be recorded and puts the answer straight into the onboarding store.
 * Choosing sends nothing: `save` reads `method` from the store when the user leaves the step.
 * Where the page runs decides on the options, the badge and the note about the desktop app.
 */
import { Info, Mic } from 'lucide-react'
import type { ReactNode } from 'react'
import { useStore } from 'zustand'
import { buildSettings } from '#common/build-settings.ts'
import { t } from '#renderer/data/texts.ts'
import { Translated } from '#renderer/data/translated.tsx'
import { MeetingBotGlyph } from '#renderer/kit/meeting-bot-icon.tsx'
import { desktopRecordingOptions, mobileRecordingOptions } from '../recording/recording-presets.ts'
import type { Onboarding } from './create-onboarding.ts'
import { Question } from './question.tsx'

/** Whether Tandelo joins the meetings, or the user's computer records them. */
export function CaptureStep({ onboarding }: { onboarding: Onboarding }) {
  const { where, store, operations } = onboarding
  const { method } = useStore(store)
  const { busy } = useStore(operations.store)
  const isOnPhone = where === 'phone'
  // A replay counts as being in the app, so there “desktop” bears no badge, while in a browser it
  // does.
  const isInApp = where === 'desktop' || where === 'replay'
  // `setState` merges, so a new `method` leaves `record` and `automatic` as they were. The choice
  // is locked while an operation runs, since a save under way has already read the old one.
  return (
    <>
      <Question
        text={t('How should Tandelo record your online meetings?')}
        options={isOnPhone ? mobileRecordingOptions : desktopRecordingOptions}
        chosen={method}
        isDisabled={Boolean(busy)}
        onChoose={(method) => store.setState({ method })}
        iconOf={(value) => (value === 'desktop' ? <Mic aria-hidden /> : <MeetingBotGlyph aria-hidden />)}
        badgeOf={(value) => (value === 'desktop' && !isInApp ? t('Desktop app required') : undefined)}
      />
      {isOnPhone && method === 'desktop' && (
        <p className="note">
          <Info aria-hidden />
          <Translated
            text="Bot-free recording requires using the Tandelo <desktop>desktop app</desktop>."
            tags={{ desktop: <DownloadsLink /> }}
          />
        </p>
      )}
    </>
  )
}

/** The translated text brings the words. */
function DownloadsLink({ children }: { children?: ReactNode }) {
  const { siteUrl } = buildSettings
  // Without a site address the words stay in the sentence as plain text.
  if (!siteUrl) return children
  return (
    <a href={`${siteUrl}/?downloads=all#download`} target="_blank" rel="noopener noreferrer">
      {children}
    </a>
  )
}
