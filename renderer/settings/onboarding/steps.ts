import type { RecordingMethod } from '../recording/recording-presets.ts'
import type { OnboardingStep } from './onboarding-state.ts'

/** "replay": in the desktop app, for an account that has finished its onboarding elsewhere. */
export type Where = 'desktop' | 'replay' | 'browser' | 'phone'

const inBrowsers: readonly OnboardingStep[] = ['capture', 'automatic', 'calendar']

const paths: Record<Where, Record<RecordingMethod, readonly OnboardingStep[]>> = {
  desktop: { desktop: ['capture', 'automatic', 'permissions', 'calendar'], invite: inBrowsers },
  replay: { desktop: ['capture', 'automatic', 'permissions'], invite: ['capture', 'automatic'] },
  browser: { desktop: inBrowsers, invite: inBrowsers },
  phone: { desktop: inBrowsers, invite: inBrowsers },
}

/** The steps from the first to the last one, which follow the chosen method at once. */
export const stepsOf = (where: Where, method: RecordingMethod) => paths[where][method]

const order: readonly OnboardingStep[] = ['capture', 'automatic', 'permissions', 'calendar']

/** A step that has fallen out of the path, because the method was changed elsewhere, still leads on and back. */
export function stepAfter(step: OnboardingStep, where: Where, method: RecordingMethod) {
  return stepsOf(where, method).find((other) => isLater(other, step)) ?? 'complete'
}

export function stepBefore(step: OnboardingStep, where: Where, method: RecordingMethod) {
  return stepsOf(where, method).findLast((other) => isLater(step, other)) ?? 'capture'
}

export const isLater = (step: OnboardingStep, than: OnboardingStep) =>
  order.indexOf(step) > order.indexOf(than)

/** Only the desktop app can ask for permissions; elsewhere another step stands for that one. */
const withoutPermissions = { browser: 'automatic', phone: 'capture' } as const

/** What is shown of the step that the account has come to, perhaps on another device. */
export function shownStep(step: string | undefined, where: Where): OnboardingStep {
  switch (step) {
    case 'automatic':
    case 'calendar':
      return step
    case 'permissions':
      return where === 'browser' || where === 'phone' ? withoutPermissions[where] : step
    default:
      return 'capture'
  }
}
