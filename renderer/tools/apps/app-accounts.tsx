/*
 * Draws the rows of an app's accounts from the page's store and hands each click back to the page,
 * which changes the store and so redraws the list. Managing an account swaps its status for a
 * remove button. While a removal runs, of one account or of the whole app, the buttons here are
 * disabled.
 */
import { Plus } from 'lucide-react'
import { useStore } from 'zustand'
import type { Plugin } from '#common/records/connected-apps.ts'
import { t } from '#renderer/data/texts.ts'
import { ManageButton } from '#renderer/kit/manage-button.tsx'
import { MobileAnimatedList } from '#renderer/kit/mobile-animated-list.tsx'
import { RemoveButton } from '#renderer/kit/remove-button.tsx'
import { Settled } from '#renderer/kit/settled.tsx'
import type { AppPage } from './app-page.ts'

/** The accounts that the user connected, and the way to another one. */
export function AppAccounts({ plugin, page }: { plugin: Plugin; page: AppPage }) {
  const { accounts, managingAccount, removingAccount, connecting } = useStore(page.store)
  // Only an explicit false rules out a second account; a plugin that leaves the field out takes
  // more. Slack never does, whatever its plugin says.
  const takesMore = plugin.supports_multiple_accounts !== false && plugin.slug !== 'slack'
  // Also true for "uninstall", which is no account's id: the buttons are then disabled, though no
  // single row shows as being removed.
  const isRemoving = Boolean(removingAccount)
  return (
    <section className="section">
      <h3 className="group-heading">{t('Accounts')}</h3>
      <MobileAnimatedList className="lines">
        {accounts.map(({ id, user_info }) => {
          const { email, name } = user_info ?? {}
          // An empty string falls through like a missing value: email "" and name "Ann" give Ann.
          // With neither, the row shows the id, but the button labels say "account".
          const label = email || name || 'account'
          const isManaged = managingAccount === id
          return (
            <div key={id} className="account">
              <span className="name">{email || name || id}</span>
              {isManaged ? (
                <RemoveButton
                  label={t('Remove {{v0}}', { v0: label })}
                  isRemoving={removingAccount === id}
                  disabled={isRemoving}
                  onClick={() => void page.removeAccount(id)}
                />
              ) : (
                <Settled>{t('Connected')}</Settled>
              )}
              <ManageButton
                title={t('Manage {{v0}}', { v0: label })}
                isManaging={isManaged}
                disabled={isRemoving}
                onClick={() => page.manage(isManaged ? null : id)}
              />
            </div>
          )
        })}
        {takesMore && (
          <button
            key="add"
            type="button"
            className="add-row"
            disabled={connecting || isRemoving}
            onClick={page.connect}
          >
            <Plus aria-hidden />
            {connecting ? t('Connecting…') : t('Add another account')}
          </button>
        )}
      </MobileAnimatedList>
    </section>
  )
}
