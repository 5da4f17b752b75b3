/*
 * Shows chat messages, questions, request cards, jobs and the emoji picker with sample data.
 * Message rebuilds the markup of a conversation row around the real parts, and Conversation gives
 * the rows their scrolling frame. Links inside a message's Markdown are parsed and drawn as
 * references to people, groups or single records, whose ids match the small library defined here.
 * Callbacks are mostly empty, though reactions can change, because each Message keeps its own copy
 * of its data.
 */
import { CornerUpLeft } from 'lucide-react'
import { type ReactElement, type ReactNode, useState } from 'react'
import Markdown, { type Components } from 'react-markdown'
import { parsePersonReference, parseReferenceGroup } from '#common/message-text/reference-groups.ts'
import { parseReference } from '#common/message-text/references.ts'
import type { ChatMessage } from '#common/records/chat-message.ts'
import type { Job, JobTrigger } from '#common/records/job.ts'
import { EmojiPicker } from '#renderer/conversations/emoji/emoji-picker.tsx'
import { ReactionBadge } from '#renderer/conversations/message/reaction-badge.tsx'
import { MessageActions } from '#renderer/conversations/message-actions/message-actions.tsx'
import { messageReactions } from '#renderer/conversations/message-actions/reactions.ts'
import { QuestionChoices } from '#renderer/conversations/questions/question-choices.tsx'
import { GroupedReference } from '#renderer/conversations/references/grouped-reference.tsx'
import { keepReferences } from '#renderer/conversations/references/keep-references.ts'
import { MessageReference } from '#renderer/conversations/references/message-reference.tsx'
import { PersonReference } from '#renderer/conversations/references/person-reference.tsx'
import { ReplyPreview } from '#renderer/conversations/references/reply-preview.tsx'
import { libraryResource } from '#renderer/data/library.ts'
import { refreshLibrary } from '#renderer/data/library-cache.ts'
import { BrowserHandoffCard } from '#renderer/tools/browser-handoff-card.tsx'
import { ConnectionCard } from '#renderer/tools/connection-card.tsx'
import { JobCard } from '#renderer/tools/jobs/job-card.tsx'
import '#renderer/conversations/conversation/conversation-pane.css'
import '#renderer/conversations/message/message.css'
import './messages.css'

const nothing = () => {}
/**
 * The id matches the `bot:travel` link in `plan`.
 */
const bots = [{ id: 'travel', name: 'Travel' }]

/**
 * The ids are the targets of the links in `plan` and in the quoted reply: m1 to m3, a1 and p1.
 * Renaming one here breaks its link there. The keys are the section names passed to
 * `libraryResource`.
 */
const library = {
  meetings: [
    { id: 'm1', title: 'Weekly design review', source: 'google_meet' },
    {
      id: 'm2',
      title: 'Pricing with Northwind, second round with their whole purchasing team',
      source: 'teams',
    },
    { id: 'm3', title: 'Call with Jonas', source: 'phone_call' },
  ],
  'action-items': [{ id: 'a1', content: 'Send the revised offer', completed: false, created_at: '' }],
  people: [{ id: 'p1', name: 'Jonas Weber', email: 'jonas@example.com', is_self: false }],
}

function fillLibrary() {
  for (const [section, rows] of Object.entries(library)) {
    // The loader returns the rows defined above in place of a request. The result is not waited
    // for, so the messages must not count on the rows being there in their first render.
    void refreshLibrary(libraryResource(section, async () => rows))
  }
}

/**
 * Shared by every call, so ids differ across all screens. It also goes up when a screen renders
 * again, so an id is not stable between renders.
 */
let last = 0
function message(role: ChatMessage['role'], content: string, data: ChatMessage['data'] = {}): ChatMessage {
  last += 1
  return { id: `${last}`, role, kind: 'text', content, data, created_at: '2027-03-04T10:12:00Z' }
}

/**
 * Only links are replaced; other Markdown keeps its usual elements. A missing address is read as
 * an empty string.
 */
const components: Components = {
  a: ({ href = '', children }) => {
    // All three parsers see the address, and the first match in the order person, group, single
    // reference decides. In `plan`, `person:p1` is a person, `meetings:m1,m2,m3` a group and
    // `meeting:m1?source=google_meet` a single reference.
    const [person, group, reference] = [
      parsePersonReference(href),
      parseReferenceGroup(href),
      parseReference(href),
    ]
    if (person) return <PersonReference {...{ id: person, children }} />
    if (group) {
      return <GroupedReference {...{ group, children }} onOpen={nothing} onItem={nothing} />
    }
    // When no parser matches, the falsy result is returned and React draws nothing, so the link's
    // words disappear too. An ordinary web address in a sample would vanish this way.
    return reference && <MessageReference {...{ reference, bots, children }} onOpen={nothing} />
  },
}

