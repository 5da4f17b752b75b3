import type { PendingRecording, RecordingPhase } from '#bridge/contract.ts'
import { messageOf } from '#common/message-of.ts'
import type { Clock } from '../clock.ts'
import { t } from '../texts.ts'
import type { CaptureEngine } from './equipment/capture-engine.ts'
import type { TitleSource } from './equipment/meeting-detection.ts'
import { RecordingAuthError } from './recording-auth-requests.ts'
import type { RecordingFolders } from './recording-folders.ts'
import { createRecordingLimit } from './recording-limit.ts'

/** The service is heard every five minutes at least. */
const outagePause = 4 * 60_000

/** The signed-in user, as far as recording knows them. */
type RecordingSession = {
  /** The user's id. */
  owner: string
  /** An access token. */
  token: string
}

type ActiveRecording = { id: string; owner: string; title: string }

/** What became of a meeting that should be deleted on the service: it may have arrived there complete. */
export type RemoteRemoval = 'removed' | 'complete'

type ControllerOptions = {
  engine: CaptureEngine
  folders: RecordingFolders
  clock: Clock
  /** Told after every change that the user can see. */
  changed: () => void
  /** Told when the service has a recording of the user who is signed in. */
  saved: (id: string) => void
  /** Deletes a recording on the service, in the name of the token's user. One that turns out to be complete there stays. */
  removeRemote: (id: string, token: string) => Promise<RemoteRemoval>
  /** Told before a recording is stopped because it has run for too long. */
  onLimit?: () => void
}

/**
 * The one recording that runs at a time, and those that wait on this computer.
 *
 * Starting, confirming, pausing, resuming and stopping happen one at a time. They never reject: what went wrong stands
 * in `error`, and with the recording. A stopped recording is uploaded beside whatever is captured next.
 */
export class RecordingController {
  session: RecordingSession | null = null
  /** What is being captured, from the moment that somebody starts it until it is safe in its folder. */
  active: ActiveRecording | null = null
  /** The user's recordings that are neither uploaded nor thrown away, without the active one. */
  pending: PendingRecording[] = []
  /** Nobody has said yet that the active recording should be kept: stopping it throws it away. */
  provisional = false
  error = ''
  retryingId: string | null = null
  shuttingDown = false

  /** The recording that `error` tells of, when it is one that waits. */
  #failure = { id: '', error: '' }
  readonly #options: ControllerOptions
  #capture: Exclude<RecordingPhase, 'uploading'> = 'idle'
  /** Stopped recordings on their way to the service. */
  readonly #outgoing = new Set<string>()
  /** Recordings that their user threw away while they were being stopped or sent. */
  readonly #discarded = new Set<string>()
  readonly #removals = new Set<string>()
  /**
   * When recordings were last sent again by themselves, since their owner came. A refused token would go on for ever,
   * and each attempt makes the service tell of something new, after which it is heard again.
   */
  readonly #recoveryAttempts = new Map<string, number>()
  /** What runs. Whoever waits for it must look again in the same step: of several that wait, one begins the next. */
  #operation: Promise<void> | undefined
  /** Resolves with the newest upload. Two at once would only slow each other down, so each waits for the one before. */
  #lastUpload: Promise<unknown> = Promise.resolve()
  #newestRefresh = 0
  /** Settles with the newest look at the folders. */
  #refreshed: Promise<void> = Promise.resolve()
  readonly #limit: ReturnType<typeof createRecordingLimit>

