import type { Session } from '@supabase/auth-js'
import { createStore, type StoreApi } from 'zustand/vanilla'
import type { RecordingStateSnapshot } from '#bridge/contract.ts'
import type { Attachment } from '#common/records/attachment.ts'
import type { Bot } from '#common/records/bot.ts'
import type { ChatMessage } from '#common/records/chat-message.ts'
import type { Job } from '#common/records/job.ts'
import type { LiveMeetingReference, ReferenceGroup } from '#common/records/references.ts'
import type { Run } from '#common/records/run.ts'

export type Section = 'bots' | 'meetings' | 'action-items' | 'team'
export type Modal = 'search' | 'new' | 'create-teammate' | 'plugins' | 'settings'
export type SettingsTab = 'general' | 'meetings' | 'updates'

/** Which meeting the Meetings screen opens; a new nonce opens the same one again. */
export type MeetingTarget = {
  /** Empty for the list. */
  id: string
  tab: 'notes' | 'transcript'
  /** Text to find in the meeting. */
  query: string
  actionId?: string
  nonce?: number
}

/** The message that a conversation loads around and scrolls into view once. */
export type MessageTarget = { bot: string; id: string }

/** Asks the details pane to connect to a bot's cloud browser. */
export type BrowserRequest = { message: ChatMessage; nonce: number; botId: string }

/** The connected app that the Apps screen opens on. */
export type ReturnedConnector = { slug: string; time: number; accountId?: string; service?: string }

export type ExchangePeer = { id: string; name: string; color: string; session_id?: string }

/** The meeting that the Meetings screen shows. */
export type ActiveMeeting = { kind: 'meeting'; id: string; title: string; source: string }

/** Where the composer opens its search for bots ("@") or meetings and actions ("#"). */
export type ComposerPickerPlace = { kind: '@' | '#'; left: number; top: number; nonce: number }

/** A message on its way that the conversation shows before the service has it. */
export type LocalMessage = ChatMessage & { bot: string }

/** State of the window itself: it outlives every account. */
export type WindowState = {
  ready: boolean
  bootError: unknown
  bootBusy: boolean
  sidebarWidth: number
  detailsWidth: number
}

/** State that belongs to the signed-in account: a change of account returns all of it to its start. */
export type AccountState = {
  session: Session | null
  deletionPending: boolean
  workspaceReady: boolean
  meetingSetup: boolean
  /** The account finished its onboarding elsewhere; this computer still has to set up recording. */
  desktopReplay: boolean
  setupReady: boolean

  section: Section
  modal: Modal | null
  settingsTab: SettingsTab
  appsFromSettings: boolean
  accountMenu: boolean
  pane: boolean
  search: string

  storedBots: Bot[]
  botsLoaded: boolean
  selected: string | null
  runs: Run[]
  jobs: Job[]

  drafts: Record<string, string>
  optimisticMessages: LocalMessage[]
  reply: ChatMessage | null
  sending: boolean
  typingSubmission: { bot: string; message: ChatMessage } | null
  voicePending: { bot: string; id: string } | null
  voiceBusy: boolean
  picker: ComposerPickerPlace | null
  libraryRecipient: string | null

  liveRecording: RecordingStateSnapshot | null
  liveSelection: { bot: string; reference: LiveMeetingReference } | null
  recordingPermissions: 'start' | 'setup' | null

  searchFile: Attachment | null
  activeMeeting: ActiveMeeting | null
  meetingTarget: MeetingTarget | null
  messageTarget: MessageTarget | null
  exchangePeer: ExchangePeer | null
  browserRequest: BrowserRequest | null
  returnedConnector: ReturnedConnector | null

  referenceGroup: ReferenceGroup | null
  groupQuery: string
  groupComposer: HTMLElement | null

  mobileBrowser: boolean
  /** Where a phone chat goes back to: the place shown last. */
  mobileChatReturn: Section
  librarySearchOpen: boolean
  librarySearch: string
  /** Whether the phone composer is open, by composer view. */
  mobileComposers: Record<string, boolean>
  libraryContent: { section: Section; available: boolean } | null
}

export type AppState = WindowState & AccountState

/** What a window shows before anything is known. */
export function initialWindowState(): WindowState {
  return { ready: false, bootError: undefined, bootBusy: false, sidebarWidth: 280, detailsWidth: 320 }
}

/** Where every account starts; the phone layout opens on the meetings. */
export function initialAccountState(phone: boolean): AccountState {
  return {
    session: null,
    deletionPending: false,
    workspaceReady: false,
    meetingSetup: false,
    desktopReplay: false,
    setupReady: false,
    section: phone ? 'meetings' : 'bots',
    modal: null,
    settingsTab: 'general',
    appsFromSettings: false,
    accountMenu: false,
    pane: false,
    search: '',
    storedBots: [],
    botsLoaded: false,
    selected: null,
    runs: [],
    jobs: [],
    drafts: {},
    optimisticMessages: [],
    reply: null,
    sending: false,
    typingSubmission: null,
    voicePending: null,
    voiceBusy: false,
    picker: null,
    libraryRecipient: null,
    liveRecording: null,
    liveSelection: null,
    recordingPermissions: null,
    searchFile: null,
    activeMeeting: null,
    meetingTarget: null,
    messageTarget: null,
    exchangePeer: null,
    browserRequest: null,
    returnedConnector: null,
    referenceGroup: null,
    groupQuery: '',
    groupComposer: null,
    mobileBrowser: false,
    mobileChatReturn: 'meetings',
    librarySearchOpen: false,
    librarySearch: '',
    mobileComposers: {},
    libraryContent: null,
  }
}

export type AppStore = StoreApi<AppState>

export function createAppStore(phone: boolean): AppStore {
  return createStore<AppState>(() => ({ ...initialWindowState(), ...initialAccountState(phone) }))
}
