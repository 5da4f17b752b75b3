import type { LocaleCode } from '#common/locales.ts'
import type { Attachment } from '#common/records/attachment.ts'
import type {
  CaptureDefaults,
  CaptureEvents,
  RecorderFile,
  RecordingAccess,
  RecordingPermission,
} from './records/capture.ts'
import type {
  LiveAttachmentUpload,
  LiveQuestionRequest,
  LiveSnapshotRequest,
  TranscriptSnapshot,
} from './records/live-meeting.ts'
import type {
  AppNotice,
  MessageNotification,
  NotificationContext,
  NotificationTarget,
} from './records/notifications.ts'
import type {
  OverlayState,
  RecordingAuthRequest,
  RecordingCommand,
  RecordingNavigateTarget,
  RecordingStateSnapshot,
  WidgetCommand,
} from './records/recording.ts'
import type { UpdateSnapshot } from './records/update.ts'

export type * from './records/capture.ts'
export type * from './records/live-meeting.ts'
export type * from './records/notifications.ts'
export type * from './records/recording.ts'
export type * from './records/update.ts'

export type Unsubscribe = () => void

type DesktopConfig = {
  /** Base of the application API, without a trailing slash. */
  apiUrl: string
  /** The app's version. */
  version: string
}

/** The hosted backend's session, as the browser sign-in brings it. */
export type SignInTokens = {
  access_token: string
  refresh_token: string
}

/** What the main window's page may ask of the main process. In a browser there is no such object. */
export interface DesktopBridge {
  /** "darwin" on macOS, "win32" on Windows. */
  platform: string
  config(): Promise<DesktopConfig>
  setAppTheme(theme: 'light' | 'dark'): Promise<void>
  setAppLocale(locale: LocaleCode): Promise<void>
  /** Opens an http or https address in the system's browser. */
  openExternal(address: string): Promise<void>
  /** Saves a file where the user says; null when they cancel. */
  downloadFile(address: string, name: string): Promise<{ name: string } | null>
  /** The "Settings…" item of the macOS app menu was chosen. */
  onOpenSettings(callback: () => void): Unsubscribe

  /** Opens the web app in the system's browser and waits until the user has signed in there. */
  signIn(request: { email: string }): Promise<SignInTokens>
  /** Makes a waiting `signIn` reject. */
  cancelSignIn(): Promise<void>
  /** Returns the address that a connector's sign-in page should lead back to. */
  connectorReturn(slug: string, bot?: string, destination?: 'meetings'): Promise<string>
  onConnectorReturn(callback: (slug: string, bot?: string, destination?: 'meetings') => void): Unsubscribe

  notificationsEnabled(): Promise<boolean>
  setNotificationsEnabled(enabled: boolean): Promise<boolean>
  setNotificationContext(context: NotificationContext): Promise<void>
  notifyMessage(notification: MessageNotification): Promise<void>
  onNotificationOpen(callback: (target: NotificationTarget) => void): Unsubscribe
  onAppNotification(callback: (notice: AppNotice) => void): Unsubscribe

  updateState(): Promise<UpdateSnapshot>
  onUpdateState(callback: (snapshot: UpdateSnapshot) => void): Unsubscribe
  setAutomaticUpdates(automatic: boolean): Promise<UpdateSnapshot>
  /** Installs an update that is ready, else looks for one. */
  checkUpdate(): Promise<UpdateSnapshot>

  /** Hands over the session's access token; resolves once the main process has verified it. */
  setRecordingSession(token: string | null): Promise<void>
  onRecordingAuthRequest(callback: (request: RecordingAuthRequest) => void): Unsubscribe
  answerRecordingAuth(id: string, owner: string | null, token: string | null): Promise<void>
  recordingState(): Promise<RecordingStateSnapshot>
  onRecordingState(callback: (snapshot: RecordingStateSnapshot) => void): Unsubscribe
  /** `video` is false unless given. */
  recordingCommand(command: RecordingCommand, video?: boolean): Promise<RecordingStateSnapshot>
  removeRecording(id: string): Promise<RecordingStateSnapshot>
  retryRecording(id: string): Promise<RecordingStateSnapshot>
  refreshRecordingAgenda(): Promise<void>
  onRecordingNavigate(callback: (target: RecordingNavigateTarget) => void): Unsubscribe
  /** Resolves to nothing when `ack` is set. */
  liveMeetingSnapshot(request: LiveSnapshotRequest): Promise<TranscriptSnapshot | undefined>

