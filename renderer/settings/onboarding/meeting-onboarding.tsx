import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { useApi } from '#renderer/data/account.ts'
import { connectMeetingCalendar } from '#renderer/data/connections.ts'
import { desktop } from '#renderer/data/desktop.ts'
import { openExternal } from '#renderer/data/external-links.ts'
import { isMobileBrowser, isWindows } from '#renderer/data/platform.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { createOnboarding, type OnboardingOptions } from './create-onboarding.ts'
import { OnboardingSteps } from './onboarding-steps.tsx'
import { SetupWait } from './setup-wait.tsx'

type MeetingOnboardingProps = {
  owner: string
  /** Takes over once the onboarding is complete. A failure is shown here, and can be tried again. */
  onDone: () => Promise<void>
  /** The account has finished it elsewhere; this computer still has to be set up. */
  desktopReplay?: boolean
  /** Stands in for what the page runs on. */
  surroundings?: Partial<OnboardingOptions>
}

/** A new user's first steps: how their meetings are recorded, and what that needs. */
export function MeetingOnboarding({ owner, onDone, desktopReplay, surroundings }: MeetingOnboardingProps) {
  useLocale()
  const api = useApi()
  const [onboarding] = useState(() => {
    const where = desktop ? (desktopReplay ? 'replay' : 'desktop') : isMobileBrowser ? 'phone' : 'browser'
    return createOnboarding({
      owner,
      where,
      isWindows,
      api,
      bridge: desktop,
      connectMeetingCalendar,
      openExternal,
      onDone,
      ...surroundings,
    })
  })
  const { record, isComplete } = useStore(onboarding.store)
  const { error } = useStore(onboarding.operations.store)
  useEffect(() => {
    void onboarding.load()
    return onboarding.followOtherDevices()
  }, [onboarding])

  if (record && !isComplete) return <OnboardingSteps onboarding={onboarding} />
  return (
    <SetupWait waitingFor={t('Loading setup')} spinner={22} error={error}>
      <button
        type="button"
        className="button primary large"
        onClick={() => void (isComplete ? onboarding.handOver() : onboarding.load())}
      >
        {t('Try again')}
      </button>
    </SetupWait>
  )
}
