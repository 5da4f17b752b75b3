import { liveMeetingContent } from '#common/message-text/meeting-links.ts'
import type { Attachment } from '#common/records/attachment.ts'
import { requestPath } from '#common/request-path.ts'
import type { createRequestIds } from '#renderer/data/request-ids.ts'
import { t } from '#renderer/data/texts.ts'
import type { AttachmentDrafts } from './attachments/attachment-drafts.ts'
import type { Context } from './conversations.ts'
import type { ConversationsState } from './state.ts'

type Options = {
  attachments: AttachmentDrafts
  requestIds: ReturnType<typeof createRequestIds>
  refreshBot: (id: string) => Promise<void>
}

type LiveQuestion = {
  live: NonNullable<ConversationsState['liveSelection']>
  text: string
  draftKey: string
  restoreDraft: () => void
}

/** No other message can be sent meanwhile; the same question may be asked again. */
const timeoutMs = 60_000

/** Asks about the meeting that this computer transcribes right now; goes straight to the service. */
export function createLiveQuestions({ app, services, set }: Context, options: Options) {
  const { attachments, requestIds, refreshBot } = options
  const { account, desktop, fail } = app

  /** Whether this computer records another meeting by now, or none. */
  async function isOver(meeting: string) {
    const recording = await desktop?.recordingState?.().catch(() => undefined)
    return recording !== undefined && recording.live?.id !== meeting
  }

  return async function askLive({ live, text, draftKey, restoreDraft }: LiveQuestion) {
    const { bot, reference } = live
    const content = text.trim() || t('Attached files')
    const files = attachments.filesOf(draftKey)
    const fileIds = files.map(({ id }) => id)
    const id = requestIds.idFor(bot, content, reference.id, fileIds)
    const snapshotRequest = { id: reference.id, request_id: id, bot_id: bot }
    const message = {
      request_id: id,
      content: liveMeetingContent(reference, content),
      attachments: attachments.filesToSend(draftKey, bot),
    }

    /** What the question is about. */
    let subject: typeof live | null = live

    async function ask() {
      const snapshot = await desktop?.liveMeetingSnapshot?.(snapshotRequest).catch(async (error) => {
        // Nothing could be sent to the bot for as long as that stood in the composer.
        if (await isOver(reference.id)) subject = null
        throw error
      })
      await Promise.all(files.map(({ task }) => task))
      const uploaded = attachments.filesOf(draftKey).filter((file) => fileIds.includes(file.id))
      if (uploaded.some(({ status }) => status !== 'ready')) {
        throw new Error('Wait for attachments to finish uploading')
      }
      const question = {
        content,
        request_id: id,
        bot_id: bot,
        meeting_platform: reference.source,
        attachments: uploaded.map(wireFile),
        transcript_snapshot: { version: 1, text: snapshot?.text ?? '' },
      }
      await account.api(requestPath('recordings', reference.id, 'live-question'), 'POST', question, {
        timeoutMs,
      })
    }

    services.pinTranscript()
    set(({ drafts }) => ({ sending: true, drafts: { ...drafts, [draftKey]: '' }, liveSelection: null }))
    try {
      await services.outbox.showWhile(account.id ?? '', requestPath('bots', bot, 'messages'), message, ask)
    } catch (error) {
      set(({ liveSelection }) => ({ sending: false, liveSelection: liveSelection ?? subject }))
      restoreDraft()
      return fail(error)
    }
    // The question is accepted; without the mark the next one only repeats some of the transcript.
    desktop?.liveMeetingSnapshot?.({ ...snapshotRequest, ack: true }).catch(() => {})
    for (const file of fileIds) attachments.remove(draftKey, file)
    requestIds.settle(bot)
    await refreshBot(bot).catch(fail)
    set({ sending: false })
  }
}

function wireFile({ name, mimeType, size, path, workspace }: Attachment) {
  return { name, mimeType, size, path, workspace }
}
