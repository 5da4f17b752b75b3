/*
 * Draws the triggers of one app as switches, with a section for each connected account and a row
 * for each kind of change the app offers. One bot, picked from the loaded list, stands behind all
 * the switches. The state comes from the routing hook; selectTrigger lays changes under way over
 * the loaded routes, so a switch moves at once, and what the user flips goes back through save
 * under the same service and account.
 */
import type { Bot } from '#common/records/bot.ts'
import type { ConnectedAccount } from '#common/records/connected-apps.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { Failure } from '#renderer/kit/failure.tsx'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { Toggle } from '#renderer/kit/toggle.tsx'
import { connectedAccountName } from './connected-account-name.ts'
import { mainTriggerBot } from './main-trigger-bot.ts'
import { hears, type RecipientChange, type ShownTrigger, selectTrigger } from './trigger-routing.ts'
import { connectorTriggerSources, type TriggerSourceEntry } from './trigger-sources.ts'
import { useTriggerRouting } from './use-trigger-routing.ts'
import './mobile-connector-triggers.css'

type MobileConnectorTriggersProps = {
  /** The app's. */
  slug: string
  accounts: ConnectedAccount[]
  /** An account is being removed or connected. */
  busy: boolean
}

/** The phone's triggers: switches for the user's main bot. */
export function MobileConnectorTriggers({ slug, accounts, busy }: MobileConnectorTriggersProps) {
  useLocale()
  const own = connectorTriggerSources[slug]
  // An app without an entry in the table, or without accounts, shows nothing and, through the
  // hook's second argument, loads nothing.
  const isWanted = Boolean(own && accounts.length > 0)
  // Hooks must run in the same order on each render, so this call comes before the early returns.
  const { state, refresh, save } = useTriggerRouting(accounts, isWanted)
  const bot = mainTriggerBot(state.bots)

  if (!isWanted || !own) return null
  // Also catches a reload that fails after a good one: the error then takes the place of the
  // switches until a reading succeeds.
  if (state.error)
    return (
      <Failure retry={t('Try again')} onRetry={refresh}>
        {state.error}
      </Failure>
    )
  if (state.isLoading) return <LoadingSpinner label={t('Loading triggers')} />

  return accounts.map((account) => (
    <section key={account.id} className="section">
      <h3 className="group-heading">
        {t('Triggers ({{account}})', { account: connectedAccountName(account) })}
      </h3>
      <div className="lines">
        {own.map((source) => {
          const key = { service: source.service, connected_account_id: account.id }
          return (
            <MobileTriggerRow
              key={source.service}
              account={account}
              source={source}
              bot={bot}
              trigger={selectTrigger(state, key)}
              busy={busy}
              save={(change) => save(key, [change])}
            />
          )
        })}
      </div>
    </section>
  ))
}

type MobileTriggerRowProps = {
  account: ConnectedAccount
  source: TriggerSourceEntry
  bot?: Bot
  trigger: ShownTrigger
  busy: boolean
  save: (change: RecipientChange) => Promise<unknown>
}

/** One switch: whether the main bot hears of it. Other bots that do stay as they are. */
export function MobileTriggerRow({ account, source, bot, trigger, busy, save }: MobileTriggerRowProps) {
  const { route, isSaving, failure } = trigger
  const isOn = Boolean(bot && hears(route, bot.id))
  const error = failure?.error || route?.error
  // A retry repeats what the failed change wanted, as the switch may have gone back: after a
  // refused switch-on isOn is false, yet failure.enabled sends true. The empty id for a missing
  // bot makes the routing answer with a failure and send no change.
  const saveFor = (enabled: boolean) => save({ bot: bot?.id ?? '', enabled })
  return (
    <div className="mobile-trigger">
      <div className="about">
        <b>{source.name}</b>
        <small>{source.description}</small>
      </div>
      <Toggle
        label={t('{{v0}} · {{v1}}', { v0: source.name, v1: connectedAccountName(account) })}
        checked={isOn}
        pending={isSaving}
        disabled={busy || !bot || route?.removing_account}
        onChange={saveFor}
      />
      {error && (
        <Failure retry={t('Try again')} disabled={isSaving} onRetry={() => saveFor(failure?.enabled ?? isOn)}>
          {error}
        </Failure>
      )}
    </div>
  )
}
