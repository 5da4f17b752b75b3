import { AnswerError, isFinalRefusal, statusOf } from '#common/answer-error.ts'
import { attachmentManifest } from '#common/attachment-address.ts'
import { messageOf } from '#common/message-of.ts'
import { MAX_ATTACHMENT_BYTES } from '#common/records/attachment.ts'
import { compareText } from '../compare-text.ts'
import { withNamedLock } from '../named-lock.ts'
import type { QueueStorage } from '../queue-storage.ts'
import { createRetryTimer } from '../retry-timer.ts'
import type { BeforeSubmit } from '../runs.ts'
import { createSlots } from '../slots.ts'
import type { LocalAttachment } from '../uploads/local-attachment.ts'
import type { ClientContext } from './client-context.ts'
import { isBotConversation, isWhole, type MessageBody, type OutboxEntry } from './outbox-entry.ts'

export type OutboxOptions = {
  storage: QueueStorage<OutboxEntry>
  /** Makes one attempt. Awaits `beforeNativeSubmit` right before a message leaves for the agent runtime. */
  deliver(entry: OutboxEntry, beforeNativeSubmit: BeforeSubmit): Promise<unknown>
  /** Asks the agent runtime for its answer to a message that it may have; nothing when it hasn't. */
  reconcile(entry: OutboxEntry): Promise<unknown>
  /** Whether a message to the agent runtime would arrive now, as far as anybody can tell. */
  isReachable(): boolean
  clientContext(): ClientContext
  onAccepted(entry: OutboxEntry): void
}

/** The failure of a message that stays in the outbox, where its user can send it again. */
class RetainedMessageError extends Error {
  readonly outboxRetained = true
  readonly status: number | undefined

  constructor(cause: unknown) {
    super(messageOf(cause), { cause })
    this.status = statusOf(cause)
  }
}

/** Whether the outbox keeps the message that failed: then nothing has to be put back into the composer. */
export function retainedByOutbox(error: unknown) {
  return error instanceof RetainedMessageError
}

/**
 * One user's messages on their way to the service, kept on the device until it has them. Each conversation sends one at
 * a time, in order. What the agent runtime may already have is never sent again unless the user asks for it.
 */
