import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { type App, app } from '#renderer/app/app.ts'
import type { Section } from '#renderer/app/place.ts'
import { watch } from '#renderer/app/watch.ts'
import { perAccount } from '#renderer/data/account.ts'
import { createActionChanges } from './actions/action-changes.ts'
import { createAgenda } from './agenda/agenda.ts'
import { createMeetingChanges } from './detail/changes.ts'
import { followService } from './follow-service.ts'
import { createMeetingRemoval } from './library/remove-meeting.ts'
import { createDirectory } from './people/directory.ts'
import { saveLeftTexts } from './save-left-texts.ts'

export type MeetingsState = {
  /** The phone's search in the meetings or actions. */
  isSearching: boolean
  search: string
  /** Whether the section on screen has anything to ask about. */
  content: { section: Section; available: boolean } | null
  /** What the user is asked to allow before a recording. */
  recordingPermissions: 'start' | 'setup' | null
}

const firstState: MeetingsState = {
  isSearching: false,
  search: '',
  content: null,
  recordingPermissions: null,
}

/** The user's meetings and the actions from them. */
export function createMeetings(app: App) {
  const store = createStore<MeetingsState>(() => firstState)
  const set = store.setState

  function closeSearch() {
    set({ isSearching: false, search: '' })
  }

  /** The Meetings screen tells whether there is anything to ask about. */
  function setContent(available: boolean) {
    set({ content: { section: app.get().section, available } })
  }

  return {
    app,
    store,
    get: store.getState,
    set,
    closeSearch,
    setContent,
    directory: createDirectory(app),
    actions: createActionChanges(app),
    agenda: createAgenda(app),
    changes: createMeetingChanges(app),
    removal: createMeetingRemoval(app),
  }
}

export type Meetings = ReturnType<typeof createMeetings>

/** A place forgets what was searched in the one before. */
function followPlace({ app, closeSearch }: Meetings) {
  const place = () => [app.get().section, app.get().activeMeeting?.id]
  watch([app.store], app.account.signal, place, closeSearch)
}

/** The meetings of whoever is signed in now. */
export const meetings = perAccount(
  () => createMeetings(app()),
  (made) => {
    followPlace(made)
    followService(made.app)
    saveLeftTexts(made)
    if (made.app.account.id) made.actions.createLeft()
  },
)

/** Renders again when the selected part of the meetings' state changes. */
export function useMeetings<Part>(select: (state: MeetingsState) => Part): Part {
  return useStore(meetings().store, select)
}
