import { listText } from '#common/list-text.ts'
import { withMeetingReference } from '#common/message-text/meeting-links.ts'
import { groupLabel } from '#common/message-text/reference-groups.ts'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { requestPath } from '#common/request-path.ts'
import type { Place } from '#renderer/app/place.ts'
import { findMainBot } from '#renderer/data/bots.ts'
import { messageSendErrorMessage } from '#renderer/data/error-message.ts'
import { botOfPath, type MessageBody, type OutboxEntry } from '#renderer/data/outbox.ts'
import { createRequestIds } from '#renderer/data/request-ids.ts'
import { getLocale, t } from '#renderer/data/texts.ts'
import { takeBackToast } from '#renderer/kit/take-back-toast.ts'
import type { AttachmentDrafts } from './attachments/attachment-drafts.ts'
import { isWriting } from './composer-handle.ts'
import type { createConversationRefresh } from './conversation-refresh.ts'
import type { Context } from './conversations.ts'
import { joinLines } from './join-lines.ts'
import { createLiveQuestions } from './live-questions.ts'
import { draftKeyOf, isInLibrary } from './state.ts'

type Options = {
  attachments: AttachmentDrafts
  refreshBot: ReturnType<typeof createConversationRefresh>['refreshBot']
}

/** Where the user writes, and what they answer. */
type Desk = { place: Place; reply: ChatMessage | null }

type Letter = {
  /** Whose conversation the composer belongs to. */
  bot: string
  reply: ChatMessage | null
  recipients: string[]
  content: string
  draftKey: string
  fromLibrary: boolean
}

