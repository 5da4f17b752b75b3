import type { LiveAttachmentUpload, LiveSnapshotRequest } from '#bridge/contract.ts'
import { isLongId } from '../is-long-id.ts'
import type { RecordingParts } from '../recording-parts.ts'
import { recordingSnapshot } from '../recording-snapshot.ts'

/**
 * What the overlay and the main window ask the meeting that runs. `tellUnsent` has a question that failed where nobody
 * sees it: its user has closed the overlay's chat, or the recording has ended, and the overlay with it.
 */
export function createLiveMeetingRequests(
  parts: RecordingParts,
  {
    isChatOpen,
    tellUnsent,
  }: { isChatOpen: () => boolean; tellUnsent: (content: string, recording: string) => void },
) {
  const { controller } = parts

  function require(id = parts.engine.liveMeeting?.id) {
    const { liveMeeting } = parts.engine
    if (!controller.session || !liveMeeting || liveMeeting.id !== id)
      throw new Error('Live meeting unavailable')
    return liveMeeting
  }

  return {
    async question(content: string, requestId: string, attachmentIds?: string[]) {
      const liveMeeting = require()
      const { detectedPlatform, platform } = recordingSnapshot(parts)
      liveMeeting.referenceSource = detectedPlatform ?? platform ?? 'desktop'
      const owner = controller.session?.owner
      try {
        return await liveMeeting.question(content, requestId, attachmentIds)
      } catch (error) {
        const isOver = controller.phase === 'stopping' || controller.active?.id !== liveMeeting.id
        const isSeen = !isOver && isChatOpen()
        if (!isSeen && controller.session?.owner === owner) tellUnsent(content, liveMeeting.id)
        throw error
      }
    },
    async upload({ meeting_id, id, name, mimeType, bytes }: LiveAttachmentUpload) {
      return require(meeting_id).uploadAttachment(id, name, mimeType, bytes)
    },
    async snapshot(request: LiveSnapshotRequest | undefined) {
      const liveMeeting = require(request?.id ?? '')
      const { request_id, bot_id, ack } = request ?? {}
      if (!isLongId(request_id) || !isLongId(bot_id)) throw new Error('Live meeting unavailable')
      if (!ack) return liveMeeting.snapshotForChat(request_id, bot_id)
      await liveMeeting.acknowledgeChat(request_id)
      return undefined
    },
    /** Whether a bot's new message answers what its user has asked about the meeting. */
    isAnswer(bot: string, message: string) {
      const { botId, state } = parts.engine.liveMeeting ?? {}
      // Until the meeting's chat is read again, it only knows that the bot is at work.
      return botId === bot && (state?.working || state?.replies.some(({ id }) => id === message)) === true
    },
  }
}

export type LiveMeetingRequests = ReturnType<typeof createLiveMeetingRequests>
