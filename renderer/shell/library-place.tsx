/*
 * Shows the library's meetings or actions and ties their rows to the references in the composer's
 * draft. The draft's text is the one source: useComposerReferences() derives from it what is
 * referred to, and toggleReference() asks the composer's handle to add or remove a reference
 * rather than keep a list of its own. The code of either screen is fetched on demand, with a
 * placeholder meanwhile.
 */
import { useMemo } from 'react'
import { flushSync } from 'react-dom'
import { splitReferences } from '#common/message-text/references.ts'
import type { Reference } from '#common/records/references.ts'
import { app, useApp } from '#renderer/app/app.ts'
import { composer } from '#renderer/conversations/composer-handle.ts'
import { conversations, useConversations } from '#renderer/conversations/conversations.ts'
import { draftKeyOf } from '#renderer/conversations/state.ts'
import { t } from '#renderer/data/texts.ts'
import { NoContent } from '#renderer/kit/no-content.tsx'
import { codeOnDemand, OnDemand } from '#renderer/kit/on-demand.tsx'
import type { ComposerReferences, LibraryScreenProps } from '#renderer/meetings/library/library-screen.ts'

const meetings = codeOnDemand(() => import('#renderer/meetings/library/meetings.tsx'))
const actions = codeOnDemand(() => import('#renderer/meetings/actions/actions.tsx'))

type LibraryPlaceProps = Pick<LibraryScreenProps, 'group'> & { section: 'meetings' | 'action-items' }

/** The user's meetings or actions, beside the composer that can ask about each of them. */
export function LibraryPlace({ section, group }: LibraryPlaceProps) {
  const references = useComposerReferences()
  const waiting = <NoContent waitingFor={t('Loading content')} />
  return section === 'meetings' ? (
    <OnDemand code={meetings} waiting={waiting}>
      {({ Meetings }) => <Meetings references={references} group={group} />}
    </OnDemand>
  ) : (
    <OnDemand code={actions} waiting={waiting}>
      {({ Actions }) => <Actions references={references} group={group} />}
    </OnDemand>
  )
}

function useComposerReferences(): ComposerReferences {
  const draftKey = useApp(draftKeyOf)
  const bot = useApp(({ selected }) => selected)
  // Typing changes nothing here, unless it changes what is referred to.
  const written = useConversations(({ drafts }) => referredTo(drafts[draftKey]).join(' '))
  // Without a bot, during sending, or while this bot's voice is busy, toggle is undefined and the
  // rows can't change the draft.
  const canRefer = useConversations(({ sending, voiceBusy }) => bot !== null && !sending && !voiceBusy[bot])
  // written is one string, such as "meeting:launch meeting:budget". Equal references make equal
  // strings, so the object stays the same from one keystroke to the next.
  return useMemo(() => {
    // This relies on ids without spaces. An empty string splits into one empty entry, which no
    // kind:id equals, so nothing counts as present.
    const present = new Set(written.split(' '))
    const has = (kind: Reference['kind'], id: string) => present.has(`${kind}:${id}`)
    return { has, toggle: canRefer ? toggleReference : undefined }
  }, [written, canRefer])
}

const referredTo = (draft = '') => splitReferences(draft).references.map(({ kind, id }) => `${kind}:${id}`)

/** Always the same function: a reference draws only its own row anew. */
function toggleReference(reference: Reference) {
  // Read at the call, since a function that never changes can't carry the current draft.
  const draft = conversations().get().drafts[draftKeyOf(app().get())]
  const isPresent = referredTo(draft).includes(`${reference.kind}:${reference.id}`)
  if (isPresent) return composer.current?.removeReference(reference)
  // The phone keeps the composer out of sight, where it can't take the focus.
  if (app().isPhone()) flushSync(() => conversations().openMobileComposer(true))
  // flushSync has rendered the opened composer by now, so it can take the focus within the same
  // tap. Without a composer on the page nothing happens.
  composer.current?.addReference(reference)
}