  constructor(options: ControllerOptions) {
    this.#options = options
    this.#limit = createRecordingLimit(options.clock, {
      changed: options.changed,
      end: () => {
        options.onLimit?.()
        void this.stop()
      },
    })
  }

  get limitWarning() {
    return this.#limit.warning
  }

  get phase(): RecordingPhase {
    return this.#capture === 'idle' && this.#outgoing.size > 0 ? 'uploading' : this.#capture
  }

  /** What is on its way to the service. */
  get sending() {
    return [...this.#outgoing, ...(this.retryingId === null ? [] : [this.retryingId])]
  }

  /** Nothing is captured, so the next recording can begin. */
  get isFree() {
    return this.#capture === 'idle' && !this.#operation && !this.shuttingDown
  }

  async start(
    title: string = t('New meeting (title)'),
    titleSource: TitleSource = 'placeholder',
    countdown = false,
  ) {
    const { engine, changed } = this.#options
    if (!this.isFree || !this.session) return
    const recording = { id: crypto.randomUUID(), owner: this.session.owner, title }
    this.active = recording
    this.provisional = countdown
    this.#capture = 'starting'
    changed()
    await this.#run(async () => {
      try {
        await engine.start({ ...recording, titleSource, countdown })
      } catch (error) {
        if (countdown || this.#discarded.has(recording.id)) {
          await engine.stop().catch(() => {})
          await this.#cancel(recording.id).catch(() => {})
        }
        this.provisional = false
        this.active = null
        throw error
      }
      this.#limit.begin()
      this.#capture = 'recording'
      changed()
    })
  }

  /** Keeps the provisional recording. When that fails it stays provisional and goes on. */
  async confirmCountdown() {
    while (this.#operation) await this.#operation
    const { active } = this
    if (!this.provisional || !active) return
    const { engine, folders, changed } = this.#options
    await this.#run(async () => {
      await folders.confirmCountdown(active.id)
      engine.confirmCountdown(active.id)
      if (this.active !== active) return
      this.provisional = false
      changed()
    })
  }

  pause = () => this.#switch('recording', 'paused', () => this.#options.engine.pause())
  resume = () => this.#switch('paused', 'recording', () => this.#options.engine.resume())

  async #switch(from: 'recording' | 'paused', to: 'recording' | 'paused', work: () => Promise<void>) {
    // What the user asks for while the recording is being confirmed counts, too.
    while (this.#operation) await this.#operation
    const { active } = this
    if (this.phase !== from) return
    await this.#run(async () => {
      await work()
      // It may have ended by itself meanwhile.
      if (this.active !== active || this.phase !== from) return
      this.#capture = to
      this.#options.changed()
    })
  }

  /**
   * Stops the recording, and then uploads it or leaves it on this computer. Resolves once it is safe in its folder. One
   * that nobody has confirmed is thrown away.
   */
  async stop({ upload = true } = {}) {
    const { engine, changed } = this.#options
    while (this.#operation) await this.#operation
    const { active } = this
    if (!active) return
    if (this.provisional) this.#discarded.add(active.id)
    this.provisional = false
    this.#limit.clear()
    this.#capture = 'stopping'
    changed()
    const isUnwanted = () => this.#discarded.has(active.id)
    await this.#run(async () => {
      try {
        await engine.stop().finally(() => isUnwanted() && this.#cancel(active.id))
      } finally {
        // Not sooner: what is being thrown away must not show up among the pending ones.
        this.active = null
      }
      if (upload && !isUnwanted()) this.#send(active)
    }, active)
  }

  /**
   * Throws a recording away, the one that runs unless another is named, however far it has come by now: also while it
   * begins, is being stopped for another reason, or is being sent.
   */
  async discard(id = this.active?.id) {
    if (id === undefined) return
    this.#discarded.add(id)
    // On disk as well, should the app end before the recording is gone.
    await this.#options.folders.discard(id).catch(() => {})
    if (this.active?.id === id) return this.stop()
    // Nobody need wait for it any more, not even the app's end.
    this.#endSending(id)
    this.#options.changed()
    await this.#cancel(id)
    this.#forgetFailure(id)
    await this.refresh()
  }

  /** Throws the active recording away unless somebody keeps it, perhaps just now. Resolves to whether it is gone. */
  async discardProvisional() {
    const { active } = this
    while (this.#operation) await this.#operation
    if (this.provisional) await this.stop()
    // The next one may have begun already.
    return this.active !== active
  }

  /** Throws it away for good, on the service too unless that has forgotten it already. */
  #cancel(id: string, isForgotten = false) {
    const { engine, folders } = this.#options
    return folders.cancel(id, isForgotten, engine.forget(id))
  }

  #send(recording: ActiveRecording) {
    this.#outgoing.add(recording.id)
    this.#capture = 'idle'
    // What goes wrong stands in `error`, and with the recording.
    this.#upload(recording, { retry: false }).catch(() => {})
    this.#options.changed()
  }

  /**
   * Uploads a pending recording again, also while another one runs: after whatever begins, ends or is sent just now.
   * Rejects when that fails.
   */
  async retry(id: string): Promise<void> {
    while (this.#operation || this.retryingId !== null) await (this.#operation ?? this.#lastUpload)
    const { session } = this
    const recording = this.pending.find((pending) => pending.id === id && !pending.isUnwanted)
    if (!session || !recording || this.shuttingDown || this.#removals.has(id)) return
    this.retryingId = id
    const sent = this.#upload({ ...recording, owner: session.owner }, { retry: true })
    this.#options.changed()
    await sent
  }

  #upload(recording: ActiveRecording, how: { retry: boolean }) {
    const sent = this.#lastUpload.then(() => this.#bring(recording, how))
    this.#lastUpload = sent.catch(() => {})
    return sent
  }

  /** Resolves once every recording that was being sent has arrived, or has failed to. */
  async whenSent() {
    await this.#lastUpload
  }

  /** Resolves once the service has the recording, or nobody wants it any more. */
  async #bring({ id, title, owner }: ActiveRecording, { retry }: { retry: boolean }) {
    const { engine, folders, saved } = this.#options
    try {
      if (this.session?.owner !== owner) throw new RecordingAuthError(anotherAccount())
      const recording = { id, title, retry }
      await folders.upload(recording, (signal) => engine.complete(recording, signal))
      // Not only once that is read anew: with hundreds of folders the next look may begin before this one has ended.
      this.pending = this.pending.filter((known) => known.id !== id)
      this.#forgetFailure(id)
      if (this.session?.owner === owner && !this.#discarded.has(id)) saved(id)
    } catch (error) {
      if (this.#discarded.has(id)) return
      // What is being captured meanwhile has nothing to do with it, and whoever tries again is told by `retry`.
      if (!retry && this.#capture === 'idle') this.#tell(error, { id, owner })
      // Noted anew, it would be told anew, too.
      const isSameOutage = isOutage(error) && this.pending.some((known) => known.id === id && isOutage(known))
      if (!isSameOutage) await folders.failed(id, messageOf(error), cureOf(error)).catch(() => {})
      throw error
    } finally {
      this.#outgoing.delete(id)
      // What was tried again is still listed as it was before. It counts as being sent until that is read anew.
      await this.refresh().catch(() => {})
      this.#endSending(id)
      this.#options.changed()
    }
  }

  #endSending(id: string) {
    this.#outgoing.delete(id)
    if (this.retryingId === id) this.retryingId = null
  }

  /**
   * Deletes a pending recording, on the service first. While that can't be done it stays listed, but is never sent. What
   * is being sent is thrown away at once, and deleted on the service as soon as that can be reached.
   */
  async remove(id: string) {
    const { folders, removeRemote } = this.#options
    const { session } = this
    const isBeingSent = this.sending.includes(id)
    const isHere = isBeingSent || this.pending.some((pending) => pending.id === id)
    if (!session || !isHere || this.#removals.has(id)) throw new Error(t('Pending recording unavailable.'))
    this.#removals.add(id)
    try {
      if (isBeingSent) return await this.discard(id)
      await folders.unwanted(id)
      const removal = await removeRemote(id, session.token)
      if (this.session?.owner !== session.owner) throw new Error(t('Recording account changed.'))
      await (removal === 'complete' ? folders.uploaded(id) : this.#cancel(id, true))
      this.#forgetFailure(id)
    } finally {
      await this.refresh().finally(() => this.#removals.delete(id))
    }
  }

  /** Says what went wrong with a recording, unless somebody else is signed in by now. */
  #tell(error: unknown, { id, owner }: Pick<ActiveRecording, 'id' | 'owner'>) {
    if (owner !== this.session?.owner) return
    this.error = messageOf(error)
    this.#failure = { id, error: this.error }
  }

  /** What went wrong with a recording is over once that has arrived, or is gone. */
  #forgetFailure(id: string) {
    if (this.#failure.id === id && this.#failure.error === this.error) this.error = ''
  }

  /** The engine stopped by itself. What it has recorded so far stays. */
  interrupted(error: Error) {
    const { folders, changed } = this.#options
    const { active, provisional } = this
    this.error = error.message
    // An engine that complains while or after it is stopped must not disturb that, nor the upload.
    if (active && (this.#capture === 'recording' || this.#capture === 'paused')) {
      this.#limit.clear()
      this.provisional = false
      this.active = null
      this.#capture = 'idle'
      this.#failure = { id: active.id, error: error.message }
      const isUnwanted = provisional || this.#discarded.has(active.id)
      const noted = isUnwanted ? this.#cancel(active.id) : folders.failed(active.id, error.message)
      void noted
        .catch(() => {})
        .then(() => this.refresh())
        .catch(() => {})
    }
    changed()
  }

  /** Takes who is signed in now. A recording of somebody else ends, and stays on this computer for them. */
  async setSession(session: RecordingSession | null) {
    const { folders, changed } = this.#options
    const previous = this.session?.owner
    this.session = session
    if (session?.owner !== previous) {
      this.pending = []
      this.error = ''
      this.#recoveryAttempts.clear()
    }
    changed()
    if (session?.owner !== previous) {
      while (this.#operation) await this.#operation
      const { active, provisional } = this
      // Whoever signed out may be back by now.
      if (active && active.owner !== this.session?.owner) {
        await this.stop({ upload: false })
        if (!provisional) await folders.failed(active.id, anotherAccount(), { authRequired: true })
      }
    }
    await this.refresh()
    this.#removeUnwanted()
    if (session) void this.#recover(session.owner, needsSignIn)
  }

  /** The service can be reached: what an outage kept back is sent, and what was thrown away in it deleted there. */
  serviceAnswers() {
    const isDue = (recording: PendingRecording) => needsSignIn(recording) || isOutage(recording)
    if (this.session) void this.#recover(this.session.owner, isDue)
    void this.refresh()
      .then(() => this.#removeUnwanted())
      .catch(() => {})
  }

  /** Tries again to remove what could not be removed. Not after each look: every try ends with one. */
  #removeUnwanted() {
    for (const { id, isUnwanted } of this.pending)
      if (isUnwanted && !this.#removals.has(id)) void this.remove(id).catch(() => {})
  }

  /** It only waited for its owner, who is back: it is being sent, or will be by itself. */
  isReturning({ id, authRequired }: PendingRecording) {
    return this.retryingId === id || (authRequired === true && !this.#recoveryAttempts.has(id))
  }

  /** Sends what only waited for its owner to sign in or for an outage to end, unless something is being captured. */
  async #recover(owner: string, isDue: (recording: PendingRecording) => boolean) {
    const { clock } = this.#options
    const lastAttempt = ({ id }: PendingRecording) => this.#recoveryAttempts.get(id) ?? 0
    // One that the service never takes holds up no other.
    const due = this.pending.filter(isDue).toSorted((one, other) => lastAttempt(one) - lastAttempt(other))
    for (const recording of due) {
      const { id } = recording
      while (this.#operation || this.retryingId !== null) await (this.#operation ?? this.#lastUpload)
      if (!this.isFree || this.session?.owner !== owner) return
      // Its owner has been away meanwhile: it is sent once it is listed again.
      if (!this.pending.some((known) => known.id === id)) continue
      const isDueAgain = isOutage(recording) && clock.uptime() - lastAttempt(recording) >= outagePause
      if (this.#recoveryAttempts.has(id) && !isDueAgain) continue
      this.#recoveryAttempts.set(id, clock.uptime())
      try {
        await this.retry(id)
      } catch (error) {
        // The others would fail as well, and wait on.
        if (needsSignIn(error) || isOutage(error)) return
      }
    }
  }

  /** Reads anew which recordings wait. */
  refresh() {
    this.#newestRefresh += 1
    this.#refreshed = this.#look(this.#newestRefresh)
    return this.#refreshed
  }

  async #look(own: number): Promise<void> {
    const owner = this.session?.owner
    const pending = owner === undefined ? [] : await this.#options.folders.pending(owner)
    // An older look at the folders may still have seen what is gone by now. Whoever waits for it needs the newest.
    if (own !== this.#newestRefresh) return this.#refreshed
    if (this.session?.owner === owner)
      this.pending = pending.filter(({ id }) => id !== this.active?.id && !this.#outgoing.has(id))
    this.#options.changed()
  }

  /** Resolves when the app may end: what runs is stopped and kept on this computer, an upload is finished. */
  async shutdown() {
    this.shuttingDown = true
    while (this.#operation) await this.#operation
    const kept = this.provisional ? null : this.active
    await this.stop({ upload: false })
    await this.whenSent()
    if (kept && !this.#discarded.has(kept.id))
      await this.#options.folders.failed(kept.id, t('Recording needs attention. Local files retained.'))
  }

  #run(work: () => Promise<void>, recording = this.active): Promise<void> {
    this.error = ''
    this.#operation = this.#perform(work, recording)
    return this.#operation
  }

  async #perform(work: () => Promise<void>, recording: ActiveRecording | null) {
    const { folders, changed } = this.#options
    try {
      await work()
    } catch (error) {
      if (recording) {
        this.#tell(error, recording)
        await folders.failed(recording.id, messageOf(error), cureOf(error)).catch(() => {})
      } else this.error = messageOf(error)
    }
    this.#operation = undefined
    if (this.#capture !== 'recording' && this.#capture !== 'paused') this.#capture = 'idle'
    try {
      await this.refresh()
    } catch (error) {
      this.error = messageOf(error)
      changed()
    }
  }
}

const anotherAccount = () => t('Sign in to the recording’s account to save it. Local files retained.')
const needsSignIn = (error: unknown) => Object(error).authRequired === true
const isOutage = (error: unknown) => Object(error).isOutage === true
const cureOf = (error: unknown) => ({ authRequired: needsSignIn(error), isOutage: isOutage(error) })
