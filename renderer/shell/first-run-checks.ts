import type { AppContext } from '#renderer/app/context.ts'

type Onboarding = { completed?: boolean; step?: string }
type Provisioning = { status: string; bot_id?: string | null }

/** Asks the service, before the first bot list of an account, which gates the account has still to pass. */
export function createFirstRunChecks({ services, get, set, owner }: AppContext) {
  const { api, desktop, isPhone, desktopSetupComplete } = services
  /** The account whose checks have completed. */
  let initializedOwner: string | null = null

  /** False when the refresh that asked must go no further: the account changed, or is being deleted. */
  async function run({ isFull, isDeleting }: { isFull: boolean; isDeleting: () => boolean }) {
    const account = owner()
    if (!account) return false
    const moved = () => owner() !== account
    if (isFull || initializedOwner !== account) {
      const { pending } = await api<{ pending: boolean }>('/account/deletion')
      if (moved() || isDeleting()) return false
      if (pending) {
        set({ deletionPending: true })
        return false
      }
    }
    if (initializedOwner === account) return true

    await api('/account/initialize', 'POST')
    if (moved()) return false
    const { completed, step } = await api<Onboarding>('/meeting-onboarding')
    if (moved()) return false
    const desktopReplay = Boolean(desktop && completed && !desktopSetupComplete(account))
    set({ desktopReplay, meetingSetup: completed === false || desktopReplay })
    if ((completed === false || step === 'complete') && !isPhone()) set({ section: 'meetings' })
    const { status } = await api<Provisioning>('/account/provisioning')
    if (moved()) return false
    set({ setupReady: status === 'ready' })
    initializedOwner = account
    return true
  }

  /** The onboarding is over: the bot that the set-up made is selected, and the meetings open. */
  async function finishOnboarding() {
    const account = owner()
    const { status, bot_id } = await api<Provisioning>('/account/provisioning')
    if (owner() !== account) return
    set({
      setupReady: status === 'ready',
      selected: bot_id || get().selected,
      section: 'meetings',
      meetingSetup: false,
    })
  }

  function reset() {
    initializedOwner = null
  }

  return { run, finishOnboarding, reset }
}