  captureDefaults(patch?: Partial<Pick<CaptureDefaults, 'microphone' | 'video'>>): Promise<CaptureDefaults>
  recordingAccess(): Promise<RecordingAccess>
  /** `mode` is "request" unless given. */
  requestRecordingPermission(kind: RecordingPermission, mode?: 'request' | 'manage'): Promise<RecordingAccess>
  closePermissionGuide(): Promise<void>

  /** Resolves once the cloud computer's viewer is connected. */
  openBrowser(viewerAddress: string): Promise<void>
  /** `interactive` and `handoff` are false unless given. */
  setBrowserExpanded(expanded: boolean, interactive?: boolean, handoff?: boolean): Promise<void>
  closeBrowser(): Promise<void>
  /** Receives a PNG as a data address. */
  onBrowserPreview(callback: (image: string) => void): Unsubscribe
  /** The user clicked into the cloud computer while only watching it. */
  onBrowserTakeover(callback: () => void): Unsubscribe
  /** The user pressed Escape while only watching the cloud computer. */
  onBrowserCollapsed(callback: () => void): Unsubscribe
  /** The cloud computer closed by itself. */
  onBrowserClosed(callback: () => void): Unsubscribe
}

/** For the macOS window that shows where to grant a recording permission. */
export interface PermissionGuideBridge {
  /** Starts dragging the app's bundle. */
  drag(): void
  close(): void
  /** Shows the app's bundle in the file manager. */
  reveal(): void
  onMotion(callback: (reduceMotion: boolean) => void): void
}

/** For the floating recording overlay. */
export interface RecorderBridge {
  state(): Promise<OverlayState>
  onState(callback: (state: OverlayState) => void): void
  /** Receives the microphone's level, 0 to 1. */
  onLevel(callback: (level: number) => void): void
  command(action: WidgetCommand): Promise<OverlayState>
  question(request: LiveQuestionRequest): Promise<unknown>
  upload(file: LiveAttachmentUpload): Promise<Attachment>
  /** The end prompt is really on screen. */
  endPromptReady(id: string): Promise<void>
  /** The pointer is over the card. */
  hover(isOver: boolean): Promise<void>
  /** A menu is open. */
  expand(isOpen: boolean): Promise<void>
  chatFocus(isFocused: boolean): Promise<void>
  chatLayout(height: number): void
  /** Takes the card's width, 40 to 504 pixels. */
  size(width: number): void
  /** Takes screen coordinates. */
  drag(action: 'start' | 'move' | 'end', x: number, y: number): void
}

/** For the hidden page that records on Windows. */
export interface CaptureBridge {
  /** Answers the command with that id; an error text means that it failed. */
  result(id: string, value: unknown, error?: string): void
  event<Kind extends keyof CaptureEvents>(kind: Kind, value: CaptureEvents[Kind]): void
  /** Resolves once the bytes, at most 8 MiB, are in the recorder's file. */
  chunk(file: RecorderFile, bytes: Uint8Array): Promise<void>
}

/*
 * The channels behind the members. A call is answered, a send is not, an event goes to the page. A call and
 * an event may share a channel's name.
 */

export const desktopCalls = {
  config: 'config',
  setAppTheme: 'app-theme',
  setAppLocale: 'app-locale',
  openExternal: 'open-external',
  downloadFile: 'download-file',
  signIn: 'auth-sign-in',
  cancelSignIn: 'auth-cancel',
  connectorReturn: 'connector-return-start',
  notificationsEnabled: 'notifications-enabled',
  setNotificationsEnabled: 'set-notifications-enabled',
  setNotificationContext: 'message-notification-context',
  notifyMessage: 'message-notification',
  updateState: 'settings-update-state',
  setAutomaticUpdates: 'settings-update-automatic',
  checkUpdate: 'settings-update-check',
  setRecordingSession: 'recording-session',
  answerRecordingAuth: 'recording-auth-response',
  recordingState: 'recording-state',
  recordingCommand: 'recording-command',
  removeRecording: 'recording-remove',
  retryRecording: 'recording-retry',
  refreshRecordingAgenda: 'recording-refresh',
  liveMeetingSnapshot: 'recording-live-snapshot',
  captureDefaults: 'capture-defaults',
  recordingAccess: 'recording-access',
  requestRecordingPermission: 'recording-permission',
  closePermissionGuide: 'permission-guide-dismiss',
  openBrowser: 'open-computer',
  setBrowserExpanded: 'set-computer-expanded',
  closeBrowser: 'close-computer',
} as const satisfies ChannelNames<DesktopBridge>

