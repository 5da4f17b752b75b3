import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import type { Provisioning } from '#common/records/provisioning.ts'
import { type App, app } from '#renderer/app/app.ts'
import { perAccount } from '#renderer/data/account.ts'
import { timeLimits } from '#renderer/data/time-limits.ts'
import { desktopSetupComplete } from '#renderer/settings/onboarding/desktop-setup.ts'
import type { MeetingOnboardingState } from '#renderer/settings/onboarding/onboarding-state.ts'

type Gates = {
  deletionPending: boolean
  meetingSetup: boolean
  /** The account finished its onboarding elsewhere; this computer still has to set up recording. */
  desktopReplay: boolean
  setupReady: boolean
}

const closed: Gates = {
  deletionPending: false,
  meetingSetup: false,
  desktopReplay: false,
  setupReady: false,
}

/** Which gates an account has still to pass. The service is asked before the first bot list. */
export function createFirstRun(
  { account, bots, desktop, isPhone, get, go, set: setPlace, fail }: App,
  /** Whether this computer has finished its recording set-up for the account. */
  desktopSetupComplete: (owner: string) => boolean,
) {
  const { id: owner, api } = account
  const store = createStore<Gates>(() => closed)
  const set = store.setState
  let isChecked = false

  /** Whether the account is being deleted. Then nothing is left of it here but to wait or to leave. */
  async function readDeletion() {
    const { pending } = await api<{ pending: boolean }>('/account/deletion', 'GET', undefined, {
      timeoutMs: timeLimits.setting,
    })
    set({ deletionPending: pending })
    return pending
  }

  /** False when the refresh that asked must go no further: the account is being deleted. */
  async function check({ isFull }: { isFull: boolean }) {
    if ((isFull || !isChecked) && (await readDeletion())) return false
    if (isChecked || !owner) return true

    await api('/account/initialize', 'POST')
    // Together: on a phone's slow network each answer is a wait of its own.
    const [{ completed, step }, { status }] = await Promise.all([
      api<MeetingOnboardingState>('/meeting-onboarding'),
      api<Provisioning>('/account/provisioning'),
    ])
    const desktopReplay = Boolean(desktop && completed && !desktopSetupComplete(owner))
    set({ desktopReplay, meetingSetup: completed === false || desktopReplay })
    // A notice, the tray or the menu may have opened something meanwhile.
    const { modal, meetingTarget, selected } = get()
    if ((completed === false || step === 'complete') && !isPhone() && !selected)
      go({ section: 'meetings', modal, meetingTarget })
    set({ setupReady: status === 'ready' })
    isChecked = true
    return true
  }

  bots.checkFirst(check)

  /** The service has set up the workspace; it may name the bot that it made. */
  function finishSetup(bot?: string) {
    set({ setupReady: true })
    if (bot) setPlace({ selected: bot })
    bots.refresh().catch(fail)
  }

  /** The onboarding is over: the bot that the set-up made is selected, and the meetings open. */
  async function finishOnboarding() {
    const { status, bot_id } = await api<Provisioning>('/account/provisioning')
    go({ section: 'meetings', ...(bot_id && { selected: bot_id }) })
    set({ setupReady: status === 'ready', meetingSetup: false })
    // The list is from before the set-up, which has made a bot.
    bots.refresh().catch(fail)
  }

  return { store, readDeletion, finishSetup, finishOnboarding }
}

/** The gates of whoever is signed in now. Asking for them begins to pass them. */
export const firstRun = perAccount(
  () => createFirstRun(app(), desktopSetupComplete),
  () => {
    const { bots, fail } = app()
    bots.refresh().catch(fail)
  },
)

export function useFirstRun() {
  return useStore(firstRun().store)
}
