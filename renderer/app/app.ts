import { toast } from 'sonner'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import type { DesktopBridge } from '#bridge/contract.ts'
import type { Reference } from '#common/records/references.ts'
import { type Account, perAccount } from '#renderer/data/account.ts'
import { type Bots, bots } from '#renderer/data/bots.ts'
import { desktop } from '#renderer/data/desktop.ts'
import { chatErrorMessage } from '#renderer/data/error-message.ts'
import { isPhoneLayout } from '#renderer/data/platform.ts'
import { t } from '#renderer/data/texts.ts'
import { mobileScreenTransition } from '#renderer/kit/phone/mobile-screen-transition.ts'
import { firstPlace, linkedFrom, meetingTarget, type Place, placeAfter } from './place.ts'

/** What the app needs of the page around it. A test hands in its own. */
export type Surroundings = {
  bots: Bots
  desktop: DesktopBridge | undefined
  /** Whether the phone layout is in force at this moment. */
  isPhone: () => boolean
  /** Changes the phone's screen as going deeper or back; elsewhere the change simply happens. */
  screenTransition: (direction: 'push' | 'pop', update: () => void) => void
  showError: (text: string) => void
  showSuccess: (text: string) => void
}

type OpenHere = Omit<Place, 'section'>

/** What all features share and none owns: who is signed in, where they are, and how they are told of something. */
export function createApp(account: Account, surroundings: Surroundings) {
  const { bots, desktop, isPhone, screenTransition } = surroundings
  const store = createStore<Place>(() => firstPlace(isPhone()))
  const { getState: get } = store

  /**
   * The one way to another place. What is open and isn't part of it closes. With a direction the phone slides there,
   * and has arrived a moment later; whoever wants to focus something there goes without.
   */
  function go(destination: Partial<Place>, direction?: 'push' | 'pop') {
    const arrive = () => store.setState((place) => placeAfter(place, destination, isPhone()))
    if (direction) screenTransition(direction, arrive)
    else arrive()
  }

  /** Changes what is open where the user is; nobody gets to another section by it. */
  const set = (change: Partial<OpenHere>) => store.setState(change)

  /** The same as a level of its own: the phone slides there, and back. */
  const open = (change: Partial<OpenHere>) => screenTransition('push', () => set(change))
  const close = (change: Partial<OpenHere>) => screenTransition('pop', () => set(change))

  /** Leaves a phone chat for the section that was on view last. */
  const back = () => go({ section: get().mobileChatReturn }, 'pop')

  /** Follows a reference of a message to the bot, the meeting or the action that it names. */
  function openReference({ kind, id }: Pick<Reference, 'kind' | 'id'>) {
    const from = { linkedFrom: linkedFrom(get()) }
    switch (kind) {
      case 'bot':
        if (!bots.find(id)) return showError(t('This bot is no longer available.'))
        return go({ section: 'bots', selected: id }, 'push')
      case 'meeting':
        return go({ section: 'meetings', meetingTarget: meetingTarget(id, from) }, 'push')
      default:
        return go(
          { section: 'action-items', meetingTarget: meetingTarget('', { actionId: id, ...from }) },
          'push',
        )
    }
  }

  /** What the browser's Back does after a link of a conversation: it returns there. Otherwise it does `leave`. */
  function leaveByBack(leave: () => void) {
    const conversation = get().meetingTarget?.linkedFrom
    if (conversation) go({ section: 'bots', ...conversation }, 'pop')
    else leave()
  }

  /** What still comes to an end after the account's own concerns nobody on this page. */
  const whileSignedIn = (tell: (text: string) => void) => (text: string) => {
    if (!account.signal.aborted) tell(text)
  }
  const showError = whileSignedIn(surroundings.showError)

  /** The one way by which an operation reports a failure. */
  function fail(error: unknown) {
    if (!account.signal.aborted) console.warn('App operation failed', error)
    showError(t(chatErrorMessage(error)))
  }

  return {
    account,
    bots,
    desktop,
    isPhone,
    store,
    get,
    set,
    go,
    open,
    close,
    back,
    openReference,
    leaveByBack,
    fail,
    showError,
    showSuccess: whileSignedIn(surroundings.showSuccess),
  }
}

export type App = ReturnType<typeof createApp>

/** The app of whoever is signed in now. */
export const app = perAccount((account) =>
  createApp(account, {
    bots: bots(),
    desktop,
    isPhone: isPhoneLayout,
    screenTransition: mobileScreenTransition,
    // Several operations may fail for one reason: it is told once.
    showError: (text) => toast.error(text, { id: text }),
    showSuccess: (text) => toast.success(text, { duration: 4_000 }),
  }),
)

/** Renders again when the selected part of the place changes. */
export function useApp<Part>(select: (place: Place) => Part): Part {
  return useStore(app().store, select)
}
