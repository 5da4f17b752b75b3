/*
 * Fills the window's middle with one place and the composer after it. The place follows from the
 * section and the modal, and it is the error boundary's key, so going elsewhere drops an error of
 * the place before. The composer stands outside the boundary and stays mounted through these
 * changes.
 */
import { useApp } from '#renderer/app/app.ts'
import { Composer } from '#renderer/conversations/composer/composer.tsx'
import { ConversationPane } from '#renderer/conversations/conversation/conversation-pane.tsx'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { ErrorBoundary } from '#renderer/kit/error-boundary.tsx'
import { codeOnDemand, OnDemand, useSoon } from '#renderer/kit/on-demand.tsx'
import { LibraryPlace } from './library-place.tsx'
import { NewChatScreen } from './new-chat-screen.tsx'

const team = codeOnDemand(() => import('./phone/team-screen.tsx'))

/** The window's middle: the section that the user chose, or the new chat. */
export function MainArea() {
  const section = useApp((state) => state.section)
  const isNewChat = useApp(({ modal }) => modal === 'new')
  // A pane covers the conversation only in the bots section and with a bot selected. On a phone
  // everything in main is then inert, out of reach of focus and taps.
  const isCovered = useApp(({ pane, selected }) => pane && Boolean(selected)) && section === 'bots'
  const mobile = usePhoneLayout()
  // A new chat over "meetings" gives "new", but over "team" the place stays "team".
  const place = isNewChat && section !== 'team' ? 'new' : section
  // Asks the section, not the place, so a new chat begun in the library keeps the floating
  // composer's class.
  const inLibrary = section === 'meetings' || section === 'action-items'

  // On a phone the list is one tap away.
  useSoon(team, mobile)

  return (
    <main
      className={inLibrary ? 'conversation has-floating-composer' : 'conversation'}
      inert={mobile && isCovered}
    >
      <ErrorBoundary key={place}>
        {place === 'team' ? (
          <OnDemand code={team}>{({ TeamScreen }) => <TeamScreen />}</OnDemand>
        ) : place === 'new' ? (
          <NewChatScreen />
        ) : place === 'meetings' || place === 'action-items' ? (
          <LibraryPlace section={place} />
        ) : (
          <ConversationPane />
        )}
      </ErrorBoundary>
      <Composer />
    </main>
  )
}