/** A message as the conversation draws it. */
function Message({ start, reply, children }: { start: ChatMessage; reply?: string; children?: ReactNode }) {
  // `start` counts only on the first render. The screens build a new message each time they
  // render, and this state keeps the first one along with its id and any change made through
  // `onUpdate`.
  const [shown, setShown] = useState(start)
  // Read from the state and not from `start`, so the badge follows a reaction picked in the
  // actions.
  const { emoji, label } = messageReactions(shown.data)
  const isUser = shown.role === 'user'
  // One element with two possible places: directly in the article for other roles, inside the text
  // block for the user's messages. Exactly one of the two conditions below holds.
  const actions = (
    <MessageActions message={shown} botId="b" onReply={nothing} onUpdate={setShown} onError={nothing} />
  )
  // The reply is compared with undefined because an empty string must still draw the quote, as the
  // last sample does. Empty content skips Markdown, leaving a bubble with just its card.
  // `keepReferences` stands in for react-markdown's default URL filter, which blanks schemes it
  // does not know, such as `person:`.
  return (
    <div className="transcript-row">
      <article className={`message ${shown.role} ${emoji ? 'has-reaction' : ''}`}>
        {!isUser && actions}
        {reply !== undefined && (
          <div className="replied-to">
            <CornerUpLeft aria-hidden />
            <span>
              <ReplyPreview content={reply} />
            </span>
          </div>
        )}
        <ReactionBadge reaction={emoji} label={label} botReaction={null} />
        <div className="message-text">
          {isUser && actions}
          <div className="bubble">
            {shown.content && (
              <Markdown components={components} urlTransform={keepReferences}>
                {shown.content}
              </Markdown>
            )}
            {children}
          </div>
        </div>
      </article>
    </div>
  )
}

function Conversation({ children }: { children: ReactNode }) {
  return (
    <main className="message-scroll">
      <div className="transcript">{children}</div>
    </main>
  )
}

/**
 * One link of each kind: action item, group, meeting, person and bot.
 */
const plan = `The [offer](action-item:a1) is ready. I took the numbers from [three meetings](meetings:m1,m2,m3), mostly from
[Design review](meeting:m1?source=google_meet), and asked [Jonas](person:p1) about the discount. [Travel](bot:travel) has
booked the train.`

function MessagesScreen() {
  // The initialiser fills the library once, on the first render and before the messages below
  // render. Its state value is not used.
  useState(fillLibrary)
  return (
    <Conversation>
      <Message start={message('user', 'Where are we with Northwind?', { bot_reaction: { emoji: '👀' } })} />
      <Message start={message('assistant', plan, { reaction: '🎉' })} />
      <Message
        start={message('user', 'Great, send it.')}
        reply={'## The offer\n- Ready to go\n- See [Call with Jonas](meeting:m3?source=phone_call)'}
      />
      <Message start={message('assistant', 'Done.')} reply="" />
    </Conversation>
  )
}

/**
 * An option is either an object or a plain string. In an object, `value` is the wording an answer
 * uses and `label` is the longer text.
 */
const trains = [
  { label: '9:06, arrives 10:52', value: 'The 9:06', description: '€29.90, one change less than the others' },
  { label: '10:06, arrives 11:53', value: 'The 10:06', description: '€54.90, most free seats' },
  'None of these',
]

function QuestionsScreen() {
  // Spread first in each sample, so props written after it win, as `options` does in two of them.
  // `onAnswer` resolves to true without sending anything.
  const shared = { options: trains, disabled: false, onAnswer: async () => true }
  // Covers four cases: a single choice, several with free text, already answered, and moved on.
  // The answer holds one entry per line: 'The 9:06' equals the value of the first train, while the
  // second line matches no option.
  return (
    <Conversation>
      <Message start={message('assistant', 'Which one should I take?')}>
        <QuestionChoices {...shared} />
      </Message>
      <Message start={message('assistant', 'Whom should I invite?')}>
        <QuestionChoices {...shared} options={['Jonas', 'Aiko', 'Priya']} multiSelect allowCustom />
      </Message>
      <Message start={message('assistant', 'Which ones should I compare?')}>
        <QuestionChoices {...shared} multiSelect answer={'The 9:06\nAnd the night train'} />
      </Message>
      <Message start={message('assistant', 'Window or aisle?')}>
        <QuestionChoices {...shared} options={['Window', 'Aisle']} movedOn />
      </Message>
    </Conversation>
  )
}

