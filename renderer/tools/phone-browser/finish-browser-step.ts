import type { ChatMessage } from '#common/records/chat-message.ts'
import type { Api } from '#renderer/data/create-api.ts'
import { createDone, isPending } from '../browser/handoffs.ts'

export type BrowserConversation = {
  /** The bot's requests for help in its browser, answered ones too. */
  handoffs: readonly ChatMessage[]
  /** Answers such a request. */
  onAnswer: (handoff: ChatMessage) => Promise<unknown>
  /** The bot has been told that the user is done. */
  onFinish: () => unknown
}

/** Tells the bot that the user is done in its browser, however often that is tried: the bot goes on once. */
export function createBrowserStep(bot: string, api: Api, conversation: () => BrowserConversation) {
  const tellDone = createDone(bot, api)
  let answered: ChatMessage | undefined

  return async function finish() {
    const { handoffs, onAnswer, onFinish } = conversation()
    const handoff = handoffs.find(isPending)
    // Only the service's word was lost.
    if (answered && answered.id !== handoff?.id) return
    answered = handoff
    if (handoff) return onAnswer(handoff)
    await tellDone()
    onFinish()
  }
}