export function openUserOutbox(
  owner: string,
  { storage, deliver, reconcile, isReachable, clientContext, onAccepted }: OutboxOptions,
  changed: () => void,
) {
  let entries: OutboxEntry[] = []
  const inTurn = createSlots(1)
  /** The user has left: what is being sent may still arrive, but nothing more is begun. */
  let hasEnded = false
  const retries = createRetryTimer(() => void startPass())
  /** The message that each conversation tries to send just now, by path. */
  const attempts = new Map<string, OutboxEntry>()
  const explicitRetries = new Set<OutboxEntry>()
  /** What those hear who wait for the service's answer to a message. */
  const answers = new Map<OutboxEntry, PromiseWithResolvers<unknown>>()
  /** Tells the user's other tabs which message has arrived, or was taken back. */
  const otherTabs = new BroadcastChannel(`message-outbox/${owner}`)
  otherTabs.onmessage = ({ data: { arrived, takenBack } }) => {
    if (arrived) return void settleArrived(arrived)
    const entry = find(takenBack)
    // This tab may not know yet that the message has failed.
    if (entry && entry.state !== 'accepted') drop(entry)
  }
  const loading = load()
  void startPass()

  const find = (id: string) => entries.find((entry) => entry.id === id)

  function publish(next = [...entries]) {
    entries = next
    changed()
  }

  /** Whoever waits for a message that nobody tries any more learns it. */
  function rejectAbandoned() {
    const tried = new Set(attempts.values())
    for (const [entry, { reject }] of answers) if (!tried.has(entry)) reject(new Error('Account changed'))
  }

  /** Shows a message at once, after all others. */
  function list(path: string, body: MessageBody) {
    const id = body.request_id || body.id
    if (!id) throw new Error('Message request ID is required')
    const known = find(id)
    if (known) return known
    const entry: OutboxEntry = {
      owner,
      id,
      path,
      body: { ...body, client_context: clientContext() },
      createdAt: timeAfter(entries.at(-1)),
      state: 'new',
      nativeAttempted: false,
    }
    publish([...entries, entry])
    return entry
  }

  /** Resolves once the device has the message. One follows the other, so that they keep their order. */
  async function keep(entry: OutboxEntry) {
    try {
      return await inTurn(() => store(entry))
    } catch (error) {
      // A text goes back to where it was written. Files stay with their message, to be sent again or taken back.
      if (entry.state === 'new' && entry.body.attachments?.length) entry.state = 'refused'
      else if (entry.state === 'new') drop(entry)
      throw error
    } finally {
      publish()
      void startPass()
    }
  }

  async function store(given: OutboxEntry) {
    await loading
    // The device may have had it already.
    const entry = find(given.id) ?? given
    if (entry.state === 'failed') await revive(entry)
    if (entry.state !== 'new') return entry
    const { attachments } = entry.body
    entry.body = { ...entry.body, attachments: attachments && (await Promise.all(attachments.map(ownFile))) }
    await storage.put({ ...entry, state: 'pending' })
    entry.state = 'pending'
    return entry
  }

  function drop(entry: OutboxEntry) {
    publish(entries.filter((each) => each !== entry))
  }

  async function revive(entry: OutboxEntry) {
    await storage.update(entry, { state: 'pending' })
    if (entry.state !== 'failed') return
    explicitRetries.add(entry)
    entry.state = 'pending'
  }

  /** Tries the oldest waiting message of every conversation that has no attempt in progress. */
  async function startPass() {
    try {
      await loading
    } catch {
      return // Whoever set the owner has been told.
    }
    if (hasEnded) return
    for (const entry of entries) {
      if (entry.state === 'pending' && !attempts.has(entry.path)) void attempt(entry)
    }
  }

  async function attempt(entry: OutboxEntry) {
    attempts.set(entry.path, entry)
    // Another tab of the same user has the same messages: it must see how this attempt ended before it makes its own.
    const accepted = await withNamedLock(`message-outbox/${owner}${entry.path}`, async () => {
      try {
        const answer = await exchange(entry)
        // The message has arrived whether or not its record can be removed: a record left over is settled when it is
        // loaded again.
        await storage.remove(entry).catch(() => {})
        otherTabs.postMessage({ arrived: entry.id })
        accept(entry, answer)
        return true
      } catch (error) {
        await fail(entry, error)
        return false
      }
    })
    attempts.delete(entry.path)
    if (hasEnded) rejectAbandoned()
    else if (accepted) void startPass()
    else if (entries.some(({ state }) => state === 'pending')) retries.schedule()
  }

  /** Resolves with the service's answer: the one it gave before, if it has the message already. */
  async function exchange(entry: OutboxEntry) {
    const stored = await storage.read(entry)
    if (stored) {
      adopt(entry, stored)
      if (stored.state === 'failed') throw new AnswerError('Message submission failed', 409)
    } else if (isBotConversation(entry.path)) {
      // Another tab has delivered it, or the browser has dropped its storage. The runtime knows which.
      entry.nativeAttempted = true
      await storage.put(entry)
    } else {
      return { accepted: true }
    }

    if (entry.nativeAttempted) {
      const answer = await reconcile(entry)
      if (answer) return answer
      if (!explicitRetries.has(entry)) {
        throw new AnswerError(
          'Submission could not be confirmed. Check the conversation before choosing Retry.',
          409,
        )
      }
    } else if (isBotConversation(entry.path) && !isReachable()) {
      // A message that leaves into an outage may have arrived or not, and only its user can decide what then. So the
      // runtime has to give a sign of life first; what it answers to this question doesn't matter.
      const answer = await reconcile(entry).catch((error: unknown) => {
        if ((statusOf(error) ?? 500) >= 500) throw error
      })
      if (answer) return answer
    }
    return deliver(entry, async () => {
      explicitRetries.delete(entry)
      await storage.update(entry, { nativeAttempted: true })
      entry.nativeAttempted = true
      entry.leftAt = new Date().toISOString()
      publish()
    })
  }

  function accept(entry: OutboxEntry, answer: unknown) {
    markAccepted(entry)
    retries.reset()
    if (!hasEnded) guard(() => onAccepted(entry))
    answers.get(entry)?.resolve(answer)
    answers.delete(entry)
  }

  function markAccepted(entry: OutboxEntry) {
    entry.body = { ...entry.body, attachments: entry.body.attachments?.map(attachmentManifest) }
    entry.state = 'accepted'
    publish()
  }

  async function settleArrived(id: string) {
    const entry = find(id)
    // A waiting message learns it from its own attempt.
    if (entry?.state !== 'failed' || (await storage.read(entry))) return
    if (entry.state === 'failed') accept(entry, { accepted: true })
  }

  async function fail(entry: OutboxEntry, error: unknown) {
    entry.leftAt = undefined
    publish()
    const outcome: Partial<OutboxEntry> = {}
    if (error instanceof Error && 'definitelyRejected' in error && error.definitelyRejected) {
      outcome.nativeAttempted = false
    }
    if (isFinalRefusal(error)) outcome.state = 'failed'
    if (Object.keys(outcome).length === 0) return
    try {
      await storage.update(entry, outcome)
    } catch {
      return // What the device doesn't remember did not happen: the message stays as it was and is tried again.
    }
    Object.assign(entry, outcome)
    publish()
    if (!outcome.state) return
    answers.get(entry)?.reject(new RetainedMessageError(error))
    answers.delete(entry)
  }

  async function load() {
    const stored = (await storage.load(owner)).filter(isWhole)
    for (const entry of stored) {
      if (entry.nativeAttempted !== undefined || !isBotConversation(entry.path)) continue
      entry.nativeAttempted = true
      await storage.update(entry, { nativeAttempted: true })
    }
    stored.sort(byTime)
    const known = new Set(stored.map(({ id }) => id))
    // What was sent while the others were read comes after them.
    for (const entry of entries.filter(({ id }) => !known.has(id))) {
      entry.createdAt = timeAfter(stored.at(-1))
      stored.push(entry)
    }
    publish(stored)
  }

  /** Takes over what a tab has left behind that was closed. */
  async function findLeft() {
    const listed = entries
    const stored = await storage.load(owner)
    // What was let go meanwhile may still have been read.
    const known = new Set([...listed, ...entries].map(({ id }) => id))
    const left = stored.filter((entry) => isWhole(entry) && !known.has(entry.id))
    if (left.length) publish([...entries, ...left].sort(byTime))
  }

  const admit = (path: string, body: MessageBody) => keep(list(path, body))

  return {
    loading,
    entries: () => entries,
    admit,

    async send(path: string, body: MessageBody): Promise<unknown> {
      const entry = await admit(path, body)
      if (entry.state === 'accepted') return { accepted: true }
      if (hasEnded) throw new Error('Account changed')
      const answer = answers.get(entry) ?? Promise.withResolvers<unknown>()
      answers.set(entry, answer)
      return answer.promise
    },

    async showWhile(path: string, body: MessageBody, work: () => Promise<void>) {
      const entry = list(path, body)
      entry.leftAt = entry.createdAt
      try {
        await work()
        markAccepted(entry)
      } catch (error) {
        drop(entry)
        throw error
      }
    },

    async retry(id: string) {
      const entry = find(id)
      if (entry?.state === 'refused') entry.state = 'new'
      else if (entry?.state !== 'failed') return
      publish()
      await keep(entry)
    },

    discard(id: string) {
      const entry = find(id)
      if (entry?.state !== 'refused' && entry?.state !== 'failed') return
      drop(entry)
      // A record left over brings the message back when it is loaded again.
      storage.remove(entry).catch(() => {})
      otherTabs.postMessage({ takenBack: id })
    },

    reconcile(path: string, savedIds: readonly string[]) {
      const saved = new Set(savedIds)
      const shown = entries.filter(
        ({ state, path: lane, id }) =>
          (state === 'accepted' || state === 'failed') && lane === path && saved.has(id),
      )
      if (!shown.length) return
      publish(entries.filter((entry) => !shown.includes(entry)))
      for (const entry of shown.filter(({ state }) => state === 'failed')) {
        // A record left over goes the next time.
        storage.remove(entry).then(
          () => otherTabs.postMessage({ arrived: entry.id }),
          () => {},
        )
      }
    },

    wake() {
      retries.end()
      loading.then(findLeft).then(startPass, startPass)
    },

    end() {
      hasEnded = true
      retries.cancel()
      otherTabs.onmessage = null
      rejectAbandoned()
    },
  }
}