export const desktopEvents = {
  onOpenSettings: 'open-settings',
  onConnectorReturn: 'connector-return',
  onNotificationOpen: 'message-notification-open',
  onAppNotification: 'app-notification',
  onUpdateState: 'desktop-update-state',
  onRecordingAuthRequest: 'recording-auth-request',
  onRecordingState: 'recording-state',
  onRecordingNavigate: 'recording-navigate',
  onBrowserPreview: 'computer-preview',
  onBrowserTakeover: 'computer-takeover',
  onBrowserCollapsed: 'computer-collapsed',
  onBrowserClosed: 'computer-closed',
} as const satisfies ChannelNames<DesktopBridge>

export const permissionGuideSends = {
  drag: 'permission-guide-drag',
  close: 'permission-guide-close',
  reveal: 'permission-guide-reveal',
} as const satisfies ChannelNames<PermissionGuideBridge>

export const permissionGuideEvents = {
  onMotion: 'permission-guide-motion',
} as const satisfies ChannelNames<PermissionGuideBridge>

export const recorderCalls = {
  state: 'recorder-overlay-state',
  command: 'recorder-overlay-command',
  question: 'recorder-overlay-question',
  upload: 'recorder-overlay-upload',
  endPromptReady: 'recorder-overlay-end-ready',
  hover: 'recorder-overlay-hover',
  expand: 'recorder-overlay-expand',
  chatFocus: 'recorder-overlay-chat-focus',
} as const satisfies ChannelNames<RecorderBridge>

export const recorderSends = {
  chatLayout: 'recorder-overlay-chat-layout',
  size: 'recorder-overlay-size',
  drag: 'recorder-overlay-drag',
} as const satisfies ChannelNames<RecorderBridge>

export const recorderEvents = {
  onState: 'recorder-overlay-state',
  onLevel: 'recorder-overlay-level',
} as const satisfies ChannelNames<RecorderBridge>

/** Every recorder page has channels of its own: `windows-capture-{random id}` and one of these endings. */
export const captureSends = {
  result: '-result',
  event: '-event',
} as const satisfies ChannelNames<CaptureBridge>
export const captureCalls = { chunk: '-chunk' } as const satisfies ChannelNames<CaptureBridge>

type ChannelNames<Bridge> = { [Member in keyof Bridge]?: string }

/** The members of a bridge by channel: what may be sent there, and what comes back. */
type ByChannel<Bridge, Names extends ChannelNames<Bridge>> = {
  [Member in keyof Names & keyof Bridge as Names[Member] & string]: Bridge[Member]
}

/** The callbacks of a bridge by channel: what the main process may push there. */
type PushesByChannel<Bridge, Names extends ChannelNames<Bridge>> = {
  [Member in keyof Names & keyof Bridge as Names[Member] & string]: Bridge[Member] extends (
    callback: infer Callback,
  ) => unknown
    ? Callback
    : never
}

/** Everything that passes between the main process and one window's page, by channel. */
export type DesktopChannels = {
  calls: ByChannel<DesktopBridge, typeof desktopCalls>
  sends: Record<never, never>
  events: PushesByChannel<DesktopBridge, typeof desktopEvents>
}

export type PermissionGuideChannels = {
  calls: Record<never, never>
  sends: ByChannel<PermissionGuideBridge, typeof permissionGuideSends>
  events: PushesByChannel<PermissionGuideBridge, typeof permissionGuideEvents>
}

export type RecorderChannels = {
  calls: ByChannel<RecorderBridge, typeof recorderCalls>
  sends: ByChannel<RecorderBridge, typeof recorderSends>
  events: PushesByChannel<RecorderBridge, typeof recorderEvents>
}

/** A call's answer on its way to the page. An error would reach it wrapped in the runtime's own words. */
export type CallOutcome = { value: unknown } | { error: string }
