import type { ChatMessage } from '#common/records/chat-message.ts'
import type { Job } from '#common/records/job.ts'
import type { LiveMeetingReference } from '#common/records/references.ts'
import type { Run } from '#common/records/run.ts'
import type { Place } from '#renderer/app/place.ts'
import type { ComposerPicker } from './composer/composer-menu.ts'

export type ConversationsState = {
  /** Of the selected bot. */
  runs: readonly Run[]
  /** Null until they are read. */
  jobs: readonly Job[] | null
  /** What is written and not sent yet, by bot; the library has one text for all of it, and the new chat its own. */
  drafts: Readonly<Record<string, string>>
  reply: ChatMessage | null
  /** The user has marked the open conversation as unread, to come back to it. */
  staysUnread: boolean
  /** The meeting in progress that the next message asks about. */
  liveSelection: { bot: string; reference: LiveMeetingReference } | null
  sending: boolean
  /** The message that the bot is about to answer. */
  typingSubmission: { bot: string; id: string | undefined; created_at: string } | null
  /** Whether something is being dictated, by bot. */
  voiceBusy: Readonly<Record<string, boolean>>
  picker: ComposerPicker | null
  libraryRecipient: string | null
  /** Where a group's dialog has the composer. */
  groupComposer: HTMLElement | null
  /** Whether the phone's composer is open, by composer view. */
  mobileComposers: Readonly<Record<string, boolean>>
}

export const firstState: ConversationsState = {
  runs: [],
  jobs: null,
  drafts: {},
  reply: null,
  staysUnread: false,
  liveSelection: null,
  sending: false,
  typingSubmission: null,
  voiceBusy: {},
  picker: null,
  libraryRecipient: null,
  groupComposer: null,
  mobileComposers: {},
}

/** Where the composer writes to a recipient of the user's choice instead of one open conversation. */
export function isInLibrary({ section, referenceGroup }: Pick<Place, 'section' | 'referenceGroup'>) {
  return Boolean(referenceGroup) || section !== 'bots'
}

/** Under which key the composer's text is kept. */
export function draftKeyOf(place: Pick<Place, 'section' | 'referenceGroup' | 'selected'>) {
  return isInLibrary(place) ? 'library' : (place.selected ?? '')
}

/** The meetings and the actions share one phone composer. */
export function composerView({ section }: Pick<Place, 'section'>) {
  return section === 'meetings' || section === 'action-items' ? 'library' : section
}
