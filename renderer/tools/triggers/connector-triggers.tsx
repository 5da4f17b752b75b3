/*
 * Lists what can trigger bots in one app, with a row for each source and account. The slug selects
 * the sources, useTriggerRouting supplies the routes and bots and saves changes, and selectTrigger
 * finds each row's part by service and account id. Several accounts are folded into groups with a
 * count of working triggers; otherwise the rows stand alone. A destination marks one row, and
 * after rendering an effect opens its group and focuses it.
 */
import { ChevronDown } from 'lucide-react'
import { useLayoutEffect, useMemo, useRef } from 'react'
import type { Bot } from '#common/records/bot.ts'
import type { ConnectedAccount } from '#common/records/connected-apps.ts'
import type { ReturnedConnector } from '#renderer/app/place.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { Failure } from '#renderer/kit/failure.tsx'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { connectedAccountName } from './connected-account-name.ts'
import { selectTrigger } from './trigger-routing.ts'
import { TriggerSource } from './trigger-source.tsx'
import { sources, type TriggerSourceEntry } from './trigger-sources.ts'
import { useTriggerRouting } from './use-trigger-routing.ts'
import './connector-triggers.css'

type ConnectorTriggersProps = {
  /** The app's. */
  slug: string
  /**
   * With none, the rows are still shown but unavailable, above a note that asks for an account.
   * One account shows its rows directly, two or more are grouped.
   */
  accounts: ConnectedAccount[]
  /**
   * Rows appear only when both the accounts and the routing have loaded.
   */
  accountsLoading: boolean
  /** One of them is being removed. */
  accountBusy: boolean
  /** The trigger that a job leads to. Another object leads there again. */
  destination?: ReturnedConnector
}

/** What happens in an app's accounts that wakes bots. */
export function ConnectorTriggers({
  slug,
  accounts,
  accountsLoading,
  accountBusy,
  destination,
}: ConnectorTriggersProps) {
  useLocale()
  const own = sources[slug]
  const { state, refresh, save } = useTriggerRouting(accounts, Boolean(own))
  // Oldest first. toSorted makes a new array, so the one in the state keeps its order.
  const bots = useMemo(() => state.bots.toSorted((one, other) => madeAt(one) - madeAt(other)), [state.bots])
  const isLoading = state.isLoading || accountsLoading
  const section = useRef<HTMLElement>(null)
  // Joined into a string so that the effect compares contents: a new array with the ids 'a' and
  // 'b' is again 'a,b' and doesn't move the focus.
  const ids = accounts.map(({ id }) => id).join()

  // biome-ignore lint/correctness/useExhaustiveDependencies: with other accounts, its row may have come.
  useLayoutEffect(() => {
    // While loading there are no rows, so this finds nothing; the effect runs again once isLoading
    // changes.
    const row = section.current?.querySelector<HTMLElement>('.trigger-source[data-destination]')
    const group = row?.closest('details')
    // Must come before the next two steps: what lies in a closed details element can't be scrolled
    // to or focused.
    if (group) group.open = true
    row?.scrollIntoView({ block: 'nearest' })
    // The line above has already scrolled as little as needed, and focusing must not scroll
    // further.
    row?.focus({ preventScroll: true })
  }, [destination, isLoading, ids])

  // Stands below the hooks because React needs the same hooks in each render, also for an app
  // without sources.
  if (!own) return null

  const row = (source: TriggerSourceEntry, account?: ConnectedAccount) => {
    // Without an account the id is empty. Such a row is unavailable, so it serves for display.
    const key = { service: source.service, connected_account_id: account?.id ?? '' }
    return (
      <TriggerSource
        key={`${key.connected_account_id} ${key.service}`}
        account={account}
        source={source}
        trigger={selectTrigger(state, key)}
        bots={bots}
        unavailable={!account || Boolean(state.error) || accountBusy}
        isDestination={
          Boolean(account) &&
          destination?.accountId === account?.id &&
          destination?.service === source.service
        }
        save={(changes) => save(key, changes)}
      />
    )
  }

  return (
    <section ref={section} className="section connector-triggers" aria-label={t('Triggers')}>
      <h3 className="group-heading">{t('Triggers')}</h3>
      {!isLoading && state.error && (
        <Failure retry={t('Try again')} onRetry={refresh}>
          {state.error}
        </Failure>
      )}
      <div className="lines">
        {isLoading ? (
          <p className="note">
            <LoadingSpinner label={t('Loading triggers')} size={14} />
          </p>
        ) : accounts.length > 1 ? (
          accounts.map((account, index) => (
            <details key={account.id} className="account-triggers" open={index === 0}>
              <summary>
                <span className="name">{connectedAccountName(account)}</span>
                <span className="count">
                  {countText(own, (source) => {
                    const key = { service: source.service, connected_account_id: account.id }
                    const { route, isOn } = selectTrigger(state, key)
                    // Being switched on isn't enough to count as enabled: the route must be
                    // active, without an error and not losing its account, and the account itself
                    // must be active. Of two sources that are on, one with a route error gives "2
                    // triggers, 1 enabled".
                    const works = route?.status === 'active' && !route.error && !route.removing_account
                    return isOn && works && account.status === 'ACTIVE'
                  })}
                </span>
                <ChevronDown aria-hidden />
              </summary>
              {own.map((source) => row(source, account))}
            </details>
          ))
        ) : (
          own.map((source) => row(source, accounts[0]))
        )}
        {!isLoading && !accounts.length && (
          <p className="note">{t('Connect an account to add a trigger.')}</p>
        )}
      </div>
    </section>
  )
}

/** "2 triggers, 1 enabled" */
function countText(own: TriggerSourceEntry[], isEnabled: (source: TriggerSourceEntry) => boolean) {
  // Only exactly one takes the singular.
  const all = `${own.length} ${own.length === 1 ? t('trigger') : t('triggers')}`
  return `${all}, ${own.filter(isEnabled).length} ${t('enabled')}`
}

/** Bots without a readable time come last. */
function madeAt({ created_at }: Bot) {
  // Date.parse gives NaN for a missing or unreadable time, and || replaces it. A finite number is
  // needed: two such bots differ by 0 and keep their order, while Infinity minus Infinity would be
  // NaN.
  return Date.parse(created_at ?? '') || Number.MAX_SAFE_INTEGER
}