/** Turns what the user composed into messages on their way. */
export function createSending(context: Context, { attachments, refreshBot }: Options) {
  const { app, services, get, set, setDraft, openMobileComposer } = context
  const { bots, fail, showError, showSuccess } = app
  const { signal } = app.account
  const requestIds = createRequestIds()
  /** What was sent from the library; its composer tells what became of it. */
  const librarySends = new Set<string>()

  const askLive = createLiveQuestions(context, { attachments, requestIds, refreshBot })
  const nameOf = (id: string) => bots.find(id)?.name ?? ''

  const desk = (): Desk => ({ place: app.get(), reply: get().reply })

  const isOnView = (bot: string, draftKey: string) =>
    app.get().selected === bot && draftKeyOf(app.get()) === draftKey

  const isListed = (id: string) => services.outbox.getSnapshot().some((entry) => entry.id === id)

  /** A message whose files the device couldn't take comes first. */
  const isHeldUp = (bot: string) =>
    services.outbox.getSnapshot().some(({ state, path }) => state === 'refused' && botOfPath(path) === bot)

  /** Puts a refused text back where it was written, before what has been typed there since. */
  function restoreDraft(key: string, text: string) {
    setDraft(key, joinLines(text, get().drafts[key]))
  }

  function restoreFiles(bot: string, key: string, { attachments: files = [] }: MessageBody) {
    const restored = files.map(
      ({ blob, name, mimeType }) => new File(blob ? [blob] : [], name, { type: mimeType }),
    )
    attachments.add(bot, restored, key)
  }

  /** Sends the draft. Every outcome shows in the composer, the transcript and toasts. */
  async function send(from?: Desk) {
    const { place, reply } = from ?? desk()
    const { sending, liveSelection, drafts } = get()
    const { selected: bot } = place
    const draftKey = draftKeyOf(place)
    const text = drafts[draftKey] ?? ''
    if (!bot || sending || isHeldUp(bot)) return
    if (!text.trim() && !attachments.filesOf(draftKey).length) return
    if (!from) services.focusComposer()

    const fromLibrary = isInLibrary(place)
    const live = !fromLibrary && liveSelection?.bot === bot ? liveSelection : null
    if (live && app.desktop?.liveMeetingSnapshot) {
      return askLive({ live, text, draftKey, restoreDraft: () => restoreDraft(draftKey, text) })
    }

    const content = fromLibrary ? withLibraryLinks(text, place) : text
    const mentioned = mentionedBots(content)
    const mainBot = findMainBot(bots.get().list)?.id ?? bot
    const recipients = fromLibrary ? (mentioned.length ? mentioned : [mainBot]) : [bot, ...mentioned]
    if (fromLibrary || mentioned.length) {
      if (!recipients.every((id) => bots.find(id)?.hidden === false)) {
        return showError(t('A mentioned bot is no longer available.'))
      }
      if (recipients.some(isHeldUp)) return showError(t('Wait for pending messages to finish.'))
    }
    return post({ bot, reply, recipients: [...new Set(recipients)], content, draftKey, fromLibrary })
  }

  /** What was dictated joins the draft of where it was said, and stays there if that can't be sent. */
  async function takeDictation(bot: string, transcript: string, isToSend: boolean, from: Desk) {
    const draftKey = draftKeyOf(from.place)
    const written = get().drafts[draftKey]?.trim()
    setDraft(draftKey, [written, transcript].filter(Boolean).join(' '))
    if (isOnView(bot, draftKey) && !isWriting()) services.focusComposer()
    if (isToSend) await send(from)
  }

  /** One message to one bot or to several, each with its own copy of the files. */
  async function post({ bot, reply, recipients, content, draftKey, fromLibrary }: Letter) {
    const answered = fromLibrary ? null : reply
    const isCopied = fromLibrary || recipients.length > 1
    const fileIds = attachments.filesOf(draftKey).map(({ id }) => id)
    const signatureFor = (recipient: string) => [content, recipient === bot && answered?.id, fileIds]
    const messages = recipients.map((recipient) => {
      const replyTo = recipient === bot ? (answered?.id ?? null) : null
      const files = attachments.filesToSend(draftKey, recipient)
      const request_id = requestIds.idFor(recipient, ...signatureFor(recipient))
      // The same words written again right away are another message.
      requestIds.settle(recipient)
      return {
        recipient,
        content: content || t('Attached files'),
        request_id,
        ...(replyTo && { reply_to: replyTo }),
        ...(files.length > 0 && { attachments: files }),
      }
    })

    if (fromLibrary) for (const { request_id } of messages) librarySends.add(request_id)
    else if (isOnView(bot, draftKey)) {
      app.set({ exchangePeer: null, messageTarget: null })
      services.pinTranscript()
    }
    set(({ drafts, reply: chosen }) => ({
      drafts: { ...drafts, [draftKey]: '' },
      reply: chosen === reply ? null : chosen,
    }))
    if (isCopied) set({ libraryRecipient: null })
    attachments.clear(draftKey)

    const outcomes = await Promise.allSettled(messages.map(enqueue))
    if (signal.aborted) return
    const stored = recipients.filter((_, index) => outcomes[index]?.status === 'fulfilled')
    const refused = recipients.filter((recipient) => !stored.includes(recipient))
    if (isCopied) tellRecipients(stored, refused)
    else if (refused.length) {
      const [outcome] = outcomes
      showError(t(messageSendErrorMessage(outcome?.status === 'rejected' && outcome.reason)))
    } else if (!fileIds.length) {
      set({ typingSubmission: { bot, id: messages[0]?.request_id, created_at: new Date().toISOString() } })
    }

    // Files that the device can't take stay with their message in the conversation.
    const lost = messages.find(
      ({ recipient, request_id }) => refused.includes(recipient) && !isListed(request_id),
    )
    if (lost) {
      // While anybody is missing, all keep their ids: the repeat then counts once for those who have it.
      for (const { recipient, request_id } of messages) {
        requestIds.restore(recipient, request_id, ...signatureFor(recipient))
      }
      restoreFiles(bot, draftKey, lost)
      restoreDraft(draftKey, content)
      if (answered && app.get().selected === bot && !get().reply) set({ reply: answered })
      return
    }
    if (fromLibrary && !refused.length && recipients[0]) openMobileSentChat(recipients[0])
  }

  /** What was told last of somebody who hasn't got their copy. */
  let refusal = ''

  function tellRecipients(stored: string[], refused: string[]) {
    const names = (ids: string[]) => listText(ids.map(nameOf), getLocale())
    if (stored.length) showSuccess(t('Message sent to {{v0}}', { v0: names(stored) }))
    // This was the repeat.
    takeBackToast(refusal)
    if (!refused.length) return
    refusal = t('Could not send to {{v0}}. Retry your message.', { v0: names(refused) })
    showError(refusal)
  }

  /** Takes a message that can't be sent as it is back into the composer. */
  function takeBack({ id, body }: OutboxEntry, reply: ChatMessage | undefined) {
    const place = app.get()
    const draftKey = draftKeyOf(place)
    if (!place.selected) return
    services.outbox.discard(id)
    restoreFiles(place.selected, draftKey, body)
    restoreDraft(draftKey, body.content === t('Attached files') ? '' : (body.content ?? ''))
    set({ reply: reply ?? null })
    services.focusComposer()
  }

  /** Takes note of the bot's beginning to answer the message that was just sent. */
  function follow(typingSince: string | undefined) {
    const { typingSubmission } = get()
    if (!typingSubmission || !typingSince) return
    if (Date.parse(typingSince) >= Date.parse(typingSubmission.created_at)) set({ typingSubmission: null })
  }

  function enqueue({ recipient, ...message }: MessageBody & { recipient: string }) {
    const path = requestPath('bots', recipient, 'messages')
    // Whoever writes has come back.
    set({ staysUnread: false })
    return services.enqueueMessage(path, { ...message, mode: 'interrupt' })
  }

  /** True once the answer is safe on the device; the question's choices show it then. */
  async function answerQuestion(question: ChatMessage, content: string) {
    const { selected: bot } = app.get()
    if (!bot || get().sending) return false
    const slot = `question:${question.id}`
    set({ sending: true })
    try {
      const request_id = requestIds.idFor(slot, content, question.id)
      await enqueue({ recipient: bot, content, request_id, reply_to: question.id })
      requestIds.settle(slot)
      // Whoever was about to write an answer has chosen one instead.
      set(({ reply }) => ({ reply: reply?.id === question.id ? null : reply }))
      return !signal.aborted
    } catch (error) {
      fail(error)
      return false
    } finally {
      set({ sending: false })
    }
  }

  /** In the phone layout a sent library message leads to its conversation. */
  function openMobileSentChat(bot: string) {
    if (!app.isPhone()) return
    services.blur()
    openMobileComposer(false)
    app.go({ section: 'bots', selected: bot }, 'push')
  }

  return {
    desk,
    send,
    takeDictation,
    answerQuestion,
    takeBack,
    follow,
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
function mentionedBots(text: string) {
  return [...text.matchAll(/\[[^\]]+\]\(bot:([^?\s)]+)\)/g)].flatMap(([, id]) => (id ? [id] : []))
}
