import { withMeetingReference } from '#common/message-text/meeting-links.ts'
import { groupLabel } from '#common/message-text/reference-groups.ts'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { requestPath } from '#common/request-path.ts'
import type { AppContext } from '#renderer/app/context.ts'
import { draftKeyOf, findMainBot, isInLibrary } from '#renderer/app/places.ts'
import type { AppState } from '#renderer/app/state.ts'
import { messageSendErrorMessage } from '#renderer/conversations/chat-errors.ts'
import type { OutboxEntry } from '#renderer/data/outbox.ts'
import { createRequestIds } from '#renderer/data/request-ids.ts'
import { t } from '#renderer/data/texts.ts'
import type { createConversationRefresh } from './conversation-refresh.ts'
import { createLiveQuestions } from './live-questions.ts'
import { joinLines } from './roster.ts'

type Options = {
  refreshBot: ReturnType<typeof createConversationRefresh>['refreshBot']
  openMobileSentChat: (bot: string) => void
}

type Progress = {
  messages: readonly ChatMessage[]
  deliveries: readonly OutboxEntry[]
  /** When the bot began to write, if it does. */
  typingSince: string | undefined
}

/** Turns what the user composed into messages on their way. */
export function createSending(context: AppContext, { refreshBot, openMobileSentChat }: Options) {
  const { attachments, services, get, set, owner, fail } = context
  const { enqueueMessage, showError, showSuccess } = services
  const requestIds = createRequestIds()
  /** Messages with files sent from the library, which are confirmed once the outbox has them. */
  const librarySends = new Map<string, string>()

  const askLive = createLiveQuestions(context, { requestIds, refreshBot })
  const isOutgoing = (bot: string) =>
    attachments.getSnapshot().outgoing.some((message) => message.bot === bot)
  const nameOf = (id: string) => get().storedBots.find((bot) => bot.id === id)?.name ?? ''

  /** Puts a refused text back where it was written, before what has been typed there since. */
  function restoreDraft(key: string, text: string) {
    set(({ drafts }) => ({ drafts: { ...drafts, [key]: joinLines(text, drafts[key]) } }))
  }

  /** Sends the draft, or a text that was dictated. Every outcome shows in the composer, the transcript and toasts. */
  async function send(dictated?: string) {
    const state = get()
    const { selected: bot, sending, voicePending } = state
    const draftKey = draftKeyOf(state)
    const text = dictated ?? state.drafts[draftKey] ?? ''
    const files = attachments.getSnapshot().drafts[draftKey] ?? []
    if (!bot || sending || voicePending?.bot === bot || isOutgoing(bot)) return
    if (!text.trim() && !files.length) return
    services.focusComposer()

    const inLibrary = isInLibrary(state)
    const live = !inLibrary && state.liveSelection?.bot === bot ? state.liveSelection : null
    if (live && services.desktop?.liveMeetingSnapshot) {
      return askLive({ live, text, draftKey, restoreDraft: () => restoreDraft(draftKey, text) })
    }

    const content = inLibrary ? withLibraryLinks(text, state) : text
    const mentioned = mentionedBots(content)
    const isDictated = dictated !== undefined
    if (!inLibrary && !mentioned.length) return sendToOne(bot, text, draftKey, isDictated)

    const fromLibrary = mentioned.length ? mentioned : [findMainBot(state.storedBots)?.id ?? bot]
    const recipients = [...new Set(inLibrary ? fromLibrary : [bot, ...mentioned])]
    if (!recipients.every((id) => state.storedBots.some((one) => one.id === id && !one.hidden))) {
      return showError(t('A mentioned bot is no longer available.'))
    }
    if (recipients.some(isOutgoing)) return showError(t('Wait for pending messages to finish.'))
    const reply = inLibrary ? null : state.reply
    const copies = { bot, recipients, content, draftKey, reply, inLibrary }
    return files.length ? sendFileCopies(copies) : sendCopies(copies)
  }

  type Copies = {
    bot: string
    recipients: string[]
    content: string
    draftKey: string
    reply: ChatMessage | null
    inLibrary: boolean
  }

  function emptyDraft(key: string) {
    set(({ drafts }) => ({ drafts: { ...drafts, [key]: '' }, reply: null }))
  }

  function sendFileCopies({ bot, recipients, content, draftKey, reply, inLibrary }: Copies) {
    for (const recipient of recipients) {
      const replyTo = recipient === bot ? reply?.id : null
      const id = attachments.submit(recipient, content, replyTo, 'interrupt', draftKey, recipient !== bot)
      if (id && inLibrary) librarySends.set(id, nameOf(recipient))
    }
    emptyDraft(draftKey)
    set({ libraryRecipient: null })
  }

  async function sendCopies({ bot, recipients, content, draftKey, reply, inLibrary }: Copies) {
    const account = owner()
    emptyDraft(draftKey)
    set({ sending: true, libraryRecipient: null, ...(!inLibrary && { exchangePeer: null }) })
    const outcomes = await Promise.allSettled(
      recipients.map((recipient) => {
        const replyTo = recipient === bot ? (reply?.id ?? null) : null
        return enqueue(recipient, content, requestIds.idFor(recipient, content, replyTo), replyTo)
      }),
    )
    if (owner() !== account) return
    const stored = recipients.filter((_, index) => outcomes[index]?.status === 'fulfilled')
    const refused = recipients.filter((recipient) => !stored.includes(recipient))
    const names = (ids: string[]) => ids.map(nameOf).join(', ')
    if (stored.length) showSuccess(t('Message sent to {{v0}}', { v0: names(stored) }))
    if (refused.length) {
      restoreDraft(draftKey, content)
      restoreReply(bot, reply)
      showError(t('Could not send to {{v0}}. Retry your message.', { v0: names(refused) }))
    } else {
      // While anybody is missing, all keep their ids: the repeat then counts once for those who have it.
      for (const recipient of recipients) requestIds.settle(recipient)
      if (inLibrary && recipients[0]) openMobileSentChat(recipients[0])
    }
    set({ sending: false })
    for (const recipient of stored) refreshBot(recipient).catch(fail)
  }

  function restoreReply(bot: string, reply: ChatMessage | null) {
    if (reply && get().selected === bot && !get().reply) set({ reply })
  }

  async function sendToOne(bot: string, text: string, draftKey: string, isDictated: boolean) {
    const { reply } = get()
    set({ exchangePeer: null, messageTarget: null })
    if (attachments.getSnapshot().drafts[draftKey]?.length) {
      const id = attachments.submit(bot, text, reply?.id, 'interrupt', draftKey)
      if (!id) return
      services.pinTranscript()
      emptyDraft(draftKey)
      if (isDictated) set({ voicePending: { bot, id } })
      return services.focusComposer()
    }

    const account = owner()
    const id = requestIds.idFor(bot, text, reply?.id ?? null)
    const message = userMessage(id, text, reply?.id)
    services.pinTranscript()
    set(({ optimisticMessages, voicePending }) => ({
      sending: true,
      typingSubmission: { bot, message },
      voicePending: isDictated ? { bot, id } : voicePending,
      optimisticMessages: [...optimisticMessages.filter((one) => one.id !== id), { ...message, bot }],
    }))
    emptyDraft(draftKey)
    try {
      await enqueue(bot, text, id, reply?.id)
      if (owner() !== account) return
      requestIds.settle(bot)
    } catch (error) {
      if (owner() !== account) return
      set(({ optimisticMessages, typingSubmission }) => ({
        optimisticMessages: optimisticMessages.filter((one) => one.id !== id),
        typingSubmission: typingSubmission?.message.id === id ? null : typingSubmission,
      }))
      restoreDraft(draftKey, text)
      restoreReply(bot, reply)
      showError(t(messageSendErrorMessage(error)))
    }
    endDictation(id)
    set({ sending: false })
  }

  /** A dictated message has arrived, or has failed: others may follow. */
  function endDictation(id: string) {
    if (get().voicePending?.id === id) set({ voicePending: null })
  }

  /** Takes note of what the open conversation shows of the messages that were just sent. */
  function follow({ messages, deliveries, typingSince }: Progress) {
    const { typingSubmission, voicePending } = get()
    if (messages.some(({ request_id }) => request_id && request_id === voicePending?.id)) {
      set({ voicePending: null })
    }
    if (!typingSubmission) return
    const { id, created_at } = typingSubmission.message
    const isAnswering = typingSince && Date.parse(typingSince) >= Date.parse(created_at)
    const hasFailed = deliveries.some((entry) => entry.id === id && entry.state === 'failed')
    if (isAnswering || hasFailed) set({ typingSubmission: null })
  }

  function enqueue(bot: string, content: string, request_id: string, reply_to?: string | null) {
    return enqueueMessage(requestPath('bots', bot, 'messages'), {
      content,
      mode: 'interrupt',
      request_id,
      ...(reply_to && { reply_to }),
    })
  }

  /** True once the answer is safe on the device; the question's choices show it then. */
  async function answerQuestion(question: ChatMessage, content: string) {
    const { selected: bot, sending } = get()
    if (!bot || sending) return false
    const account = owner()
    const slot = `question:${question.id}`
    set({ sending: true })
    try {
      await enqueue(bot, content, requestIds.idFor(slot, content, question.id), question.id)
      if (owner() !== account) return false
      requestIds.settle(slot)
      return true
    } catch (error) {
      if (owner() === account) fail(error)
      return false
    } finally {
      if (owner() === account) set({ sending: false })
    }
  }

  /** The outbox has a message with files. */
  function confirmSent(bot: string, id: string) {
    const name = librarySends.get(id)
    if (name !== undefined) {
      librarySends.delete(id)
      showSuccess(t('Message sent to {{v0}}', { v0: name }))
      openMobileSentChat(bot)
      if (get().libraryRecipient === bot) set({ libraryRecipient: null })
    }
    endDictation(id)
  }

  function reset() {
    requestIds.reset()
    librarySends.clear()
  }

  return {
    send,
    answerQuestion,
    confirmSent,
    endDictation,
    follow,
    /** Whether a message to the bot is on its way into the outbox; answers to questions don't count. */
    isSendingTo: (bot: string) => get().sending && requestIds.has(bot),
    wasSentFromLibrary: (id: string) => librarySends.has(id),
    reset,
  }
}

export function userMessage(id: string, content: string, reply_to?: string | null): ChatMessage {
  return {
    id,
    request_id: id,
    role: 'user',
    kind: 'text',
    content,
    ...(reply_to && { reply_to }),
    created_at: new Date().toISOString(),
    data: {},
  }
}

/** A library message names what the user looks at: the open meeting, or the group of items. */
function withLibraryLinks(text: string, { section, referenceGroup, activeMeeting }: AppState) {
  if (!referenceGroup) {
    return section === 'meetings' || section === 'action-items'
      ? withMeetingReference(text, activeMeeting)
      : text
  }
  const { kind, ids } = referenceGroup
  const link = `[${groupLabel(referenceGroup)}](${kind}:${ids.join(',')})`
  // A refused text comes back with its link, which must not be added again.
  return text.includes(link) ? text : `${text}\n\n${link}`
}

/** Ids of the bots that a text links, in order. */
export function mentionedBots(text: string) {
  return [...text.matchAll(/\[[^\]]+\]\(bot:([^?\s)]+)\)/g)].flatMap(([, id]) => (id ? [id] : []))
}
