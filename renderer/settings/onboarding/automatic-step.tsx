/*
 * Asks whether online meetings are recorded automatically, and adds a note on how recording is
 * controlled. The answer goes only into the onboarding store; nothing is sent to the service from
 * here.
 */
import { Ban, CircleCheck, Info } from 'lucide-react'
import { useStore } from 'zustand'
import { t } from '#renderer/data/texts.ts'
import { automaticRecordingOptions, recordingControlInfo } from '../recording/recording-presets.ts'
import type { Onboarding } from './create-onboarding.ts'
import { Question } from './question.tsx'

/** Whether recording begins by itself. */
export function AutomaticStep({ onboarding: { store, operations } }: { onboarding: Onboarding }) {
  // The options are built from the method in the same store, so they follow if it changes.
  const { method, automatic } = useStore(store)
  // While any onboarding operation runs, the answer can't be changed.
  const { busy } = useStore(operations.store)
  return (
    <>
      <Question
        text={t('Should Tandelo auto-record your online meetings?')}
        options={automaticRecordingOptions(method)}
        chosen={automatic}
        isDisabled={Boolean(busy)}
        onChoose={(automatic) => store.setState({ automatic })}
        iconOf={(value) => (value ? <CircleCheck aria-hidden /> : <Ban aria-hidden />)}
      />
      <p className="note">
        <Info aria-hidden />
        {t(recordingControlInfo)}
      </p>
    </>
  )
}
