import { toast } from 'sonner'
import { app } from '#renderer/app/app.ts'
import { endWith } from '#renderer/app/watch.ts'
import { conversations } from '#renderer/conversations/conversations.ts'
import { eachAccount } from '#renderer/data/account.ts'
import { browserControl } from '#renderer/data/browser-control.ts'
import { BACKEND_CONNECTION_ERROR, supabase } from '#renderer/data/client.ts'
import { connectEvents, watchEvents } from '#renderer/data/events.ts'
import { forgetAccounts } from '#renderer/data/forget-account.ts'
import { ownSignOut } from '#renderer/data/own-sign-out.ts'
import { t } from '#renderer/data/texts.ts'
import { takeBackToast } from '#renderer/kit/take-back-toast.ts'
import { meetings } from '#renderer/meetings/meetings.ts'
import { settings } from '#renderer/settings/settings.ts'
import { firstRun } from './first-run.ts'
import { keepPlace } from './keep-place.ts'
import { offerBlockedPages } from './offer-blocked-pages.tsx'
import { signOut } from './sign-out.ts'

/** Begins what each account's features do by themselves. Ends with the returned function. */
export function followAccounts() {
  const endings = [
    forgetAccounts(),
    offerBlockedPages(),
    eachAccount(({ id, signal, session }) => {
      // First, because it decides whether the bots may be read.
      firstRun()
      keepPlace(app())
      conversations()
      meetings()
      settings()
      browserControl()
      const current = session()
      if (current) endWith(signal, connectEvents(supabase(), current))
      // That an outage lasts is told anew by whatever is read then.
      endWith(
        signal,
        watchEvents((event) => event === null && takeBackToast(t(BACKEND_CONNECTION_ERROR))),
      )
      // What was told to somebody is nobody else's business.
      endWith(signal, () => {
        toast.dismiss()
        if (id && !ownSignOut(id).read()) {
          toast.info(t('You’ll need to sign in again to use your Tandelo account.'))
        }
      })
      if (!id) return
      // Its user has signed out, and closed the page before that was done.
      if (ownSignOut(id).read() === 'begun') void signOut()
      // They have signed in since, maybe on another page of the web app.
      else ownSignOut(id).forget()
    }),
  ]
  return () => {
    for (const end of endings) end()
  }
}
