import type { ServiceAddresses } from './contract.ts'
import type { EmailCodes } from './email-codes.ts'
import type { Sessions } from './sessions.ts'
import type { Account, World } from './world.ts'

export type Authorization = {
  /** The name of the app. */
  app: string
  /** The account that its owner most likely means. */
  suggestion: string
  /** Where the desktop app waits for the answer. */
  returnTo: string
  /** Says whether anybody still waited for it. */
  connect: (email: string) => boolean
}

/** What every service area receives. */
export type ServiceContext = {
  world: World
  /** The services' clock, in milliseconds. */
  now: () => number
  addresses: ServiceAddresses
  /** The account whose access token the request carries. Throws Hono's `HTTPException` with 401 for any other. */
  authenticate: (request: Request) => Account
  sessions: Sessions
  emailCodes: EmailCodes
  /** Connections that wait for their owner's word, by the state in their page's address. */
  authorizations: Map<string, Authorization>
  /** How many apps the catalogue has; missing for the few that are worth exploring. */
  appCount?: number
  /** How long a deleted account stays paused before all of it is gone: 20 unless given. */
  deletionSeconds?: number
  /** Shows a line to whoever runs the service. */
  print: (line: string) => void
  /** How long bots take over their steps: 1 (the default) as people see them, 0 none at all. */
  botPace?: number
  /** Keeps a bot at its step, however long that takes; missing when bots keep their own pace. */
  holdBot?: (over: AbortSignal) => Promise<void>
  /** Ends when the service closes: timers and open streams must end with it. */
  closing: AbortSignal
}
