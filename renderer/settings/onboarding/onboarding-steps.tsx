/*
 * Draws the frame around the current onboarding step and swaps the step's content within it. The
 * onboarding object and its stores give the place, the method and the step; from these follow the
 * content, the label of the submit button and the progress. That button sits in the footer,
 * outside the form, so a step brings only its fields. The header's back button and the browser's
 * both end in goBack. The form is keyed by the step, so React builds a new one for each, while
 * header and footer stay mounted.
 */
import { ChevronLeft } from 'lucide-react'
import { type ReactNode, useEffect, useId, useLayoutEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { t, useLocale } from '#renderer/data/texts.ts'
import { BrandLogo } from '#renderer/kit/brand-logo.tsx'
import { BrowserBack } from '#renderer/kit/browser-back.tsx'
import { ErrorLine } from '#renderer/kit/error-line.tsx'
import { leadFocus } from '#renderer/kit/return-focus.ts'
import { AutomaticStep } from './automatic-step.tsx'
import { CalendarStep, CalendarWaiting } from './calendar-step.tsx'
import { CaptureStep } from './capture-step.tsx'
import type { Onboarding } from './create-onboarding.ts'
import { InstallStep } from './install-step.tsx'
import type { OnboardingStep } from './onboarding-state.ts'
import { PermissionsStep } from './permissions-step.tsx'
import { PlatformLogo } from './platform-logo.tsx'
import { isLater, stepsOf } from './steps.ts'
import './onboarding.css'

/**
 * 'install' is no step of any path; it is shown in place of 'automatic'. The Record type demands
 * an entry here as soon as OnboardingStep gets another member.
 */
const contents: Record<OnboardingStep | 'install', (props: { onboarding: Onboarding }) => ReactNode> = {
  capture: CaptureStep,
  automatic: AutomaticStep,
  permissions: PermissionsStep,
  calendar: CalendarStep,
  install: InstallStep,
}

/** Logo, one question, one button. The logo and the button stay while the step between them changes. */
export function OnboardingSteps({ onboarding }: { onboarding: Onboarding }) {
  useLocale()
  const { where, operations, isWindows } = onboarding
  const { method } = useStore(onboarding.store)
  const { busy, error } = useStore(operations.store)
  // The useStore call above has no selector, so any change in that store renders again and asks
  // for the step anew.
  const step = onboarding.step()
  /** Only the desktop app records by itself: from here on a browser leads there. */
  const leadsToDesktop = where === 'browser' && method === 'desktop'
  // With 'desktop' chosen in a browser, the button of 'capture' downloads the app and 'automatic'
  // shows how to install it. On a phone both stay false, and the same choice goes through the
  // ordinary steps.
  const isDownload = leadsToDesktop && step === 'capture'
  const isInstalling = leadsToDesktop && step === 'automatic'
  // Only the content changes to 'install'; step remains 'automatic', so the form's key, the way
  // back and the direction still go by the path.
  const Content = contents[isInstalling ? 'install' : step]
  // Ties the footer's button to the form through its form attribute. Without it a click there
  // would submit nothing.
  const form = useId()
  const isSaving = useLongWork(busy)
  const content = useStepChange(step, Boolean(busy))
  // The steps of the path before this one, each with its own BrowserBack. In the desktop app with
  // the 'desktop' method, 'permissions' gives two, 'capture' and 'automatic'; on 'capture' there
  // are none.
  const stepsBack = stepsOf(where, method).filter((each) => isLater(step, each))

  return (
    <main className="meeting-onboarding">
      <div className="window-drag-strip" />
      {stepsBack.map((each) => (
        <BrowserBack key={each} leave={() => void onboarding.goBack()} />
      ))}
      <header>
        {step !== 'capture' && (
          <button
            type="button"
            className="button quiet back"
            aria-label={t('Back')}
            disabled={Boolean(busy)}
            onClick={() => void onboarding.goBack()}
          >
            <ChevronLeft aria-hidden />
            <span>{t('Back')}</span>
          </button>
        )}
        <BrandLogo alt="Tandelo" />
      </header>
      <form
        key={step}
        id={form}
        {...content}
        className={isInstalling ? 'step install' : 'step'}
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page again.
          event.preventDefault()
          void (isDownload ? onboarding.download() : onboarding.goOn())
        }}
      >
        <Content onboarding={onboarding} />
      </form>
      <footer>
        {!isInstalling && (
          <button type="submit" form={form} className="button primary large" disabled={Boolean(busy)}>
            {isSaving && (step === 'capture' || step === 'automatic') ? (
              t('Saving…')
            ) : isDownload ? (
              <>
                <PlatformLogo windows={isWindows} />
                {t('Download for')} {isWindows ? t('Windows') : t('macOS')}
              </>
            ) : (
              t('Continue')
            )}
          </button>
        )}
        {step === 'calendar' && <CalendarWaiting onboarding={onboarding} />}
        <ErrorLine>{error}</ErrorLine>
        {!isInstalling && <Progress steps={stepsOf(where, method)} step={step} />}
      </footer>
    </main>
  )
}

