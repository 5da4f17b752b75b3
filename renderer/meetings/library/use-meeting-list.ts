import { useMemo } from 'react'
import { ofType, useLiveUpdates, whileSeen } from '#renderer/data/events.ts'
import { library } from '#renderer/data/library.ts'
import { useLibraryResource } from '#renderer/data/library-cache.ts'
import { useLiveRecording } from '#renderer/data/live-recording.ts'
import { useDirectory } from '../people/use-directory.ts'
import { listMeetings } from './meeting-list.ts'

const changesLibrary = whileSeen(ofType('meetings', 'action-items', 'runs', 'recordings'))

/** Every meeting of the library, and who was in them. */
export function useMeetingList() {
  const saved = useLibraryResource(library.meetings)
  const recordings = useLibraryResource(library.recordings)
  const { people } = useDirectory()
  const computer = useLiveRecording()
  const pending = computer?.pending
  const sending = computer?.sending
  const running = computer?.live?.id
  useLiveUpdates(() => Promise.all([saved.refresh(), recordings.refresh()]), changesLibrary)
  const meetings = useMemo(
    () =>
      listMeetings({
        meetings: saved.data ?? [],
        recordings: recordings.data ?? [],
        pending: pending ?? [],
        sending: sending ?? [],
        running,
      }),
    [saved.data, recordings.data, pending, sending, running],
  )
  return {
    meetings,
    directory: people,
    loading: saved.loading,
    error: saved.error,
    refresh: saved.refresh,
  }
}
