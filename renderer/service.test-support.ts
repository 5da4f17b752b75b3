import { afterAll } from 'vitest'
import { commands } from 'vitest/browser'
import type {
  Change,
  ComputerAccident,
  Interference,
  RequestPattern,
  ServiceCommands,
  ServiceOptions,
} from '#local/service/contract.ts'

declare module 'vitest/internal/browser' {
  interface BrowserCommands extends ServiceCommands {}
}

afterAll(() => commands.stopServices())

/** Starts hosted services for a page test, on ports of their own. They end with the test file. */
export async function startService(options?: ServiceOptions) {
  const addresses = await commands.startService(options)
  const { apiUrl } = addresses
  return {
    ...addresses,
    /** What the page sent so far, oldest first. */
    requests: () => commands.serviceRequests(apiUrl),
    /** Spoils the next matching answer, or the next few: `next('GET /bots', { status: 503 })`. */
    next: (match: RequestPattern, interference: Interference, times?: number) =>
      commands.nextAnswer(apiUrl, match, interference, times),
    /** Waits until a request or a bot is held, and lets it go. */
    release: () => commands.releaseAnswers(apiUrl),
    /** Cuts every live feed. */
    disconnect: () => commands.disconnectFeeds(apiUrl),
    /** Sends a row of the live feed to this user's clients. */
    announce: (email: string, change: Change) => commands.announce(apiUrl, email, change),
    /** How a bot's cloud computer stands on the service, after what shall happen to it. */
    computer: (bot: string, accident?: ComputerAccident) => commands.computer(apiUrl, bot, accident),
    /** A session for a client's `setSession`. */
    signIn: (email: string) => commands.signInUser(apiUrl, email),
    /** The code in the newest e-mail to this address. */
    codeFor: (email: string) => commands.emailCode(apiUrl, email),
  }
}
