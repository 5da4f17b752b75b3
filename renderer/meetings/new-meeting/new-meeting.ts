import { toast } from 'sonner'
import { createStore } from 'zustand/vanilla'
import { statusOf } from '#common/answer-error.ts'
import { requestPath } from '#common/request-path.ts'
import { type App, app } from '#renderer/app/app.ts'
import { perAccount } from '#renderer/data/account.ts'
import { chatErrorMessage } from '#renderer/data/error-message.ts'
import { isMobileBrowser } from '#renderer/data/platform.ts'
import { createRequestIds } from '#renderer/data/request-ids.ts'
import { t } from '#renderer/data/texts.ts'
import { timeLimits } from '#renderer/data/time-limits.ts'
import { type DesktopHandoff, handoffDesktopRecording } from './desktop-handoff.ts'
import { type MeetingLink, meetingInviteInput, meetingInviteLink, meetingNames } from './meeting-link.ts'
import { phone } from './phone-platform.ts'

export type NewMeetingState = {
  /** What stands in the field for the meeting's link. It stays until the assistant is invited. */
  link: string
  isInviting: boolean
  error: string
  /** Where the phone's app is to be had; no address as long as it isn't. */
  phoneApp: { isLooking?: boolean; address?: string; error?: string }
}

const firstState: NewMeetingState = { link: '', isInviting: false, error: '', phoneApp: {} }

const ownSurroundings = {
  isMobileBrowser,
  phone,
  handoffDesktopRecording,
  open: (address: string) => window.location.assign(address),
  /** Its dialog has gone, and the link still stands there. */
  tellFailure(text: string, openInvitation: () => void) {
    toast.error(text, { action: { label: t('Invite Tandelo'), onClick: openInvitation } })
  },
}

const inTime = { timeoutMs: timeLimits.setting }

/** The ways to a new meeting: recorded by this device, or by an assistant that joins it. */
export function createNewMeeting(app: App, surroundings: Partial<typeof ownSurroundings> = {}) {
  const { isMobileBrowser, phone, handoffDesktopRecording, open, tellFailure } = {
    ...ownSurroundings,
    ...surroundings,
  }
  const { account, desktop } = app
  const store = createStore<NewMeetingState>(() => firstState)
  const { getState: get, setState: set } = store
  const requestIds = createRequestIds()
  let handoff: DesktopHandoff | undefined

  const isOnView = (modal: 'invite-assistant' | 'phone-app') => app.get().modal === modal

  /** In the desktop app: starts a recording, or shows the one that runs. */
  function record(isRunning: boolean) {
    desktop?.recordingCommand?.(isRunning ? 'show' : 'start', false).catch(app.fail)
  }

  /** Records what this device hears: here, in the desktop app beside this browser, or in the phone's app. */
  function recordHere(isRunning: boolean) {
    if (desktop) return record(isRunning)
    if (isMobileBrowser) return void findPhoneApp()
    handoff?.cancel()
    handoff = handoffDesktopRecording()
    void handoff.confirm()
  }

  /** Goes to the phone's store, if the app is there. */
  async function findPhoneApp() {
    app.set({ modal: 'phone-app' })
    if (get().phoneApp.isLooking) return
    set({ phoneApp: { isLooking: true } })
    try {
      const config = await account.api<{ downloads?: Record<string, unknown> } | null>(
        '/config',
        'GET',
        undefined,
        inTime,
      )
      const address = phone.storeAddress(config?.downloads?.[phone.platform])
      set({ phoneApp: { address } })
      if (address && isOnView('phone-app')) open(address)
    } catch (error) {
      set({ phoneApp: { error: t(chatErrorMessage(error)) } })
    }
  }

  const forgetError = () => set({ error: '' })

  /** Takes what was typed or pasted for the meeting's link. */
  function setLink(text: string) {
    set({ link: meetingInviteInput(text), error: '' })
  }

  async function send({ source, url }: MeetingLink) {
    // The same meeting gets one assistant, however often it is asked for and whatever was typed around the link.
    const id = requestIds.idFor('invitation', url)
    const body = { id, title: meetingNames[source], source, meet_url: url }
    try {
      await account.api('/recordings', 'POST', body, inTime)
    } catch (error) {
      if ((statusOf(error) ?? 500) < 500) throw error
      // What got no answer may have arrived.
      await account.api(requestPath('recordings', id), 'GET', undefined, inTime).catch(() => {
        throw error
      })
    }
    requestIds.settle('invitation')
  }

  async function invite() {
    if (get().isInviting) return
    const link = meetingInviteLink(get().link)
    if (!link) return set({ error: t('Enter a Google Meet, Microsoft Teams, or Zoom meeting link.') })
    set({ isInviting: true, error: '' })
    try {
      await send(link)
      set({ link: '' })
      if (isOnView('invite-assistant')) app.set({ modal: null })
      app.showSuccess(t('Tandelo invited. It will request to join shortly.'))
    } catch (failure) {
      if (account.signal.aborted) return
      const error = t(chatErrorMessage(failure))
      if (isOnView('invite-assistant')) set({ error })
      else tellFailure(error, () => app.set({ modal: 'invite-assistant' }))
    }
    set({ isInviting: false })
  }

  return { store, get, record, recordHere, setLink, forgetError, invite }
}

/** Made with the workspace: whoever has yet to sign in doesn't wait for it. */
export const newMeeting = perAccount(() => createNewMeeting(app()))
