/*
 * Shows the rows of triggers in fixed states, the rows of the phone, and an opened picker of bots,
 * all without a server. The helper trigger derives a consistent state from a number of recipients,
 * the states table pairs such states with an account, and Page wraps the rows in the markup that
 * the imported style sheets expect. Callbacks do nothing or report success, so what a row is given
 * never changes here.
 */
import { type ReactElement, type ReactNode, useEffect, useRef } from 'react'
import type { Bot } from '#common/records/bot.ts'
import type { ConnectedAccount, TriggerRoute } from '#common/records/connected-apps.ts'
import { Dialog } from '#renderer/kit/dialog.tsx'
import { BotPicker } from '#renderer/tools/triggers/bot-picker.tsx'
import { MobileTriggerRow } from '#renderer/tools/triggers/mobile-connector-triggers.tsx'
import type { ShownTrigger } from '#renderer/tools/triggers/trigger-routing.ts'
import { TriggerSource } from '#renderer/tools/triggers/trigger-source.tsx'
import { connectorTriggerSources, sources } from '#renderer/tools/triggers/trigger-sources.ts'
import '#renderer/tools/apps/marketplace.css'
import '#renderer/tools/apps/plugin-details.css'
import '#renderer/tools/triggers/connector-triggers.css'

const nothing = () => {}
const save = async () => true

/**
 * Colours and names are paired by position. A sixth name would get an undefined colour, which the
 * cast to Bot hides from the type checker.
 */
const colors = ['#a68bfa', '#7cbdb5', '#8fa3dc', '#60a886', '#cf91ce']
/**
 * The id equals the name, which is why the picker below can select by 'Nora' and 'Felix'.
 */
const bots = ['Tandelo', 'Nora', 'Felix', 'Scout', 'Ines'].map(
  (name, index) => ({ id: name, name, color: colors[index] }) as Bot,
)

const account: ConnectedAccount = {
  id: 'a1',
  status: 'ACTIVE',
  user_info: { email: 'orders@foliotill.example' },
}
/**
 * Keeps the id a1, so the route that trigger builds still points at this account.
 */
const expired = { ...account, status: 'EXPIRED' }
/**
 * Undefined when there is no gmail source; the screen then shows an empty page instead of failing.
 */
const [newMail] = sources.gmail ?? []
const phoneSources = connectorTriggerSources.outlook ?? []

/**
 * The first bots become the recipients: trigger(2) is heard by Tandelo and Nora and is on,
 * trigger(0) by nobody and is off. What is in more comes last in the route and wins over these
 * defaults.
 */
function trigger(recipients: number, more: Partial<TriggerRoute> = {}, isSaving = false): ShownTrigger {
  const heard = bots.slice(0, recipients).map(({ id }) => ({ bot_id: id }))
  const isOn = recipients > 0
  return {
    isOn,
    isSaving,
    failure: undefined,
    route: {
      service: 'gmail',
      connected_account_id: 'a1',
      enabled: isOn,
      recipients: heard,
      status: 'active',
      ...more,
    },
  }
}

const refusal = { bot: 'Nora', enabled: true, error: 'Nora may not read this mailbox.', isUnanswered: false }

/**
 * The last entry has no account, which is what marks its row as unavailable below.
 */
const states: [trigger: ShownTrigger, account?: ConnectedAccount][] = [
  [trigger(5), account],
  [trigger(2, {}, true), account],
  [trigger(0), account],
  [trigger(0, {}, true), account],
  [{ ...trigger(0), failure: refusal }, account],
  [trigger(1, { status: 'pending' }), account],
  [trigger(1, { error: 'The mailbox is full.' }), account],
  [trigger(1, { removing_account: true }), account],
  [trigger(0), expired],
  [trigger(0)],
]

function Page({ children }: { children: ReactNode }) {
  return (
    <Dialog title="Apps" className="marketplace" focusInput={false} onClose={nothing}>
      <section className="plugin-details">
        <header />
        <div className="scroll">
          <section className="section connector-triggers">
            <div className="lines">{children}</div>
          </section>
        </div>
      </section>
    </Dialog>
  )
}

/** Opens like a user's does: by a press. */
function OpenPicker() {
  const place = useRef<HTMLElement>(null)
  // Effects of children run before those of their parent, so the picker's button is there by now.
  // The first button inside is taken.
  useEffect(() => place.current?.querySelector('button')?.click(), [])
  return (
    <main ref={place}>
      <BotPicker
        bots={bots}
        label="Choose AI teammates to notify"
        selectedIds={['Nora', 'Felix']}
        onSelect={nothing}
      />
    </main>
  )
}

/**
 * The states have no id, so their JSON serves as the key and no two entries may be alike. On the
 * phone the first source is on with one recipient; those after it are off and carry the refusal.
 */
export const triggerScreens: Record<string, ReactElement> = {
  'triggers-states': (
    <Page>
      {newMail &&
        states.map(([trigger, account]) => (
          <TriggerSource
            key={JSON.stringify([trigger, account])}
            account={account}
            source={newMail}
            trigger={trigger}
            bots={bots}
            unavailable={!account}
            save={save}
          />
        ))}
    </Page>
  ),
  'triggers-phone': (
    <Page>
      {phoneSources.map((source, index) => (
        <MobileTriggerRow
          key={source.service}
          account={account}
          source={source}
          bot={bots[0]}
          trigger={index ? { ...trigger(0), failure: refusal } : trigger(1)}
          busy={false}
          save={save}
        />
      ))}
    </Page>
  ),
  'triggers-bots': <OpenPicker />,
}
