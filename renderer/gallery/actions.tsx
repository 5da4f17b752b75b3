/*
 * Shows the action list and its forms in fixed states, filled with sample items dated relative to
 * now. Loading the module builds the items and registers them with `pretend`, before an exported
 * element is rendered. Two wrappers bring the list into states that data alone doesn't give: one
 * clicks buttons once they appear, the other publishes drafts before the list renders.
 */
import { type ReactElement, type ReactNode, useEffect, useState } from 'react'
import type { ActionItem } from '#common/records/action-item.ts'
import { ColumnPage } from '#renderer/kit/column-page.tsx'
import { localDay } from '#renderer/kit/dates.ts'
import { openDraft, publish } from '#renderer/kit/editors/inline-drafts.ts'
import { Actions } from '#renderer/meetings/actions/actions.tsx'
import { MobileActionTextSheet } from '#renderer/meetings/actions/mobile-action-text-sheet.tsx'
import { NewActionItem } from '#renderer/meetings/actions/new-action-item.tsx'
import { meetings } from '#renderer/meetings/meetings.ts'
import { people } from './people.tsx'
import { pretend } from './pretended-service.ts'

const now = Date.now()

/**
 * `days`, `due` and `who` are turned into dates and an assignee by `action`; the other fields go
 * into the record as they are and win over its defaults.
 */
type More = Partial<ActionItem> & { days?: number; due?: number; who?: string }

/** Made so many days ago and due in so many. */
function action(id: string, content: string, { days = 0, due, who, ...more }: More = {}): ActionItem {
  // Without `who` it looks for a dash, because an empty string is the start of every name and
  // would pick the first person. A `who` that fits nobody is kept as a bare name without a
  // person's id.
  const person = people.find(({ name }) => name.startsWith(who ?? '–'))
  // Only a missing `due` leaves the item undated; 0 still gets a date. `days: 3` puts the creation
  // 259,200,000 ms before `now`.
  return {
    id,
    content,
    completed: false,
    created_at: new Date(now - days * 86_400_000).toISOString(),
    due_date: due === undefined ? '' : localDay(due),
    assignee: person?.name ?? who,
    assignee_person_id: person?.id,
    ...more,
  }
}

const launch = { meeting_id: 'launch', meeting_title: 'Launch plan', meeting_source: 'google_meet' }
const marlowe = {
  meeting_id: 'marlowe',
  meeting_title: 'Saturday support with Marlowe Books',
  meeting_source: 'zoom',
}

const phone = action('phone', 'Decide who answers the phone on Saturdays', {
  ...launch,
  who: 'Mira',
  due: 0,
  description:
    'Sam offered to take every Saturday in January. **Ask him again** before it goes into the plan.',
})
const actions = [
  phone,
  action('prices', 'Send the price list to the four pilot shops', { ...launch, who: 'Priya', due: -1 }),
  action('readers', 'Compare the three card readers', { activity: 'working', due: 1 }),
  action('room', 'Book the room for the kick-off', { who: 'Mira', due: 13 }),
  action(
    'letter',
    'Draft the letter to shops that still count by hand, with one page of pictures and the number they can call',
    { ...marlowe, who: 'Maya', days: 1, due: 16 },
  ),
  action('lucia', 'Call Lucía back about the Spanish receipts', { days: 1, who: 'Lucía' }),
  action('photos', 'Choose photos for the shop page', { days: 3, who: 'Hannah', completed: true }),
]
pretend('/action-items', actions)

const nothing = () => {}
const references = { has: (_: string, id: string) => id === 'lucia', toggle: nothing }
const list = <Actions references={references} />

/** Shows the list as somebody left it who pressed what is named here. */
function Pressed({ children, buttons }: { children: ReactNode; buttons: string[] }) {
  // Nothing is clicked until a change in the page finds all the buttons together. The labels are
  // matched by their beginning, and only closed buttons count, so a click can't close what is
  // already open.
  useEffect(() => {
    const open = () => {
      const found = buttons.map((name) =>
        document.querySelector<HTMLElement>(`[aria-expanded="false"][aria-label^="${name}"]`),
      )
      if (!found.every(Boolean)) return
      // Must stop before the clicks, since they change the page and would call `open` again.
      observer.disconnect()
      for (const button of found) button?.click()
    }
    const observer = new MutationObserver(open)
    observer.observe(document.body, { childList: true, subtree: true })
    return () => observer.disconnect()
  }, [buttons])
  return children
}

/** One title couldn't be saved, another is on its way. */
function Saving() {
  // Uses the state's initialiser to publish during the first render, before the list below
  // renders.
  useState(() => {
    const { draftKey } = meetings().actions
    // Picked by position: the second and the fourth item. Reordering `actions` moves the failed
    // and the saving title to other rows.
    const [, prices, , room] = actions
    if (prices)
      publish(openDraft(draftKey(prices, 'content'), ''), {
        text: 'Send the new price list',
        error: 'No connection.',
      })
    if (room) publish(openDraft(draftKey(room, 'content'), room.content), { saving: true })
  })
  return list
}

export const actionScreens: Record<string, ReactElement> = {
  'actions-list': list,
  'actions-open': <Pressed buttons={['Expand Decide', 'Manage Book']}>{list}</Pressed>,
  'actions-saving': <Saving />,
  'actions-none': <Actions references={references} group={{ ids: [], query: '' }} />,
  'actions-new': (
    <ColumnPage label="Actions" className="action-list">
      <NewActionItem onClose={nothing} onCreated={nothing} />
    </ColumnPage>
  ),
  'actions-details': (
    <MobileActionTextSheet
      text={phone.description ?? ''}
      isSaved
      onConfirm={nothing}
      onClose={nothing}
      onLeave={nothing}
      onInterrupted={nothing}
    />
  ),
}
