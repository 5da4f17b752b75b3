import type { ThreadEvent, ThreadEventType } from '#common/records/thread-event.ts'

/**
 * What a running service tells and takes, as plain data: page tests steer theirs from the browser, so nothing
 * here may need Node.
 */

/** Where each service answers. None ends with a slash. */
export type ServiceAddresses = {
  apiUrl: string
  /** The hosted backend: `/auth/v1`, `/realtime/v1`. */
  supabaseUrl: string
  supabaseAnonKey: string
  functionsUrl: string
  /** Has an origin of its own: event streams would use up the few connections that a browser opens to one. */
  runtimeUrl: string
  uploadUrl: string
  browserServiceUrl: string
  fileServiceUrl: string
  webAppUrl: string
}

export type ServiceOptions = {
  /** 0 takes any free port, as tests do. */
  port?: number
  runtimePort?: number
  webAppPort?: number
  /**
   * Whether accounts come with bots, meetings and an agenda to explore. Whoever signs in with an address that begins
   * with "new" has nothing yet, not even the onboarding behind them.
   */
  account?: 'lively' | 'empty'
  /** How long bots take over their steps: 1 as people see them, 0 none at all. */
  botPace?: number
  /** Bots wait at each of their steps, and at each word, until they are released like a held request. */
  holdBots?: boolean
  /** How many apps the catalogue has; without a number, the few that are worth exploring. */
  appCount?: number
  /** How long an access token lasts. Clients renew it shortly before, so a small number makes them do so often. */
  accessTokenSeconds?: number
  /** How long a deleted account stays paused before all of it is gone. */
  deletionSeconds?: number
}

export type RecordedRequest = {
  service: 'api' | 'runtime' | 'web-app'
  method: string
  /** With its query. */
  path: string
  headers: Record<string, string>
  /** Parsed JSON, or text; of other content only its size in bytes. */
  body?: unknown
  /** Missing until the request is answered, and for ever when its connection was dropped. */
  status?: number
  /** When it came, in milliseconds. */
  at: number
}

/** What happens to a request instead of, or before, its ordinary answer. An empty one changes nothing. */
export type Interference = {
  /** Milliseconds to wait before all else. */
  delay?: number
  /** Waits until it is released. */
  hold?: boolean
  /** Answers in the service's place: with 200 and `{detail}` where only one of the two is given. */
  status?: number
  /** Text is sent as it stands, anything else as JSON. */
  body?: unknown
  /** Cuts the connection: before the service sees the request, or after it did all that was asked. */
  drop?: 'request' | 'answer'
  /**
   * Leaves the client waiting for ever, on an open connection: before the service sees the request, after it did all
   * that was asked, or in the middle of its answer.
   */
  silence?: 'request' | 'answer' | 'half'
}

/** "POST /bots/:bot/messages": the end of the path without its query. Without a method any will do. */
export type RequestPattern = string

export type Change = {
  type: ThreadEventType
  operation?: ThreadEvent['operation']
  entity: string
  bot?: string
  peer?: string
}

export type SignedInUser = {
  id: string
  email: string
  user_metadata: Record<string, unknown>
  created_at: string
}

/** A session as the hosted backend hands it out. */
export type SessionTokens = {
  access_token: string
  refresh_token: string
  token_type: 'bearer'
  expires_in: number
  /** In seconds. */
  expires_at: number
  user: SignedInUser & { aud: string; role: string; app_metadata: Record<string, unknown> }
}

/** A bot's cloud computer as it stands on the service, whatever its viewers show. */
export type ComputerState = {
  generation: string
  /** The user has control, so the bot can't go on. */
  isControlled: boolean
  site: 'timetable' | 'sign-in'
  /** What stands in the page's fields, by name: "station", or "email" and "password". */
  typed: Record<string, string>
  /** The field that takes what is typed next. */
  focus: string
  signedInAs: string
  /** How many pages show it right now. */
  viewers: number
}

/** Cuts its viewers off, starts it anew (another generation), or ends it. */
export type ComputerAccident = 'disconnect' | 'restart' | 'stop'

/** What page tests can ask of the services that they start. Each is known by its `apiUrl`. */
export type ServiceCommands = {
  startService: (options?: ServiceOptions) => Promise<ServiceAddresses>
  /** Ends all services of the calling test file. */
  stopServices: () => Promise<void>
  serviceRequests: (apiUrl: string) => Promise<RecordedRequest[]>
  nextAnswer: (
    apiUrl: string,
    match: RequestPattern,
    interference: Interference,
    times?: number,
  ) => Promise<void>
  releaseAnswers: (apiUrl: string) => Promise<void>
  disconnectFeeds: (apiUrl: string) => Promise<void>
  announce: (apiUrl: string, email: string, change: Change) => Promise<ThreadEvent>
  /** Lets something happen to a bot's cloud computer, if asked for, and tells how that stands then. */
  computer: (apiUrl: string, bot: string, accident?: ComputerAccident) => Promise<ComputerState | null>
  signInUser: (apiUrl: string, email: string) => Promise<SessionTokens>
  emailCode: (apiUrl: string, email: string) => Promise<string | undefined>
}
