import { listText } from '#common/list-text.ts'
import { withMeetingReference } from '#common/message-text/meeting-links.ts'
import { groupLabel } from '#common/message-text/reference-groups.ts'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { requestPath } from '#common/request-path.ts'
import type { Place } from '#renderer/app/place.ts'
import { findMainBot } from '#renderer/data/bots.ts'
import { messageSendErrorMessage } from '#renderer/data/error-message.ts'
import type { OutboxEntry } from '#renderer/data/outbox.ts'
import { createRequestIds } from '#renderer/data/request-ids.ts'
import { getLocale, t } from '#renderer/data/texts.ts'
import type { AttachmentDrafts } from './attachments/attachment-drafts.ts'
import type { createConversationRefresh } from './conversation-refresh.ts'
import type { Context } from './conversations.ts'
import { joinLines } from './join-lines.ts'
import { createLiveQuestions } from './live-questions.ts'
import { composerView, draftKeyOf, isInLibrary } from './state.ts'
import { userMessage } from './user-message.ts'

type Options = {
  attachments: AttachmentDrafts
  refreshBot: ReturnType<typeof createConversationRefresh>['refreshBot']
}

type Progress = {
  messages: readonly ChatMessage[]
  deliveries: readonly OutboxEntry[]
  /** When the bot began to write, if it does. */
  typingSince: string | undefined
}

/** Turns what the user composed into messages on their way. */
export function createSending(context: Context, { attachments, refreshBot }: Options) {
  const { app, services, get, set } = context
  const { bots, fail, showError, showSuccess } = app
  const { signal } = app.account
  const requestIds = createRequestIds()
  /** Messages with files sent from the library, which are confirmed once the outbox has them. */
  const librarySends = new Map<string, string>()

  const askLive = createLiveQuestions(context, { attachments, requestIds, refreshBot })
  const isOutgoing = (bot: string) =>
    attachments.getSnapshot().outgoing.some((message) => message.bot === bot)
  const nameOf = (id: string) => bots.find(id)?.name ?? ''

  /** Puts a refused text back where it was written, before what has been typed there since. */
  function restoreDraft(key: string, text: string) {
    set(({ drafts }) => ({ drafts: { ...drafts, [key]: joinLines(text, drafts[key]) } }))
  }

  /** Sends the draft, or a text that was dictated. Every outcome shows in the composer, the transcript and toasts. */
  async function send(dictated?: string) {
    const place = app.get()
    const { sending, voicePending, liveSelection, drafts } = get()
    const { selected: bot } = place
    const draftKey = draftKeyOf(place)
    const text = dictated ?? drafts[draftKey] ?? ''
    const files = attachments.getSnapshot().drafts[draftKey] ?? []
    if (!bot || sending || voicePending?.bot === bot || isOutgoing(bot)) return
    if (!text.trim() && !files.length) return
    services.focusComposer()

    const inLibrary = isInLibrary(place)
    const live = !inLibrary && liveSelection?.bot === bot ? liveSelection : null
    if (live && app.desktop?.liveMeetingSnapshot) {
      return askLive({ live, text, draftKey, restoreDraft: () => restoreDraft(draftKey, text) })
    }

    const content = inLibrary ? withLibraryLinks(text, place) : text
    const mentioned = mentionedBots(content)
    const isDictated = dictated !== undefined
    if (!inLibrary && !mentioned.length) return sendToOne(bot, text, draftKey, isDictated)

    const fromLibrary = mentioned.length ? mentioned : [findMainBot(bots.get().list)?.id ?? bot]
    const recipients = [...new Set(inLibrary ? fromLibrary : [bot, ...mentioned])]
    if (!recipients.every((id) => bots.find(id)?.hidden === false)) {
      return showError(t('A mentioned bot is no longer available.'))
    }
    if (recipients.some(isOutgoing)) return showError(t('Wait for pending messages to finish.'))
    const reply = inLibrary ? null : get().reply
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
    const each = recipients.map((recipient) =>
      recipient === bot ? { bot: recipient, reply: reply?.id } : { bot: recipient, getsCopies: true },
    )
    const ids = attachments.submitTo(each, content, draftKey) || []
    if (inLibrary)
      for (const [index, id] of ids.entries()) librarySends.set(id, nameOf(recipients[index] ?? ''))
    emptyDraft(draftKey)
    set({ libraryRecipient: null })
  }

  async function sendCopies({ bot, recipients, content, draftKey, reply, inLibrary }: Copies) {
    emptyDraft(draftKey)
    set({ sending: true, libraryRecipient: null })
    if (!inLibrary) app.set({ exchangePeer: null })
    const outcomes = await Promise.allSettled(
      recipients.map((recipient) => {
        const replyTo = recipient === bot ? (reply?.id ?? null) : null
        return enqueue(recipient, content, requestIds.idFor(recipient, content, replyTo), replyTo)
      }),
    )
    if (signal.aborted) return
    const stored = recipients.filter((_, index) => outcomes[index]?.status === 'fulfilled')
    const refused = recipients.filter((recipient) => !stored.includes(recipient))
    const names = (ids: string[]) => listText(ids.map(nameOf), getLocale())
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
    if (reply && app.get().selected === bot && !get().reply) set({ reply })
  }

  async function sendToOne(bot: string, text: string, draftKey: string, isDictated: boolean) {
    const { reply } = get()
    app.set({ exchangePeer: null, messageTarget: null })
    if (attachments.getSnapshot().drafts[draftKey]?.length) {
      const id = attachments.submit(bot, text, reply?.id, 'interrupt', draftKey)
      if (!id) return
      services.pinTranscript()
      emptyDraft(draftKey)
      if (isDictated) set({ voicePending: { bot, id } })
      return services.focusComposer()
    }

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
      requestIds.settle(bot)
    } catch (error) {
      if (signal.aborted) return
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
    return services.enqueueMessage(requestPath('bots', bot, 'messages'), {
      content,
      mode: 'interrupt',
      request_id,
      ...(reply_to && { reply_to }),
    })
  }

  /** True once the answer is safe on the device; the question's choices show it then. */
  async function answerQuestion(question: ChatMessage, content: string) {
    const { selected: bot } = app.get()
    if (!bot || get().sending) return false
    const slot = `question:${question.id}`
    set({ sending: true })
    try {
      await enqueue(bot, content, requestIds.idFor(slot, content, question.id), question.id)
      requestIds.settle(slot)
      return !signal.aborted
    } catch (error) {
      fail(error)
      return false
    } finally {
      set({ sending: false })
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

  /** In the phone layout a sent library message leads to its conversation. */
  function openMobileSentChat(bot: string) {
    if (!app.isPhone()) return
    services.blur()
    const view = composerView(app.get())
    set(({ mobileComposers }) => ({ mobileComposers: { ...mobileComposers, [view]: false } }))
    app.go({ section: 'bots', selected: bot }, 'push')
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
  }
}

/** A library message names what the user looks at: the open meeting, or the group of items. */
function withLibraryLinks(text: string, { section, referenceGroup, activeMeeting }: Place) {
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
