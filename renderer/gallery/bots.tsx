/*
 * Shows bot lists, avatar editors, the forms for new chats and teammates, and an exchange between
 * bots, all drawn from one sample team. The sidebar and phone lists keep their own copy of the
 * team in state, so changes made in one don't reach another. The avatar and exchange screens pick
 * bots from the team by position, which makes its order matter.
 */
import { type ReactElement, useState } from 'react'
import type { Bot } from '#common/records/bot.ts'
import type { ExchangeMessage } from '#common/records/exchange-message.ts'
import { AvatarEditor } from '#renderer/conversations/bots/avatar-editor.tsx'
import { BotList } from '#renderer/conversations/bots/bot-list.tsx'
import { CreateTeammate } from '#renderer/conversations/bots/create-teammate.tsx'
import { MobileAvatarEditor } from '#renderer/conversations/bots/mobile-avatar-editor.tsx'
import { MobileTeam } from '#renderer/conversations/bots/mobile-team.tsx'
import { NewChat } from '#renderer/conversations/bots/new-chat.tsx'
import { ExchangeEntry } from '#renderer/conversations/exchanges/exchange-entry.tsx'
import { Avatar } from '#renderer/kit/avatar.tsx'
import { sampleBot } from './sample-bot.ts'
import './bots.css'

const nothing = () => {}
/**
 * Reckoned from the moment of the call: 90,000 minutes are 62 and a half days, 4000 a little under
 * three days.
 */
const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString()

/**
 * The name is also the id, so names must be unique within the team. `more` comes last and can
 * replace any default, the dates included.
 */
const bot = (name: string, color: string, preview: string, more: Partial<Bot> = {}) =>
  sampleBot({
    id: name,
    name,
    color,
    preview,
    created_at: minutesAgo(90_000),
    updated_at: minutesAgo(4000),
    ...more,
  })

/**
 * The gold circle is centred below the box, at 9 with radius 4, so only its top from 5 to 8 is
 * seen, as shoulders under the white head.
 */
