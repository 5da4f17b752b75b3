export type OnboardingStep = 'capture' | 'automatic' | 'permissions' | 'calendar'

/** How far the account's onboarding has come, as the service keeps it for all devices. */
export type MeetingOnboardingState = {
  /** Missing for accounts that need none. */
  completed?: boolean
  step?: string
  recording_method?: string
  auto_record?: boolean
  calendar_skipped?: boolean
  permissions_skipped?: boolean
}
