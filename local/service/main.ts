/*
 * Starts the service for one account, prints where to reach it, and closes it on a signal; a
 * failed start ends the process with code 1.
 */
import { defaultPort, startLocalService } from './service.ts'

const service = await startLocalService({
  port: Number(process.env.PORT ?? defaultPort),
  account: 'lively',
}).catch((error) => {
  console.error(error.message)
  process.exit(1)
})
console.log(`The local service is ready.
  Application API  ${service.apiUrl}
  Agent runtime    ${service.runtimeUrl}
  Web app          ${service.webAppUrl}
  E-mail, faults   ${service.webAppUrl}/happenings
Sign-in codes appear here. Ctrl+C ends it.`)

// `once` uses the handler up, so it doesn't ask the service to close again when the same signal
// repeats.
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, () => void service.close())