const byTime = (a: OutboxEntry, b: OutboxEntry) => compareText(a.createdAt, b.createdAt)

/** Takes over what another tab did for the message. The bytes are the same, so views keep the ones they show. */
function adopt(entry: OutboxEntry, stored: OutboxEntry) {
  entry.nativeAttempted = stored.nativeAttempted
  entry.body.attachments?.forEach((file, index) => {
    Object.assign(file, stored.body.attachments?.[index], { blob: file.blob })
  })
}

/** Delivery notes its progress on the record, and what the disk holds may change or go: both are the outbox's own. */
async function ownFile(file: LocalAttachment) {
  if (file.size > MAX_ATTACHMENT_BYTES) throw new AnswerError('Files must be smaller than 25 MB.', 422)
  const { blob } = file
  return {
    ...file,
    blob: blob instanceof File ? new Blob([await blob.arrayBuffer()], { type: blob.type }) : blob,
  }
}

/** Messages are ordered by their time, also those written within one millisecond or across a clock that was set back. */
function timeAfter(last: OutboxEntry | undefined) {
  return new Date(Math.max(Date.now(), last ? Date.parse(last.createdAt) + 1 : 0)).toISOString()
}

/** A subscriber's mistake must not turn a delivered message into a failed one. */
export function guard(call: () => void) {
  try {
    call()
  } catch (error) {
    reportError(error)
  }
}
