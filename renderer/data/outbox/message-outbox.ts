import { AnswerError, isFinalRefusal, statusOf } from '#common/answer-error.ts'
import { attachmentManifest } from '#common/attachment-address.ts'
import { withNamedLock } from '../named-lock.ts'
import type { QueueStorage } from '../queue-storage.ts'
import { createRetryTimer } from '../retry-timer.ts'
import type { BeforeSubmit } from '../runs.ts'
import { type LocalAttachment, largestAttachment } from '../uploads/local-attachment.ts'
import type { ClientContext } from './client-context.ts'
import { isBotConversation, isWhole, type MessageBody, type OutboxEntry } from './outbox-entry.ts'

type OutboxOptions = {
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

type Waiter = { resolve(answer: unknown): void; reject(error: Error): void }

/** The failure of a message that stays in the outbox, where its user can send it again. */
class RetainedMessageError extends Error {
  readonly outboxRetained = true
  readonly status: number | undefined

  constructor(cause: unknown) {
    super(cause instanceof Error ? cause.message : String(cause), { cause })
    this.status = statusOf(cause)
  }
}

/** Whether the outbox keeps the message that failed: then nothing has to be put back into the composer. */
export function retainedByOutbox(error: unknown) {
  return error instanceof RetainedMessageError
}

/**
 * The messages on their way to the service, kept on the device until it has them. Each conversation sends one at a
 * time, in order. What the agent runtime may already have is never sent again unless the user asks for it.
 */
export function createMessageOutbox({
  storage,
  deliver,
  reconcile,
  isReachable,
  clientContext,
  onAccepted,
}: OutboxOptions) {
  let owner: string | null = null
  let entries: OutboxEntry[] = []
  let loading: Promise<void> = Promise.resolve()
  let admission: Promise<unknown> = Promise.resolve()
  /** Changes with every `setOwner`: a load that ends later is of no use. */
  let generation = 0
  const retries = createRetryTimer(() => void startPass())
  const listeners = new Set<() => void>()
  /** Conversations with an attempt in progress, and the message it is for. */
  const lanes = new Map<string, string>()
  const explicitRetries = new Set<string>()
  const waiters = new Map<string, Waiter[]>()
  /** Tells the user's other tabs which message has arrived. */
  const otherTabs = new BroadcastChannel('message-outbox')
  otherTabs.addEventListener('message', ({ data }) => void settleArrived(data))

  const keyOf = (entry: Pick<OutboxEntry, 'owner' | 'id'>) => `${entry.owner}/${entry.id}`
  const laneOf = (entry: OutboxEntry) => entry.owner + entry.path

  /** The entry as it is listed now: who signs out and in again during an attempt has it loaded anew. */
  const listed = ({ owner: user, id }: OutboxEntry) =>
    user === owner ? entries.find((entry) => entry.id === id) : undefined

  function publish(changed = [...entries]) {
    entries = changed
    for (const listener of listeners) guard(listener)
  }

  function requireOwner(user: string) {
    if (user !== owner) throw new Error('Account changed')
  }

  function settle(key: string, settleOne: (waiter: Waiter) => void) {
    const settled = waiters.get(key) ?? []
    waiters.delete(key)
    settled.forEach(settleOne)
  }

  /** Nobody tries the messages of a former owner: whoever waits for one learns it, unless an attempt may still end well. */
  function rejectAbandoned() {
    const tried = new Set(lanes.values())
    for (const key of [...waiters.keys()]) {
      if (key.startsWith(`${owner}/`) || tried.has(key)) continue
      settle(key, ({ reject }) => reject(new Error('Account changed')))
    }
  }

  /** Resolves once the messages of `user` are listed, however often the account changes meanwhile. */
  async function listedFor(user: string) {
    let awaited: Promise<void>
    do {
      requireOwner(user)
      awaited = loading
      await awaited
    } while (awaited !== loading)
    requireOwner(user)
  }

  /** Shows a message at once, after all others. */
  function list(user: string, path: string, body: MessageBody) {
    requireOwner(user)
    const id = body.request_id || body.id
    if (!id) throw new Error('Message request ID is required')
    const known = entries.find((entry) => entry.id === id)
    if (known) return known
    const entry: OutboxEntry = {
      owner: user,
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
  async function admit(entry: OutboxEntry) {
    const admitted = admission.then(() => store(entry))
    admission = admitted.catch(() => {})
    try {
      return await admitted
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
    const user = given.owner
    await listedFor(user)
    // The device may have had it already.
    const entry = listed(given) ?? given
    if (entry.state === 'failed') await revive(entry)
    if (entry.state !== 'new') return entry
    const { attachments } = entry.body
    entry.body = { ...entry.body, attachments: attachments && (await Promise.all(attachments.map(ownFile))) }
    await storage.put({ ...entry, state: 'pending' })
    await listedFor(user)
    // Who left and came back meanwhile may have had it loaded already.
    const loaded = listed(entry)
    if (!loaded) publish([...entries, entry])
    else if (loaded !== entry) return loaded
    entry.state = 'pending'
    return entry
  }

  function drop(entry: OutboxEntry) {
    publish(entries.filter((each) => each !== entry))
  }

  async function revive(entry: OutboxEntry) {
    await storage.update(entry, { state: 'pending' })
    if (entry.state !== 'failed' || listed(entry) !== entry) return
    explicitRetries.add(keyOf(entry))
    entry.state = 'pending'
  }

  /** Tries the oldest waiting message of every conversation that has no attempt in progress. */
  async function startPass() {
    try {
      await loading
    } catch {
      return // Whoever set the owner has been told.
    }
    const claimed = new Set<string>()
    for (const entry of entries) {
      if (entry.state !== 'pending' || claimed.has(entry.path)) continue
      claimed.add(entry.path)
      if (!lanes.has(laneOf(entry))) void attempt(entry)
    }
  }

  async function attempt(entry: OutboxEntry) {
    const lane = laneOf(entry)
    lanes.set(lane, keyOf(entry))
    // Another tab of the same user has the same messages: it must see how this attempt ended before it makes its own.
    const accepted = await withNamedLock(`message-outbox/${lane}`, async () => {
      try {
        const answer = await exchange(entry)
        // The message has arrived whether or not its record can be removed: a record left over is settled when it is
        // loaded again.
        await storage.remove(entry).catch(() => {})
        otherTabs.postMessage(keyOf(entry))
        accept(entry, answer)
        return true
      } catch (error) {
        await fail(entry, error)
        return false
      }
    })
    lanes.delete(lane)
    rejectAbandoned()
    if (accepted) void startPass()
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
      if (!explicitRetries.has(keyOf(entry))) {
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
      explicitRetries.delete(keyOf(entry))
      await storage.update(entry, { nativeAttempted: true })
      entry.nativeAttempted = true
      entry.leftAt = new Date().toISOString()
      publish()
    })
  }

  function accept(entry: OutboxEntry, answer: unknown) {
    const current = listed(entry)
    if (current) {
      markAccepted(current)
      retries.reset()
      guard(() => onAccepted(current))
    }
    settle(keyOf(entry), ({ resolve }) => resolve(answer))
  }

  function markAccepted(entry: OutboxEntry) {
    entry.body = { ...entry.body, attachments: entry.body.attachments?.map(attachmentManifest) }
    entry.state = 'accepted'
    publish()
  }

  async function settleArrived(key: string) {
    const entry = entries.find((each) => keyOf(each) === key)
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
    const current = listed(entry)
    if (current) {
      Object.assign(current, outcome)
      publish()
    }
    if (outcome.state) settle(keyOf(entry), ({ reject }) => reject(new RetainedMessageError(error)))
  }

  function setOwner(next: string | null) {
    if (next === owner) return loading
    owner = next
    generation += 1
    retries.cancel()
    explicitRetries.clear()
    publish([])
    rejectAbandoned()
    loading = next === null ? Promise.resolve() : load(next)
    return loading
  }

  async function load(user: string) {
    const mine = generation
    try {
      const stored = (await storage.load(user)).filter(isWhole)
      for (const entry of stored) {
        if (entry.nativeAttempted !== undefined || !isBotConversation(entry.path)) continue
        entry.nativeAttempted = true
        await storage.update(entry, { nativeAttempted: true })
      }
      if (generation !== mine) return
      stored.sort(byTime)
      const known = new Set(stored.map(({ id }) => id))
      // What was sent while the others were read comes after them.
      for (const entry of entries.filter(({ id }) => !known.has(id))) {
        entry.createdAt = timeAfter(stored.at(-1))
        stored.push(entry)
      }
      publish(stored)
      void startPass()
    } catch (error) {
      if (generation === mine) {
        owner = null
        loading = Promise.resolve()
      }
      throw error
    }
  }

  /** Takes over what a tab has left behind that was closed. */
  async function findLeft() {
    const mine = generation
    const stored = owner === null ? [] : await storage.load(owner)
    if (generation !== mine) return
    const left = stored.filter((one) => isWhole(one) && !entries.some(({ id }) => id === one.id))
    if (left.length) publish([...entries, ...left].sort(byTime))
  }

  return {
    subscribe(listener: () => void) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    getSnapshot: () => entries,

    /** Lists the messages of another user, or of none; resolves once they are loaded. */
    setOwner,

    /** Resolves once the message is safe on the device; its delivery follows by itself. */
    async enqueue(user: string, path: string, body: MessageBody) {
      const { id } = await admit(list(user, path, body))
      return { queued: true as const, id }
    },

    /** Lists a message that goes its own way: while `work` sends it, and then until the history shows it. */
    async showWhile(user: string, path: string, body: MessageBody, work: () => Promise<void>) {
      const entry = list(user, path, body)
      entry.leftAt = entry.createdAt
      try {
        await work()
        markAccepted(entry)
      } catch (error) {
        drop(entry)
        throw error
      }
    },

    /** Resolves with the service's answer, however long that takes; rejects when the service refuses the message. */
    async send(user: string, path: string, body: MessageBody): Promise<unknown> {
      const entry = await admit(list(user, path, body))
      if (entry.state === 'accepted') return { accepted: true }
      const key = keyOf(entry)
      return new Promise((resolve, reject) => {
        waiters.set(key, [...(waiters.get(key) ?? []), { resolve, reject }])
      })
    },

    /** Sends a failed message again, as its user asks, even if the runtime can't tell whether it has it. */
    async retry(id: string) {
      const entry = entries.find((candidate) => candidate.id === id)
      if (entry?.state === 'refused') entry.state = 'new'
      else if (entry?.state !== 'failed') return
      publish()
      await admit(entry)
    },

    /** Takes a message back that the device never had. */
    discard(id: string) {
      const entry = entries.find((candidate) => candidate.id === id)
      if (entry?.state === 'refused') drop(entry)
    },

    /** Lets go of what the conversation's history shows by now, also of what was taken for failed. */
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
          () => otherTabs.postMessage(keyOf(entry)),
          () => {},
        )
      }
    },

    /** Tries everything now: the network or the user may be back. */
    wake() {
      retries.end()
      loading.then(findLeft).then(startPass, startPass)
    },
  }
}

const byTime = (a: OutboxEntry, b: OutboxEntry) =>
  Number(a.createdAt > b.createdAt) - Number(a.createdAt < b.createdAt)

/** Takes over what another tab did for the message. The bytes are the same, so views keep the ones they show. */
function adopt(entry: OutboxEntry, stored: OutboxEntry) {
  entry.nativeAttempted = stored.nativeAttempted
  entry.body.attachments?.forEach((file, index) => {
    Object.assign(file, stored.body.attachments?.[index], { blob: file.blob })
  })
}

/** Delivery notes its progress on the record, and what the disk holds may change or go: both are the outbox's own. */
async function ownFile(file: LocalAttachment) {
  if (file.size > largestAttachment) throw new AnswerError('Files must be smaller than 25 MB.', 422)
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
function guard(call: () => void) {
  try {
    call()
  } catch (error) {
    reportError(error)
  }
}
