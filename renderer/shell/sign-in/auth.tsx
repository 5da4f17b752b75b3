import { useState } from 'react'
import { supabase } from '#renderer/data/client.ts'
import { desktop } from '#renderer/data/desktop.ts'
import { BrowserSignIn } from './browser-sign-in.tsx'
import { EmailCode } from './email-code.tsx'
import { readPendingCode, savePendingCode } from './pending-code.ts'

/** What someone sees who isn't signed in. The new session reaches the app through the hosted backend's client. */
export function Auth() {
  const [initialCode] = useState(readPendingCode)
  if (desktop) return <BrowserSignIn bridge={desktop} client={supabase()} />
  return (
    <EmailCode
      client={supabase()}
      initialCode={initialCode}
      onCodeChange={savePendingCode}
      onSignedIn={() => savePendingCode()}
    />
  )
}
