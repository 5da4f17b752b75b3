import { statusOf } from '#common/answer-error.ts'
import type { Meeting } from '#common/records/meeting.ts'
import { requestPath } from '#common/request-path.ts'
import type { App } from '#renderer/app/app.ts'
import { library } from '#renderer/data/library.ts'
import { peekLibrary, removeLibraryItem } from '#renderer/data/library-cache.ts'
import { t } from '#renderer/data/texts.ts'
import { timeLimits } from '#renderer/data/time-limits.ts'

/** Removes meetings: gone at once, and back in their place when the service refuses. */
export function createMeetingRemoval({ account, desktop, get, set }: App) {
  const { api } = account

  async function removeAtService(id: string) {
    const path = requestPath('meetings', id)
    try {
      await api(path, 'DELETE', undefined, { timeoutMs: timeLimits.setting })
    } catch (error) {
      // A request without an answer may have arrived.
      const isGone = await api(path).then(
        () => false,
        (reason) => statusOf(reason) === 404,
      )
      if (!isGone) throw error
    }
  }

  /** What this computer still holds of a meeting would bring it back with the next upload. */
  async function isOnThisComputer({ id, local }: Meeting) {
    const computer = local ? undefined : await desktop?.recordingState?.().catch(() => undefined)
    if (!computer) return local === true
    const { live, sending, pending } = computer
    return live?.id === id || sending.includes(id) || pending.some((recording) => recording.id === id)
  }

  /** `settled` resolves once what was typed in the meeting has been saved. */
  return async function removeMeeting(meeting: Meeting, settled: (id: string) => Promise<void>) {
    const { id } = meeting
    const actions = peekLibrary(library.actions)?.filter(({ meeting_id }) => meeting_id === id) ?? []
    const removals = [
      removeLibraryItem(library.recordings, id),
      removeLibraryItem(library.meetings, id),
      ...actions.map((action) => removeLibraryItem(library.actions, action.id)),
    ]
    if (get().meetingTarget?.id === id) set({ meetingTarget: null })
    try {
      // The editors have gone with the meeting, and have handed over what they still held.
      await Promise.resolve()
      await settled(id)
      if (await isOnThisComputer(meeting)) {
        if (!desktop?.removeRecording) throw new Error(t('Restart the app to remove this local recording.'))
        await desktop.removeRecording(id)
      }
      if (!meeting.local) await removeAtService(id)
      for (const removal of removals) removal.commit()
    } catch (error) {
      for (const restore of removals) restore()
      throw error
    }
  }
}
