import { randomUUID } from 'node:crypto'
import type { RecordingParts } from './recording-parts.ts'

const answerTime = 6_000
const signpostTime = 2_000

/** The question whether a meeting has ended, and the word that its notes are being written. */
export function createMeetingEnd(
  { state, controller, clock, update }: RecordingParts,
  stop: () => Promise<void>,
) {
  let endAnswerTime = () => {}
  let endSignpostTime = () => {}

  const isCapturing = () => controller.phase === 'recording' || controller.phase === 'paused'

  function clearPrompt() {
    endAnswerTime()
    state.endPrompt = null
  }

  function dropSignpost() {
    endSignpostTime()
    state.notesSignpost = null
  }

  return {
    clearPrompt,
    dropSignpost,
    ask() {
      clearPrompt()
      if (isCapturing()) state.endPrompt = { id: randomUUID(), deadline: null }
      update()
    },
    /** The question is on screen: without an answer the recording stops. */
    promptIsShown(id: string) {
      const prompt = state.endPrompt
      if (prompt?.id !== id || prompt.deadline !== null || !isCapturing()) return
      const owner = controller.session?.owner
      prompt.deadline = clock.now() + answerTime
      endAnswerTime = clock.after(answerTime, () => {
        if (state.endPrompt !== prompt || controller.session?.owner !== owner) return
        stop().catch((error) => {
          controller.error = String(error)
          update()
        })
      })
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
