import { app } from '#renderer/app/app.ts'
import { perAccount } from '#renderer/data/account.ts'
import { signOut } from '#renderer/data/client.ts'
import { createAccountDeletion } from '#renderer/settings/account-deletion.ts'
import { firstRun } from './first-run.ts'

/** Deletes whoever is signed in now. */
export const accountDeletion = perAccount((account) => {
  const { bots, desktop } = app()
  return createAccountDeletion({
    account,
    isPaused: firstRun().readDeletion,
    onBusyChange(isBusy) {
      bots.setLeaving(isBusy)
      // Whoever couldn't be told whether the account is going hears of it when the service is back.
      if (!isBusy) bots.refresh().catch(() => {})
    },
    async onDeleted() {
      desktop?.closeBrowser?.().catch(() => {})
      await signOut()
    },
  })
})
