import type { Bot } from '#common/records/bot.ts'
import { requestPath } from '#common/request-path.ts'
import { account } from '#renderer/data/account.ts'

/** Resolves once the bot is gone, also when only the answer to its deletion was lost. */
export async function deleteBot(id: string, unconfirmed?: string) {
  const { api } = account()
  try {
    await api(requestPath('bots', id), 'DELETE', undefined, { timeoutMs: 8000 })
  } catch (refusal) {
    const bots = await api<Bot[]>('/bots', 'GET', undefined, { timeoutMs: 5000 }).catch((failure) => {
      throw unconfirmed ? new Error(unconfirmed, { cause: failure }) : failure
    })
    if (bots.some((bot) => bot.id === id)) throw refusal
  }
}