function Progress({ steps, step }: { steps: readonly OnboardingStep[]; step: OnboardingStep }) {
  // A step outside the path has index -1, which makes 0 and then falls back to 1. On 'permissions'
  // after the method became 'invite' in the desktop app, this reads step 1 of 3, and no dot is
  // marked as current.
  const position = steps.indexOf(step) + 1 || 1
  return (
    <div
      className="progress"
      role="img"
      aria-label={t('Step {{v0}} of {{v1}}', { v0: position, v1: steps.length })}
    >
      {steps.map((each) => (
        <i key={each} data-current={each === step || undefined} />
      ))}
    </div>
  )
}

/** A save is mostly over before anybody could read of it. */
const noticeable = 280

/**
 * Turns true only once the same work has run for 280 ms, so a save of 100 ms never changes the
 * button's label.
 */
function useLongWork(busy: string) {
  const [isLong, setLong] = useState(false)
  useEffect(() => {
    if (!busy) return setLong(false)
    const timer = setTimeout(() => setLong(true), noticeable)
    // Work that ends earlier changes busy, and this cleanup stops the timer before it can fire.
    return () => clearTimeout(timer)
  }, [busy])
  return isLong
}

/** For the element that a step fills: from where it comes, and the focus on what it asks first. */
function useStepChange(step: OnboardingStep, isBusy: boolean) {
  // The step drawn last and the way it came. The first step has no direction, so the form then
  // gets no data-direction attribute.
  const [shown, setShown] = useState<{ step: OnboardingStep; direction?: 'forward' | 'back' }>({ step })
  // Set while rendering, so React renders again before anything with the old direction reaches the
  // screen. The comparison ends it: on the second pass both steps are equal.
  if (shown.step !== step) setShown({ step, direction: isLater(step, shown.step) ? 'forward' : 'back' })

  const ref = useRef<HTMLFormElement>(null)
  // The step that already got the focus, so that the end of a later operation on the same step
  // doesn't pull the focus away from the user.
  const focused = useRef<OnboardingStep>(undefined)
  // If the step changes while an operation still runs, the first pass gives up here, and the
  // change of isBusy runs the effect again.
  useLayoutEffect(() => {
    // What is disabled can't be focused.
    if (isBusy || focused.current === step) return
    focused.current = step
    // A question's heading has no tabindex, so its checked answer is found; a step without a
    // question offers its heading instead. querySelector goes by the order in the page, not in
    // this list.
    const first = 'input:checked, h1[tabindex]'
    // On a phone it is still sliding in: the page would scroll sideways after it.
    const place = ref.current?.querySelector<HTMLElement>(first)
    if (place) leadFocus(place, { preventScroll: true })
    // The parent is the main element, which stays from step to step and would keep the last one's
    // scroll position.
    ref.current?.parentElement?.scrollTo(0, 0)
  }, [step, isBusy])
  return { ref, 'data-direction': shown.direction }
}
