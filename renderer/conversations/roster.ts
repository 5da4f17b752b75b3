import type { Bot } from '#common/records/bot.ts'
import { requestPath } from '#common/request-path.ts'
import type { AppContext } from '#renderer/app/context.ts'
import type { createBotList } from './bot-list.ts'

type BotList = Pick<ReturnType<typeof createBotList>, 'addBot' | 'refresh'>

/** Making bots and changing them. */
export function createRoster({ services, get, set, owner, fail }: AppContext, { addBot, refresh }: BotList) {
  const { api } = services

  /** The id is the client's own: asking again with the same one can't make a second bot. */
  async function createBot({ id, name, color }: Pick<Bot, 'id' | 'name'> & { color?: string }) {
    const account = owner()
    const bot = await api<Bot>('/bots', 'POST', { id, name, assignment: '', ...(color && { color }) })
    // Whoever asked would go on to open it.
    if (owner() !== account) throw new Error('Account changed')
    addBot(bot)
    return bot
  }

  /** Opens the chat that was chosen for a new message; what was typed already joins its draft. */
  function startChat(id: string, text: string) {
    if (get().storedBots.find((bot) => bot.id === id)?.hidden) {
      api(requestPath('bots', id), 'PATCH', { hidden: false })
        .then(() => refresh())
        .catch(fail)
    }
    set(({ drafts }) => ({
      drafts: text ? { ...drafts, [id]: joinLines(drafts[id], text) } : drafts,
      section: 'bots',
      selected: id,
      messageTarget: null,
      exchangePeer: null,
      modal: null,
    }))
    services.focusComposer()
  }

  /** Shows the chat of a bot that was just made on the phone. */
  function openNewBot(id: string) {
    services.screenTransition('push', () => {
      set({ selected: id, section: 'bots', exchangePeer: null, messageTarget: null, modal: null })
    })
  }

  /** Changes the selected bot; the failure is the caller's to tell. */
  async function patch(fields: Partial<Bot>) {
    const { selected } = get()
    if (!selected) return
    await api(requestPath('bots', selected), 'PATCH', fields)
    await refresh()
  }

  return { createBot, openNewBot, startChat, patch }
}

/** Puts texts below each other; empty ones leave no line. */
export function joinLines(...texts: (string | undefined)[]) {
  return texts.filter(Boolean).join('\n')
}
