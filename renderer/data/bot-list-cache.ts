import type { Bot } from '#common/records/bot.ts'
import { createCachedRecords } from './cached-records.ts'
import { apiBase } from './client.ts'

const lists = createCachedRecords<{ bots: Bot[] }>({ database: 'bots-list-cache', store: 'lists', limit: 10 })

const keyOf = (owner: string) => `${apiBase()}:${owner}:bots`

/** The account's bots as the service listed them last; nothing on the first start. */
export async function readBotList(owner: string) {
  return (await lists.get(keyOf(owner)))?.bots
}

export function writeBotList(owner: string, bots: Bot[]) {
  return lists.put(keyOf(owner), { bots })
}

/** Forgets the lists whose key starts with `prefix`: the API's address and the owner, each with a colon. */
export const clearBotLists = lists.deleteStartingWith
