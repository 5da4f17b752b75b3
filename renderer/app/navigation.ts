import type { Reference } from '#common/records/references.ts'
import { requestPath } from '#common/request-path.ts'
import { t } from '#renderer/data/texts.ts'
import type { AppContext } from './context.ts'
import { composerView } from './places.ts'
import type { AppState, ExchangePeer, MeetingTarget, MessageTarget, Section } from './state.ts'

/** What every change of what the user looks at puts away. */
const nothingInFront = { modal: null, referenceGroup: null, picker: null } satisfies Partial<AppState>

export function meetingTarget(id: string, target: Partial<MeetingTarget> = {}): MeetingTarget {
  return { id, tab: 'notes', query: '', nonce: Date.now(), ...target }
}

/** How people get from one place of the app to another. */
export function createNavigation({ services, get, set, fail }: AppContext) {
  const { api, closeBrowser, screenTransition, showError } = services

  async function markRead(bot: string) {
    try {
      await api(requestPath('bots', bot, 'read'), 'POST')
    } catch (error) {
      fail(error)
    }
  }

  /** Opens a conversation, at one message if a target is given. */
  function openBot(bot: string, target: MessageTarget | null = null) {
    set({
      ...nothingInFront,
      exchangePeer: null,
      meetingTarget: null,
      messageTarget: target,
      section: 'bots',
      selected: bot,
    })
  }

  /** Opens one of the user's places; the meetings always at their list. */
  function openSection(section: Section) {
    set({ ...nothingInFront, section, meetingTarget: section === 'meetings' ? meetingTarget('') : null })
  }

  function openMeeting(id: string, target?: Partial<MeetingTarget>) {
    set({ ...nothingInFront, section: 'meetings', meetingTarget: meetingTarget(id, target) })
  }

  /** Follows a reference of a message to the bot, the meeting or the action that it names. */
  function openReference(reference: Pick<Reference, 'kind' | 'id'>) {
    const { kind, id } = reference
    set({ referenceGroup: null, picker: null })
    if (kind === 'bot') {
      if (!get().storedBots.some((bot) => bot.id === id))
        return showError(t('This bot is no longer available.'))
      return screenTransition('push', () => openBot(id))
    }
    const isMeeting = kind === 'meeting'
    screenTransition('push', () => {
      set({
        meetingTarget: isMeeting ? meetingTarget(id) : meetingTarget('', { actionId: id }),
        section: isMeeting ? 'meetings' : 'action-items',
        modal: null,
      })
    })
  }

  /** Comes from outside the page: a notice, a notification, the tray. Whatever was in front gives way. */
  function arriveAt(change: Partial<AppState>) {
    closeBrowser().catch(fail)
    set({ ...nothingInFront, exchangePeer: null, searchFile: null, ...change })
  }

  /** Opens a chat from the phone's list of bots. The one that was open already is marked read by hand. */
  function openMobileChat(id: string) {
    const wasOpen = get().selected === id
    screenTransition('push', () => {
      set({ selected: id, section: 'bots', modal: null, exchangePeer: null, messageTarget: null })
    })
    if (!wasOpen) return
    const readBots = () =>
      set(({ storedBots }) => ({
        storedBots: storedBots.map((bot) => (bot.id === id ? { ...bot, unread: 0 } : bot)),
      }))
    api(requestPath('bots', id, 'read'), 'POST')
      .then(readBots)
      .catch(fail)
  }

  /** Leaves a phone chat for the place that was on view last. */
  function leaveMobileChat() {
    screenTransition('pop', () => {
      set(({ mobileChatReturn }) => ({
        section: mobileChatReturn,
        modal: null,
        pane: false,
        exchangePeer: null,
      }))
    })
  }

  function openExchange(peer: ExchangePeer) {
    screenTransition('push', () => set({ exchangePeer: peer }))
  }

  /** Back to the bot's own conversation, at its newest message. */
  function closeExchange() {
    set({ messageTarget: null })
    services.pinTranscript()
    screenTransition('pop', () => set({ exchangePeer: null }))
  }

  function openMobileDetails() {
    screenTransition('push', () => set({ pane: true }))
  }

  function closeMobileDetails() {
    screenTransition('pop', () => set({ pane: false }))
  }

  /** In the phone layout a sent library message leads to its conversation. */
  function openMobileSentChat(bot: string) {
    if (!services.isPhone()) return
    services.blur()
    setMobileComposerOpen(false)
    screenTransition('push', () => set({ selected: bot, section: 'bots', modal: null, exchangePeer: null }))
  }

  function setMobileComposerOpen(change: boolean | ((isOpen: boolean) => boolean)) {
    set((state) => {
      const view = composerView(state)
      const isOpen = typeof change === 'function' ? change(state.mobileComposers[view] ?? false) : change
      return { mobileComposers: { ...state.mobileComposers, [view]: isOpen } }
    })
  }

  /** The Meetings screen tells whether there is anything to ask about. */
  function setLibraryHasContent(available: boolean) {
    set(({ section }) => ({ libraryContent: { section, available } }))
  }

  function closeLibrarySearch() {
    set({ librarySearchOpen: false, librarySearch: '' })
  }

  return {
    arriveAt,
    closeExchange,
    closeLibrarySearch,
    closeMobileDetails,
    leaveMobileChat,
    markRead,
    openBot,
    openExchange,
    openMeeting,
    openMobileChat,
    openMobileDetails,
    openMobileSentChat,
    openReference,
    openSection,
    setLibraryHasContent,
    setMobileComposerOpen,
  }
}
