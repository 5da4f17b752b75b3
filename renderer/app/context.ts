import type { AppNotice, ServedDesktopBridge } from '#bridge/contract.ts'
import type { Bot } from '#common/records/bot.ts'
import type { createAttachmentDrafts } from '#renderer/conversations/attachments/attachment-drafts.ts'
import type { RequestOptions } from '#renderer/data/api.ts'
import type { Backend } from '#renderer/data/client/create-backend.ts'
import type { Session } from '#renderer/data/client.ts'
import type { enqueueMessage, OutboxEntry } from '#renderer/data/outbox.ts'
import type { uploadChatAttachment } from '#renderer/data/uploads.ts'
import type { AppState, AppStore } from './state.ts'

/** What the shell's operations need of the world. A test hands in its own. */
export type AppServices = {
  api: <Answer = unknown>(
    path: string,
    method?: string,
    body?: unknown,
    options?: RequestOptions,
  ) => Promise<Answer>
  apiBase: () => string
  /** The hosted backend's client, once the start has succeeded. */
  backend: () => Backend
  /** Starts the client and gives the session that it restored. */
  initialize: () => Promise<Session | null>
  /** Tells the session once it is known, and every later one, signed-out included. */
  onSessionChange: (listener: (session: Session | null) => void) => () => void
  /** Signs out on this device; rejects when the session stands. */
  endSession: () => Promise<void>
  /** Resolves once the message is safe on the device. */
  enqueueMessage: typeof enqueueMessage
  uploadChatAttachment: typeof uploadChatAttachment
  onMessageAccepted: (listener: (entry: OutboxEntry) => void) => () => void
  closeBrowser: () => Promise<unknown>
  /** The account's last full list of bots, as this device remembers it. */
  readBotList: (owner: string) => Promise<Bot[] | undefined>
  /** Has the conversation at hand, as this device remembers it, for the first frame of its view. */
  prepareConversation: (owner: string, bot: string) => Promise<void>
  writeBotList: (owner: string, bots: Bot[]) => unknown
  /** Forgets what the device holds of an account. */
  clearCaches: (keyPrefix: string) => void
  desktop: ServedDesktopBridge | undefined
  /** Whether this computer has finished its recording set-up for the account. */
  desktopSetupComplete: (owner: string) => boolean
  calendarConnectionReturned: () => void

  /** Whether the phone layout is in force at this moment. */
  isPhone: () => boolean
  /** Changes the phone's screen as going deeper or back; elsewhere the change simply happens. */
  screenTransition: (direction: 'push' | 'pop', update: () => void) => void
  focusComposer: () => void
  /** Makes the open transcript follow the message that is about to appear. */
  pinTranscript: () => void
  /** Takes the focus, and with it the phone's keyboard, from whatever is being typed in. */
  blur: () => void

  setToastOwner: (owner: string | null) => void
  showError: (text: string) => void
  showSuccess: (text: string) => void
  showNotice: (notice: AppNotice, bot: Bot | undefined, open: () => void) => void
  meetingFailed: () => void
  recordingRemoved: () => void
}

export type AppContext = {
  store: AppStore
  services: AppServices
  attachments: ReturnType<typeof createAttachmentDrafts>
  get: () => AppState
  set: (change: Partial<AppState> | ((state: AppState) => Partial<AppState>)) => void
  /** Id of the signed-in user. Whatever waits for an answer compares it before it goes on. */
  owner: () => string | null
  /** The one way by which an operation reports a failure. */
  fail: (error: unknown) => void
}
