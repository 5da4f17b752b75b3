import type { OnboardingStep } from './onboarding-state.ts'

type DesktopSetupStep = Exclude<OnboardingStep, 'calendar'> | 'complete'

/** How far this computer is with its own part of the onboarding, which every new one walks once for each user. */
const keyOf = (owner: string) => `tandelo:desktop-recording-setup:${owner}`

export const desktopSetupComplete = (owner: string) => localStorage.getItem(keyOf(owner)) === 'complete'

export function desktopSetupStep(owner: string): OnboardingStep {
  const step = localStorage.getItem(keyOf(owner))
  return step === 'automatic' || step === 'permissions' ? step : 'capture'
}

export function saveDesktopSetupStep(owner: string, step: DesktopSetupStep) {
  try {
    localStorage.setItem(keyOf(owner), step)
  } catch {
    // A full device asks once more the next time. That is no reason to stop anybody now.
  }
}
