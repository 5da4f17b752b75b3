import { createStore } from 'zustand/vanilla'
import type { Bot } from '#common/records/bot.ts'
import { requestPath } from '#common/request-path.ts'
import { account } from '#renderer/data/account.ts'
import { deleteBot } from './delete-bot.ts'

export type BotChange = 'read' | 'unread' | 'pin' | 'delete'

/** What a bot's entry shows at once, and how the service learns of it; null stands for a bot that is gone. */
function planChange(bot: Bot, change: BotChange) {
  switch (change) {
    case 'read':
    case 'unread': {
      const shown = { unread: change === 'read' ? 0 : Math.max(1, bot.unread) }
      const send = () =>
        account()
          .api(requestPath('bots', bot.id, change), 'POST')
          .then(() => shown)
      return { shown, send }
    }
    case 'pin': {
      const pinned = !bot.pinned
      return {
        shown: { pinned, pinned_at: pinned ? new Date().toISOString() : null },
        async send() {
          const { pinned_at } = await account().api<Bot>(requestPath('bots', bot.id), 'PATCH', { pinned })
          return { pinned, pinned_at }
        },
      }
    }
    case 'delete':
      return { shown: null, send: () => deleteBot(bot.id).then(() => null) }
  }
}

/** Changes that show before the service has confirmed them, one at a time for each bot. */
export function createPendingBotChanges() {
  const pending = createStore<ReadonlyMap<string, Partial<Bot> | null>>(() => new Map())

  /** Hands on what the service accepted; rejects when it refused. Does nothing while the bot changes already. */
  async function run(bot: Bot, change: BotChange, accept: (fields: Partial<Bot> | null) => void) {
    if (pending.getState().has(bot.id)) return
    const { shown, send } = planChange(bot, change)
    pending.setState((all) => new Map(all).set(bot.id, shown), true)
    try {
      accept(await send())
    } finally {
      pending.setState((all) => new Map([...all].filter(([id]) => id !== bot.id)), true)
    }
  }

  return { pending, run }
}

/** The bots as they will be when everything pending is accepted. */
export function withPendingChanges(
  bots: readonly Bot[],
  pending: ReadonlyMap<string, Partial<Bot> | null>,
): Bot[] {
  return bots.flatMap((bot) => {
    const fields = pending.get(bot.id)
    return fields === null ? [] : [{ ...bot, ...fields }]
  })
}