const crm = {
  name: 'Northwind CRM',
  toolkit: 'northwind',
  description: 'Read customers and deals, add notes to them.',
}

/** What a bot asks for, before and after the user's answer. */
function CardsScreen({ answered = false }: { answered?: boolean }) {
  const handoff = 'The site asks for your password. Please sign in, then I’ll carry on from there.'
  const shared = { botId: 'b', botName: 'Research Desk' }
  // A copy of `crm` with another name and a `url`, and without a `connected` field. It looks the
  // same on both card screens.
  const waiting = { ...crm, name: 'Larch Calendar', url: 'https://a.invalid' }
  // The outer messages are empty and serve as bubbles; each card gets a message of its own.
  // `answered` sets `connected` on the first card and turns the handoff from 'pending' to 'done'.
  // `onFinish` rejects on purpose of the sample, so finishing a handoff leads down the card's
  // error path.
  return (
    <Conversation>
      <Message start={message('assistant', '')}>
        <ConnectionCard {...shared} message={message('assistant', '', { ...crm, connected: answered })} />
      </Message>
      <Message start={message('assistant', '')}>
        <ConnectionCard {...shared} message={message('assistant', '', waiting)} />
      </Message>
      <Message start={message('assistant', '')}>
        <BrowserHandoffCard
          message={message('assistant', handoff, { status: answered ? 'done' : 'pending' })}
          onOpen={nothing}
          onFinish={() => Promise.reject(new Error('Cannot reach the browser right now.'))}
        />
      </Message>
    </Conversation>
  )
}

/**
 * The base for the event jobs. The failed one spreads it and replaces the event, account and
 * status, leaving this object as it is.
 */
const trigger: JobTrigger = {
  app: 'gmail',
  connected_account_id: 'c1',
  service: 'gmail',
  event: 'new-email',
  account_email: 'mira.lindqvist@northwind.example.com',
  enabled: true,
  status: 'active',
}

/**
 * The mapping puts defaults before each row's own fields, so `running: true` and `enabled: false`
 * survive while the other rows get enabled and not running. Ids are positions, '0' to '3', so
 * reordering rows changes them.
 */
const jobs = [
  {
    title: 'Weekly digest',
    trigger: 'schedule',
    schedule_label: 'Every Friday at 16:00',
    timezone: 'Europe/Berlin',
  },
  {
    title: 'Sort the inbox and draft answers to what can’t wait',
    trigger: 'event',
    triggers: [trigger],
    running: true,
  },
  {
    title: 'Prepare meetings',
    trigger: 'event',
    triggers: [{ ...trigger, event: 'changed', account_email: 'mira@example.com', status: 'failed' }],
  },
  { title: 'Clean up', trigger: 'on-demand', enabled: false },
].map(
  (job, index): Job => ({ id: `${index}`, name: '', instruction: '', enabled: true, running: false, ...job }),
)

/**
 * `refresh` resolves to the same array, so asking for fresh jobs brings no change.
 */
function JobsScreen() {
  return (
    <main className="message-screen">
      <div className="jobs">
        {jobs.map((job) => (
          <JobCard
            key={job.id}
            job={job}
            botId="b"
            refresh={async () => jobs}
            onError={nothing}
            onTrigger={nothing}
          />
        ))}
      </div>
    </main>
  )
}

/**
 * The popup has no button to open beside, so its place is fixed by the inline `top` and `left`.
 * One emoji is passed as already selected.
 */
function EmojiScreen() {
  return (
    <main className="message-screen">
      <div className="message-popup expanded" style={{ top: 20, left: 20 }}>
        <EmojiPicker selected="😂" saving={false} onSelect={nothing} />
      </div>
    </main>
  )
}

/**
 * The two card screens use one component and differ only in `answered`, which is false when left
 * out.
 */
export const messageScreens: Record<string, ReactElement> = {
  messages: <MessagesScreen />,
  questions: <QuestionsScreen />,
  'message-cards': <CardsScreen />,
  'message-cards-answered': <CardsScreen answered />,
  jobs: <JobsScreen />,
  emoji: <EmojiScreen />,
}
