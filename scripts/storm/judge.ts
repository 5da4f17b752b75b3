import { createHash } from 'node:crypto'
import type { RecordedRequest } from '#local/service/contract.ts'
import type { Account } from '#local/service/world.ts'
import type { StormMessage } from './page.ts'

type Evidence = {
  /** In the order of their writing. */
  messages: StormMessage[]
  /** What the files hold, by their ids. */
  digests: ReadonlyMap<string, string>
  account: Account
  requests: RecordedRequest[]
  wasServed(request: RecordedRequest): boolean
  /** When the user first chose "Retry send", by message id. */
  retries: Map<string, number>
}

/** Compares what the user wrote with what the service has. None may be lost, doubled or out of order. */
export function judge({ messages, digests, account, requests, wasServed, retries }: Evidence) {
  const arrived = [...account.messages.values()].flat().filter(({ role }) => role === 'user')

  function digestOf(id: string) {
    const bytes = account.files.get(id)?.bytes
    return bytes && [...createHash('sha256').update(bytes).digest()].join()
  }

  const lost = messages.filter(({ id, content, file }) => {
    const message = arrived.find(({ request_id }) => request_id === id)
    const attachments = message?.data.attachments ?? []
    const isWhole = !file || (attachments.length === 1 && digestOf(file.id) === digests.get(file.id))
    return message?.content !== content || !isWhole
  })

  const posts = requests.filter(
    ({ service, method, path }) =>
      service === 'runtime' && method === 'POST' && /^\/v2\/bots\/[^/]+\/messages$/.test(path),
  )
  const idOf = ({ body }: RecordedRequest) => (body as { request_id: string }).request_id
  const served = new Set<string>()
  const doubled = new Set<string>()
  for (const post of posts) {
    const id = idOf(post)
    const retried = retries.get(id)
    if (served.has(id) && (retried === undefined || post.at < retried)) doubled.add(id)
    if (wasServed(post)) served.add(id)
  }
  for (const { id } of messages) {
    if (arrived.filter(({ request_id }) => request_id === id).length > 1) doubled.add(id)
  }

  const written = new Map(messages.map(({ id }, position) => [id, position]))
  const disordered = [...account.messages.values()].flatMap((history) => {
    const positions = history
      .filter(({ role, request_id = '' }) => role === 'user' && !retries.has(request_id))
      .map(({ request_id = '' }) => written.get(request_id) ?? -1)
    return positions.filter((position, index) => position < (positions[index - 1] ?? 0))
  })

  // Their users were asked about messages that never reached the service: a page that reloads as it sends can't know.
  const askedInVain = [...retries].flatMap(([id, at]) =>
    posts.some((post) => idOf(post) === id && post.at < at) ? [] : id,
  )

  return {
    lost: lost.map(({ id }) => id),
    doubled: [...doubled],
    disordered,
    askedInVain,
    posts: posts.length,
  }
}