const portrait = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 8 8"><path fill="teal" d="M0 0h8v8H0z"/><circle cx="4" cy="9" r="4" fill="gold"/><circle cx="4" cy="3.5" r="1.6" fill="white"/></svg>',
)}`

/**
 * Positions count here: 3 (Travel) and 5 (Hiring) speak in the exchange, and 5 is also the bot
 * whose avatar is edited. Add new bots at the end, or adjust those numbers.
 */
const team: Bot[] = [
  bot('Research Desk', '#a68bfa', 'The second offer is the cheaper one', {
    pinned: true,
    busy: true,
    pinned_at: minutesAgo(900),
  }),
  bot('Follow-up', '#60a886', 'Sent to everyone who was there.', {
    pinned: true,
    pinned_at: minutesAgo(700),
    unread: 2,
  }),
  bot('Ines’ very own assistant', '#79b9cf', 'Shall I move the review?', {
    pinned: true,
    pinned_at: minutesAgo(20),
  }),
  bot(
    'Travel',
    '#dc9e7e',
    'There is a train at **9:12** with one change in Hanover, and a direct one at 10:04.',
    {
      unread: 1,
      updated_at: minutesAgo(3),
    },
  ),
  bot('Numbers', '#d8b47c', 'Reading the March report', { busy: true, updated_at: minutesAgo(12) }),
  bot('Hiring', '#d58989', 'Three candidates are free on Thursday afternoon.', { avatar: portrait }),
  bot('Release notes', '#8fa3dc', '## Version 4.2\n- Faster search'),
  bot('Legal reader', '#b695c4', '', { updated_at: minutesAgo(50_000) }),
  bot(
    'Weekly summary for the whole product team',
    '#b0bc78',
    'Your week: 14 meetings, 23 actions, 5 of them late',
  ),
  bot('Inbox', '#7cbdb5', 'Nothing needs you today.'),
  bot('Archive', '#849fb6', 'Gone', { hidden: true }),
]

/** A list that changes as the shell's would. */
function useTeam(start: Bot[]) {
  // `start` is only the first value; later changes live in this state.
  const [bots, setBots] = useState(start)
  // Null removes the bot, while fields are merged into it: `{ unread: 0 }` changes just that one
  // field. An unknown id changes nothing. Working from the current list keeps several changes in a
  // row from overwriting each other.
  const onChange = (id: string, fields: Partial<Bot> | null) =>
    setBots((all) =>
      fields
        ? all.map((each) => (each.id === id ? { ...each, ...fields } : each))
        : all.filter((each) => each.id !== id),
    )
  return { bots, onChange }
}

/**
 * Keyed by bot id, which here is the name.
 */
const drafts = { Inbox: 'Could you `sort` the ones from Jonas' }

function SidebarScreen({ start = team, loading = false }: { start?: Bot[]; loading?: boolean }) {
  // Names a bot by its id. In the empty and loading screens no bot has it, so the selection points
  // at nothing.
  const [selected, setSelected] = useState<string | null>('Numbers')
  return (
    <div className="bots-sidebar">
      <BotList
        {...useTeam(start)}
        loading={loading}
        selected={selected}
        drafts={drafts}
        avatar={(each) => <Avatar bot={each} />}
        onSelect={setSelected}
        onNew={nothing}
        onError={nothing}
      />
    </div>
  )
}

/**
 * The same state as in the sidebar, but nothing is selected, since choosing a bot does nothing
 * here.
 */
function TeamScreen({ start = team, loading = false }: { start?: Bot[]; loading?: boolean }) {
  return (
    <MobileTeam {...useTeam(start)} loading={loading} drafts={drafts} onSelect={nothing} onError={nothing} />
  )
}

function AvatarScreen({ mobile = false }: { mobile?: boolean }) {
  // Both editors take the same props, so only the component is swapped.
  const Editor = mobile ? MobileAvatarEditor : AvatarEditor
  // A slice instead of an index: were the team shorter, it would render nothing rather than pass
  // undefined to the editor.
  return (
    <div className="bots-details">
      {team.slice(5, 6).map((each) => (
        <Editor key={each.id} bot={each} onChanged={nothing} onSent={nothing} />
      ))}
    </div>
  )
}

/**
 * The sender is a position in `team`. A third entry marks a message written by a subagent and
 * gives its name.
 */
const exchange: [sender: number, content: string, subagent?: string][] = [
  [3, 'Mira is in Hanover on Thursday. Does anything stand in the way of the **9:12** train?'],
  [5, 'Her first interview is at 11:00, on the third floor.'],
  [5, 'The second one moved:\n\n- 14:00 Jonas\n- 15:30 Aiko'],
  [3, 'Found a seat with a table. See [the day](meeting:42) and [the ticket](https://example.com/ticket).'],
  [3, '| Train | Seat |\n| --- | --- |\n| ICE 582 | 61, window |', 'Booking'],
]

function ExchangeScreen() {
  // The messages lie a minute apart, oldest first: index 0 was sent 60 minutes ago, index 4 was
  // sent 56. A subagent's name makes the session a worker and becomes its title.
  const messages = exchange.map(([sender, content, subagent], index): ExchangeMessage => {
    const { id, name, color } = team[sender] ?? { id: '', name: '', color: '' }
    return {
      id: `${index}`,
      created_at: minutesAgo(60 - index),
      from_bot: id,
      sender_name: name,
      sender_color: color,
      session_kind: subagent ? 'worker' : 'main',
      session_title: subagent,
      content,
    }
  })
  // Joining is set by hand to fit the sample: messages 1 and 2 have the same sender, so 1 is
  // followed and 2 is joined to it. The last two also share a sender, but the final one comes from
  // a subagent and stands alone.
  return (
    <div className="bots-exchange">
      {messages.map((message, index) => (
        <ExchangeEntry
          key={message.id}
          message={message}
          isJoined={index === 2}
          isFollowed={index === 1}
          bots={team}
          onOpen={nothing}
        />
      ))}
    </div>
  )
}

/**
 * Both forms reject when something is created, so submitting them leads to their error state.
 */
export const botScreens: Record<string, ReactElement> = {
  bots: <SidebarScreen />,
  'bots-empty': <SidebarScreen start={[]} />,
  'bots-loading': <SidebarScreen start={[]} loading />,
  'new-chat': (
    <div className="bots-conversation">
      <NewChat
        bots={team}
        avatar={(each) => <Avatar bot={each} />}
        onSelect={nothing}
        onCreate={() => Promise.reject(new Error('Connection lost. Please try again.'))}
        onClose={nothing}
      />
    </div>
  ),
  exchange: <ExchangeScreen />,
  avatar: <AvatarScreen />,
  'avatar-phone': <AvatarScreen mobile />,
  team: <TeamScreen />,
  'team-empty': <TeamScreen start={[]} />,
  'create-teammate': (
    <CreateTeammate
      bots={team}
      onCreate={() => Promise.reject(new Error('Connection lost.'))}
      onClose={nothing}
    />
  ),
}
