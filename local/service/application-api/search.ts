/*
 * Answers a search by reading through the account's messages, meeting notes, transcripts, action
 * items and files, in that order. One matcher is built from the query and shared by all these
 * kinds. Each kind filters its own text, turns the matches into hits and passes them to `take`,
 * which cuts the list and appends it to the result. No index is kept, so a request sees the data
 * as it is at that moment.
 */
import { Hono } from 'hono'
import { plainTextPreview } from '#common/message-text/plain-text-preview.ts'
import type { Attachment } from '#common/records/attachment.ts'
import { attachmentOf } from '../stored-files.ts'
import type { Account } from '../world.ts'
import { actionItemsOf, meetingsOf } from './meeting-records.ts'
import type { SignedIn } from './requests.ts'

/**
 * For notes and transcripts `id` equals `meeting_id`. Conversations and files carry `bot_id`, and
 * only files carry `attachment`.
 */
export type SearchHit = {
  kind: 'conversation' | 'transcript' | 'notes' | 'action' | 'file'
  id: string
  title: string
  snippet: string
  bot_id?: string
  meeting_id?: string
  attachment?: Attachment
}

/**
 * Applied to each kind separately, so many matching messages cannot crowd out the files; five
 * kinds give at most 40 hits.
 */
const mostOfAKind = 8

/** Every word must occur, whatever its case and accents. */
function matcher(query: string) {
  // NFD splits an accented letter into letter and mark, and the marks are then removed: "Café"
  // becomes "cafe". Query and text both go through this, so either may carry the accents.
  const fold = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()
  const words = fold(query).split(/\s+/).filter(Boolean)
  return {
    matches: (text: string) => {
      const folded = fold(text)
      // `every` is true for an empty list, so without the length check a blank query would match
      // everything.
      return words.length > 0 && words.every((word) => folded.includes(word))
    },
    /** The text around the first word found. */
    snippet: (text: string) => {
      const plain = plainTextPreview(text)
      // Starts 40 characters before the first query word: found at 100, the snippet covers 60 to
      // 199, with an ellipsis on each side that has more text. A word that is not found gives -1,
      // which `Math.max` turns into a start at 0.
      const start = Math.max(0, fold(plain).indexOf(words[0] ?? '') - 40)
      const shown = plain.slice(start, start + 140)
      return `${start > 0 ? '…' : ''}${shown}${start + 140 < plain.length ? '…' : ''}`
    },
  }
}

function findEverywhere(account: Account, query: string): SearchHit[] {
  const { matches, snippet } = matcher(query)
  const hits: SearchHit[] = []
  const take = (found: SearchHit[]) => hits.push(...found.slice(0, mostOfAKind))

  const written = account.bots
    .flatMap((bot) => (account.messages.get(bot.id) ?? []).map((message) => ({ bot, message })))
    .filter(({ message }) => matches(message.content))
    .sort((one, other) => other.message.created_at.localeCompare(one.message.created_at))
  // The sort above has to come before this cut, so that the messages kept are the newest across
  // all bots.
  take(
    written.map(({ bot, message }) => ({
      kind: 'conversation',
      id: message.id,
      title: bot.name,
      snippet: snippet(message.content),
      bot_id: bot.id,
    })),
  )

  // The title is searched together with the notes only, so a match in the title shows up once, as
  // a `notes` hit.
  for (const [kind, textOf] of [
    ['notes', (meeting) => `${meeting.title}\n${meeting.notes ?? ''}`],
    [
      'transcript',
      (meeting) => (meeting.utterances ?? []).map(({ speaker, text }) => `${speaker}: ${text}`).join('\n'),
    ],
  ] as [SearchHit['kind'], (meeting: ReturnType<typeof meetingsOf>[number]) => string][]) {
    take(
      meetingsOf(account)
        .filter((meeting) => matches(textOf(meeting)))
        .map((meeting) => ({
          kind,
          id: meeting.id,
          title: meeting.title,
          snippet: snippet(textOf(meeting)),
          meeting_id: meeting.id,
        })),
    )
  }

  take(
    actionItemsOf(account)
      .filter(({ content, description }) => matches(`${content}\n${description ?? ''}`))
      .map(({ id, content, meeting_title, meeting_id }) => ({
        kind: 'action',
        id,
        title: content,
        snippet: meeting_title ?? '',
        meeting_id,
      })),
  )

  take(
    [...account.files.values()]
      .filter(({ name }) => matches(name))
      .map((file) => ({
        kind: 'file',
        id: file.id,
        title: file.name,
        snippet: account.bots.find(({ id }) => id === file.bot)?.name ?? '',
        bot_id: file.bot,
        attachment: attachmentOf(account, file),
      })),
  )
  return hits
}

export function search() {
  const routes = new Hono<SignedIn>()
  routes.get('/search', (request) =>
    request.json(findEverywhere(request.var.account, request.req.query('q')?.trim() ?? '')),
  )
  return routes
}
