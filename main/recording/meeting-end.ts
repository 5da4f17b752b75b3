import { randomUUID } from 'node:crypto'
import { messageOf } from '#common/message-of.ts'
import type { DetectedCall } from './equipment/meeting-detection.ts'
import type { RecordingParts } from './recording-parts.ts'
import { endPromptOf } from './recording-state.ts'

const answerTime = 6_000
/** Where the question can't be shown, nobody answers it. */
const longestUnseen = 30_000
const signpostTime = 2_000

/** The question whether a meeting has ended, and the word that its notes are being written. */
export function createMeetingEnd(
  { state, controller, clock, update }: RecordingParts,
  stop: () => Promise<void>,
) {
  let endAnswerTime = () => {}
  let endSignpostTime = () => {}

  const isCapturing = () => controller.phase === 'recording' || controller.phase === 'paused'

  /** Asks as soon as there is something to ask. Whoever has paused the recording is busy with it, and isn't asked. */
  function followRecording() {
    const { following } = state
    if (following.phase !== 'ended') return
    if (!isCapturing()) state.following = { phase: 'none' }
    else if (controller.phase === 'paused') following.prompt = null
    else if (!following.prompt) {
      const id = randomUUID()
      following.prompt = { id, deadline: null }
      endAnswerTime = clock.after(longestUnseen, () => promptIsShown(id))
    }
  }

  /** The question is on screen: without an answer the recording stops. */
  function promptIsShown(id: string) {
    const prompt = endPromptOf(state)
    if (prompt?.id !== id || prompt.deadline !== null || !isCapturing()) return
    const owner = controller.session?.owner
    prompt.deadline = clock.uptime() + answerTime
    endAnswerTime()
    endAnswerTime = clock.after(answerTime, () => {
      if (endPromptOf(state) !== prompt || controller.session?.owner !== owner) return
      stop().catch((error) => {
        controller.error = messageOf(error)
        update()
      })
    })
    update()
  }

  function dropSignpost() {
    endSignpostTime()
    state.notesSignpost = null
  }

  return {
    dropSignpost,
    followRecording,
    promptIsShown,
    /** The call that is being recorded has ended. */
    ask(call: DetectedCall) {
      state.following = { phase: 'ended', call, prompt: null }
      followRecording()
      update()
    },
    /** Tells for a moment that the recording has ended. */
    raiseSignpost() {
      const { active } = controller
      if (!active) return
      dropSignpost()
      state.notesSignpost = { title: active.title, owner: active.owner }
      endSignpostTime = clock.after(signpostTime, () => {
        state.notesSignpost = null
        update()
      })
    },
  }
}

export type MeetingEnd = ReturnType<typeof createMeetingEnd>
