import type { ReactElement } from 'react'
import { createBackend } from '#renderer/data/client/create-backend.ts'
import { DesktopBootError, WebBootError } from '#renderer/shell/gates/boot-error.tsx'
import { DeletionScreen } from '#renderer/shell/gates/deletion-screen.tsx'
import { LoadingScreen } from '#renderer/shell/gates/loading-screen.tsx'
import { BrowserSignIn } from '#renderer/shell/sign-in/browser-sign-in.tsx'
import { EmailCode } from '#renderer/shell/sign-in/email-code.tsx'
import { actionScreens } from './actions.tsx'
import { agendaScreens } from './agenda.tsx'
import { appScreens } from './apps.tsx'
import { botScreens } from './bots.tsx'
import { browserScreens } from './browser.tsx'
import { editorScreens } from './editors.tsx'
import { inviteScreens } from './invite.tsx'
import { kitScreens } from './kit.tsx'
import { libraryScreens } from './library.tsx'
import { messageScreens } from './messages.tsx'
import { onboardingScreens } from './onboarding.tsx'
import { overlayScreens } from './overlay.tsx'
import { peopleScreens } from './people.tsx'
import { phoneBrowserScreens } from './phone-browser.tsx'
import { playbackScreens } from './playback.tsx'
import { settingsScreens } from './settings.tsx'
import { transcriptScreens } from './transcript.tsx'
import { triggerScreens } from './triggers.tsx'
import { writingScreens } from './writing.tsx'

/** Sends every code and refuses every code that comes back. */
const client = createBackend('http://gallery.invalid', 'none', {
  global: {
    fetch: async (address) =>
      String(address).includes('/otp')
        ? Response.json({})
        : Response.json({ code: 403, msg: 'Token has expired or is invalid' }, { status: 403 }),
  },
})

const nothing = () => {}

/** Whole screens, each to be looked at alone. */
export const screens: Record<string, ReactElement> = {
  email: <EmailCode client={client} onSignedIn={nothing} onCodeChange={nothing} />,
  code: (
    <EmailCode
      client={client}
      initialCode={{ email: 'mira.lindqvist@example.com', sentAt: Date.now() - 20_000 }}
      onSignedIn={nothing}
      onCodeChange={nothing}
    />
  ),
  'browser-sign-in': <BrowserSignIn client={client} bridge={{ signIn: () => new Promise(nothing) }} />,
  'boot-error-desktop': (
    <DesktopBootError error={new TypeError('Failed to fetch')} busy={false} onRetry={nothing} />
  ),
  'boot-error-web': (
    <WebBootError
      error={new Error('Cannot connect to the Tandelo backend. Check that it is running and try again.')}
    />
  ),
  loading: <LoadingScreen />,
  deletion: <DeletionScreen onSignOut={nothing} />,
  ...actionScreens,
  ...agendaScreens,
  ...kitScreens,
  ...libraryScreens,
  ...messageScreens,
  ...editorScreens,
  ...botScreens,
  ...browserScreens,
  ...phoneBrowserScreens,
  ...appScreens,
  ...settingsScreens,
  ...onboardingScreens,
  ...overlayScreens,
  ...peopleScreens,
  ...playbackScreens,
  ...transcriptScreens,
  ...triggerScreens,
  ...writingScreens,
  ...inviteScreens,
}
