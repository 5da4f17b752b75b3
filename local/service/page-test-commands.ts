import { setTimeout as wait } from 'node:timers/promises'
import type { BrowserCommand } from 'vitest/node'
import type { ServiceCommands } from './contract.ts'
import type { LocalService } from './service.ts'

type Command<Name extends keyof ServiceCommands> = BrowserCommand<Parameters<ServiceCommands[Name]>>

/** Services that page tests started, by the address of their API. */
const running = new Map<string, { service: LocalService; testPath: string | undefined }>()

function find(apiUrl: string) {
  const known = running.get(apiUrl)
  if (!known) throw new Error('This service has ended.')
  return known.service
}

const startService: Command<'startService'> = async ({ testPath, project }, options) => {
  // Vitest's configuration imports this file: Node loads the service itself, and only once a test wants it.
  const { startLocalService }: typeof import('./service.ts') = await import(
    new URL('./service.ts', import.meta.url).href
  )
  const service = await startLocalService({ port: 0, print: () => undefined, ...options })
  running.set(service.apiUrl, { service, testPath })
  // A page that crashed can't end its services.
  project.vitest.onClose(() => service.close())
  return service.addresses
}

const stopServices: Command<'stopServices'> = async (context) => {
  const ended = [...running].filter(([, { testPath }]) => testPath === context.testPath)
  for (const [apiUrl] of ended) running.delete(apiUrl)
  await Promise.all(ended.map(([, { service }]) => service.close()))
}

/** Page tests steer services with these; `renderer/service.test-support.ts` wraps them. */
export const serviceCommands = {
  startService,
  stopServices,
  serviceRequests: (_, apiUrl) => find(apiUrl).requests(),
  nextAnswer: (_, apiUrl, match, interference, times) => void find(apiUrl).next(match, interference, times),
  async releaseAnswers(_, apiUrl) {
    // What the page has just sent may still be on its way here.
    while (!find(apiUrl).release()) await wait(5)
  },
  disconnectFeeds: (_, apiUrl) => find(apiUrl).disconnect(),
  announce: (_, apiUrl, email, change) => {
    const { world } = find(apiUrl)
    return world.announce(world.accountOf(email).user.id, change)
  },
  computer(_, apiUrl, bot, accident) {
    const { computers } = find(apiUrl)
    if (accident) computers[accident](bot)
    return computers.look(bot)
  },
  signInUser: (_, apiUrl, email) => find(apiUrl).signIn(email),
  emailCode: (_, apiUrl, email) => find(apiUrl).codeFor(email),
} satisfies { [Name in keyof ServiceCommands]: Command<Name> }
