import type { Bot } from '#common/records/bot.ts'
import { requestPath } from '#common/request-path.ts'
import type { Context } from './conversations.ts'
import { joinLines } from './join-lines.ts'

/** Making bots and changing them. */
export function createBotChanges({ app, services, set }: Context) {
  const { bots, fail } = app
  const { api } = app.account

  /** The id is the client's own: asking again with the same one can't make a second bot. */
  async function createBot({ id, name, color }: Pick<Bot, 'id' | 'name'> & { color?: string }) {
    const bot = await api<Bot>('/bots', 'POST', { id, name, assignment: '', ...(color && { color }) })
    bots.add(bot)
    return bot
  }

  /** Opens the chat that was chosen for a new message; what was typed already joins its draft. */
  function startChat(id: string, text: string) {
    if (bots.find(id)?.hidden) {
      api(requestPath('bots', id), 'PATCH', { hidden: false })
        .then(() => bots.refresh())
        .catch(fail)
    }
    if (text) set(({ drafts }) => ({ drafts: { ...drafts, new: '', [id]: joinLines(drafts[id], text) } }))
    app.go({ section: 'bots', selected: id })
    services.focusComposer()
  }

  /** Changes the selected bot; the failure is the caller's to tell. */
  async function patch(fields: Partial<Bot>) {
    const { selected } = app.get()
    if (!selected) return
    await api(requestPath('bots', selected), 'PATCH', fields)
    await bots.refresh()
  }

  return { createBot, startChat, patch }
}
