import type { LiveMeetingState } from '#bridge/contract.ts'
import { requestPath } from '#common/request-path.ts'
import type { Clock } from '../../clock.ts'
import { createLiveAttachments, type LiveFile } from './live-attachments.ts'
import { createLiveChat } from './live-chat.ts'
import { type LiveTranscriptCache, openLiveTranscriptCache } from './live-transcript-cache.ts'
import type { Api, Fetch } from './meeting-requests.ts'
import { createAnswerReading } from './read-answers.ts'
import { createRunActivity } from './run-activity.ts'

/** Questions can be asked, also while the connection is being mended. */
const answering: LiveMeetingState['status'][] = ['live', 'reconnecting', 'complete']

/** The bot that answers, and the services that it takes. */
export type Answerer = { bot: string; uploadUrl: string; runtimeUrl: string }

type Options = {
  /** The recording's. */
  id: string
  owner: string
  directory: string
  credentials: (refresh: boolean) => Promise<string>
  api: Api
  clock: Clock
  fetch: Fetch
  state: Readonly<LiveMeetingState>
  show: (change: Partial<LiveMeetingState>) => void
  hasSound: () => boolean
}

/** What was said in the meeting, and what its user asks about it. */
export function createLiveQuestions(options: Options) {
  const { id, owner, directory, api, state, show, hasSound } = options
  const attachments = createLiveAttachments(options)
  const activity = createRunActivity({ ...options, show: (activity) => show({ activity }) })
  const chat = createLiveChat({
    ...options,
    followRun: (run) =>
      activity.join(run, answerer && { owner, bot: answerer.bot, base: answerer.runtimeUrl }),
  })
  const reading = createAnswerReading(options)
  let answerer: Answerer | undefined
  let cache: LiveTranscriptCache | undefined
  /** Whether the service has done all it does with the recording: nothing here is needed any more then. */
  let processing: 'running' | 'checking' | 'over' = 'running'

  function transcript() {
    cache ??= openLiveTranscriptCache(directory)
    return cache
  }

  /** What is left is only kept for questions that may be asked again. */
  function tidy() {
    if (processing === 'over' && cache && !cache.hasPending()) cache.clear()
  }

  function acknowledge(requestId: string) {
    transcript().acknowledge(requestId)
    tidy()
  }

  return {
    answeredBy(next: Answerer) {
      answerer = next
    },
    takeTurn: (key: string, text: string, final: boolean) => transcript().update(key, text, final),

    async upload(file: LiveFile) {
      if (!answerer) throw new Error('Meeting chat unavailable')
      return attachments.upload(answerer, file)
    },

    async ask(content: string, requestId: string, attachmentIds: string[], platform: string) {
      const files = attachments.records(attachmentIds)
      const { status, error } = state
      if (!answering.includes(status)) throw new Error(error || 'Transcription is not ready')
      if (status !== 'complete' && !hasSound())
        throw new Error('Live audio has not arrived yet. Check recording audio and retry.')
      const text = content.trim() || (files.length > 0 ? 'Attached files' : '')
      return chat.ask({ content: text, requestId, attachments: files }, async () => {
        const snapshot = transcript().snapshot(requestId, answerer?.bot)
        const answer = await api(requestPath('recordings', id, 'live-question'), {
          body: {
            content: text,
            request_id: requestId,
            attachments: files,
            meeting_platform: platform,
            transcript_snapshot: { version: snapshot.version, text: snapshot.text },
          },
        })
        acknowledge(requestId)
        return answer
      })
    },

    /** For a question that the main window asks by itself. */
    snapshot(requestId: string, bot: string) {
      if (!answering.includes(state.status)) throw new Error('Live meeting unavailable')
      return transcript().snapshot(requestId, bot)
    },
    acknowledge,

    expectQuestions: chat.expectQuestions,
    refreshSoon: chat.refreshSoon,
    /** Its user sees what has been answered so far. */
    answersAreSeen() {
      if (answerer) reading.see(answerer.bot)
    },
    /** Asks whether the service still works on the recording, once its transcript is complete. */
    async checkProcessing() {
      if (state.status !== 'complete' || processing !== 'running') return
      processing = 'checking'
      // The next change of the recording looks again.
      const answer = await api(requestPath('recordings', id)).catch(() => undefined)
      processing = ['ready', 'canceled'].includes(Object(answer).status) ? 'over' : 'running'
      tidy()
    },
    stop() {
      chat.stop()
      activity.stop()
      reading.stop()
    },
  }
}
