import { lazy, Suspense } from 'react'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { useApp } from '#renderer/shell/app/use-app.ts'
import { LibraryPlace } from './library-place.tsx'
import { NewChatScreen } from './new-chat-screen.tsx'

const ConversationPane = lazy(() => import('./conversation/conversation-pane.tsx'))
const Composer = lazy(async () => ({
  default: (await import('./conversation/composer.tsx')).Composer,
}))
const TeamScreen = lazy(() => import('./phone/team-screen.tsx'))

/** The window's middle: the section that the user chose, or the new chat. */
export function MainArea() {
  const section = useApp((state) => state.section)
  const isNewChat = useApp(({ modal }) => modal === 'new')
  const isCovered = useApp(({ pane, selected }) => pane && Boolean(selected)) && section === 'bots'
  const mobile = usePhoneLayout()
  const inLibrary = section === 'meetings' || section === 'action-items'

  return (
    <main
      className={inLibrary ? 'conversation has-floating-composer' : 'conversation'}
      inert={mobile && isCovered}
    >
      <Suspense>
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
      </Suspense>
    </main>
  )
}
