/*
 * Chooses one view for the middle of the window from the app's state, with the composer after it
 * whichever view that is. The team section wins over an open new chat, which in turn wins over the
 * library; what is left gets the conversation.
 */
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { useApp } from '#renderer/shell/app/use-app.ts'
import { Composer } from './conversation/composer.tsx'
import { ConversationPane } from './conversation/conversation-pane.tsx'
import { LibraryPlace } from './library-place.tsx'
import { NewChatScreen } from './new-chat-screen.tsx'
import { TeamScreen } from './phone/team-screen.tsx'

/** The window's middle: the section that the user chose, or the new chat. */
export function MainArea() {
  const section = useApp((state) => state.section)
  const isNewChat = useApp(({ modal }) => modal === 'new')
  // Takes all three: pane, something selected and the bots section. Only in the phone layout does
  // it then make main inert, which keeps clicks and focus from everything inside, the composer
  // too.
  const isCovered = useApp(({ pane, selected }) => pane && Boolean(selected)) && section === 'bots'
  const mobile = usePhoneLayout()
  const inLibrary = section === 'meetings' || section === 'action-items'

  return (
    <main
      className={inLibrary ? 'conversation has-floating-composer' : 'conversation'}
      inert={mobile && isCovered}
    >
      {section === 'team' ? (
        <TeamScreen />
      ) : isNewChat ? (
        <NewChatScreen />
      ) : inLibrary ? (
        <LibraryPlace key={section} section={section} />
      ) : (
        <ConversationPane />
      )}
      <Composer />
    </main>
  )
}
