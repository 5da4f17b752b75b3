/*
 * Shows one trigger of one account as a row with three forms: a note while the account is being
 * removed, the controls of a trigger that is on, or a picker that adds its first bot. Route,
 * progress and failure come in through trigger, and what the user does goes out through save as a
 * list of changes for single bots. Both forms with controls use the save wrapper of TriggerSource,
 * which remembers focus before handing the changes on. Retrying sends the failed change again or,
 * without one, a bot the route knows.
 */
import { Zap } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import type { Bot } from '#common/records/bot.ts'
import type { ConnectedAccount } from '#common/records/connected-apps.ts'
import { t } from '#renderer/data/texts.ts'
import { Failure } from '#renderer/kit/failure.tsx'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { ManageButton } from '#renderer/kit/manage-button.tsx'
import { RemoveButton } from '#renderer/kit/remove-button.tsx'
import { Settled } from '#renderer/kit/settled.tsx'
import { AboutButton } from './about-button.tsx'
import { BotPicker } from './bot-picker.tsx'
import { connectedAccountName } from './connected-account-name.ts'
import { TriggerLabel } from './trigger-label.tsx'
import { hears, type RecipientChange, type ShownTrigger } from './trigger-routing.ts'
import { isMailService, type TriggerSourceEntry } from './trigger-sources.ts'
import './trigger-source.css'

type TriggerSourceProps = {
  /** Missing until one is connected. */
  account?: ConnectedAccount
  source: TriggerSourceEntry
  trigger: ShownTrigger
  bots: Bot[]
  /** Nothing can be changed right now. */
  unavailable: boolean
  isDestination?: boolean
  save: (changes: RecipientChange[]) => Promise<boolean>
}

/** One kind of change in one account, and the bots that hear of it. */
export function TriggerSource(props: TriggerSourceProps) {
  const { account, source, trigger, bots, unavailable, isDestination } = props
  // While a save runs, isOn keeps its value from before it, so the panel doesn't change form
  // halfway, whereas route already includes the changes under way.
  const { route, isOn, isSaving, failure } = trigger
  const isUsable = account?.status === 'ACTIVE'
  const isLeaving = route?.removing_account
  const error = (!isLeaving && failure?.error) || route?.error
  // A route that is on but still pending can be tried again too, even with no error to show.
  const canRetry = !isLeaving && (failure || route?.error || (isOn && route?.status === 'pending'))

  const row = useRef<HTMLFieldSetElement>(null)
  const hadFocus = useRef(false)
  function save(changes: RecipientChange[]) {
    hadFocus.current = document.activeElement !== document.body
    return props.save(changes)
  }
  useEffect(() => {
    // What was pressed may have gone with the save: another control has its place.
    if (isSaving || !hadFocus.current) return
    // Spent once per save. Focus moves just when it has fallen back to the body, as when a pressed
    // button is gone; a user who has moved on to another control keeps it there.
    hadFocus.current = false
    if (document.activeElement === document.body)
      row.current?.querySelector<HTMLElement>('.bot-picker > button')?.focus({ preventScroll: true })
  }, [isSaving])

  function retry() {
    // After a failed change, that change is repeated. Otherwise the first recipient is sent again
    // with the route's present value: with nora and felix on, nora goes out as enabled. With no
    // recipients left, cleanup_bot_id goes out as disabled, and without that nothing is sent.
    const [recipient] = route?.recipients ?? []
    const bot = recipient?.bot_id ?? route?.cleanup_bot_id
    if (failure) void save([failure])
    else if (bot) void save([{ bot, enabled: Boolean(recipient && route?.enabled) }])
  }

  return (
    <fieldset
      ref={row}
      className="trigger-source"
      tabIndex={-1}
      aria-label={
        account ? t('{{v0}} · {{v1}}', { v0: source.name, v1: connectedAccountName(account) }) : source.name
      }
      data-account={account?.id}
      data-service={source.service}
      data-destination={isDestination || undefined}
    >
      <div className="panel">
        {isLeaving ? (
          <p className="pending">{t('Account removal pending')}</p>
        ) : isOn ? (
          <EnabledTrigger {...props} save={save} isUsable={isUsable} />
        ) : (
          <BotPicker
            bots={bots.filter(({ id }) => !hears(route, id))}
            label={
              isMailService(source.service) ? t('Add New Email trigger') : t('Add Calendar Change trigger')
            }
            description={source.description}
            busy={isSaving}
            disabled={isSaving || unavailable || !isUsable}
            onSelect={({ id }) => save([{ bot: id, enabled: true }])}
          />
        )}
      </div>
      {!unavailable && !bots.length && (
        <p className="after">{t('Create an AI teammate in chat to receive notifications.')}</p>
      )}
      {account && !isUsable && <p className="after">{t('Reconnect this account to add a trigger.')}</p>}
      {(error || canRetry) && (
        <Failure
          className="after"
          retry={canRetry ? t('Try again') : undefined}
          disabled={isSaving || unavailable}
          onRetry={retry}
        >
          {error}
        </Failure>
      )}
    </fieldset>
  )
}

function EnabledTrigger({
  source,
  trigger,
  bots,
  unavailable,
  isUsable,
  save,
}: TriggerSourceProps & { isUsable: boolean }) {
  const { route, isSaving } = trigger
  // Lives in this component, so it is lost when the last bot goes and the picker takes its place.
  const [isEditing, setEditing] = useState(false)
  // Includes the changes under way. The picker turns a choice round: with nora and felix selected,
  // picking felix takes felix away.
  const recipients = route?.recipients.map(({ bot_id }) => bot_id) ?? []
  const isActive = route?.status === 'active' && !route.error && isUsable
  // Leaves isUsable out: bots can still be taken away from an account that needs reconnecting,
  // while canAdd tells the picker whether new ones may join.
  const isLocked = isSaving || unavailable

  async function remove() {
    // One change per bot, made in order up to the first that fails; then editing stays open, and
    // the button takes on the bots that remain.
    if (await save(recipients.map((bot) => ({ bot, enabled: false })))) setEditing(false)
  }

  return (
    <>
      <span className="title" data-state={isSaving ? 'saving' : isActive ? 'active' : 'attention'}>
        <Zap aria-hidden />
        <span>
          {isSaving ? (
            t('Updating trigger…')
          ) : isActive ? (
            <TriggerLabel
              label={isMailService(source.service) ? t('New Email trigger') : t('Calendar Change trigger')}
            />
          ) : (
            t('Trigger needs attention')
          )}
        </span>
      </span>
      <AboutButton label={t('About this trigger')}>{source.description}</AboutButton>
      <BotPicker
        bots={bots}
        label={t('Choose AI teammates to notify')}
        selectedIds={recipients}
        disabled={isLocked}
        canAdd={isUsable}
        onSelect={({ id }) => save([{ bot: id, enabled: !recipients.includes(id) }])}
      />
      <span className="state">
        {isEditing ? (
          <RemoveButton
            label={t('Remove trigger')}
            isRemoving={isSaving}
            disabled={isLocked}
            onClick={remove}
          />
        ) : isSaving ? (
          <LoadingSpinner />
        ) : (
          isActive && <Settled>{t('Enabled')}</Settled>
        )}
      </span>
      <ManageButton
        className="manage"
        title={isEditing ? t('Cancel trigger editing') : t('Manage trigger')}
        isManaging={isEditing}
        disabled={isLocked}
        onClick={() => setEditing(!isEditing)}
      />
    </>
  )
}
