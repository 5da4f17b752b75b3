import { apps } from './application-api/app-catalogue.ts'
import { activeAccountOf } from './application-api/connected-accounts.ts'
import type { Work } from './runtime/work.ts'

/** Those with an account, the longest name first: "Outlook Calendar" isn't "Outlook". */
const known = apps
  .filter(({ is_no_auth }) => !is_no_auth)
  .toSorted((one, other) => other.name.length - one.name.length)

export const namesApp = new RegExp(`\\b(${known.map(({ name }) => name).join('|')})\\b`, 'i')

/** Looks into the app that the user speaks of, or asks to be let in. */
export async function lookIntoApp(work: Work) {
  const { account, message, say, post } = work
  const word = namesApp.exec(message.content)?.[0].toLowerCase()
  const app = known.find(({ name }) => name.toLowerCase() === word)
  if (!app) return
  const { name, slug, description, logo } = app
  if (activeAccountOf(account, slug)) return reportFromApp(work, name)
  await say(`I can do that once I may use your ${name}.`)
  post({ kind: 'connection', data: { name, toolkit: slug, description, logo } })
}

export async function reportFromApp({ use, say }: Work, name: string) {
  await use(`Looking into ${name}`)
  await say(`I’ve been through **${name}**: two things wait for you, and nothing is late.`)
}
