/*
 * Carries one recording's sound to a transcription relay and its user's questions to the service,
 * reporting on both through one shared state object. Starting opens the sound journal and then
 * tries, with a delay after a failure, to register the meeting, get the relay's address, open the
 * news feed and connect. From then on the relay's events drive the status, and its turns feed the
 * transcript that goes along with questions. One promise stands for whatever the relay is being
 * waited for, so failure and disposal have a single place to reject. Disposal is final: after it,
 * no state change or late answer gets through.
 */
import type { LiveMeetingState } from '#bridge/contract.ts'
import { backoff } from '#common/backoff.ts'
import { messageOf } from '#common/message-of.ts'
import { requestPath } from '#common/request-path.ts'
import type { Clock } from '../../clock.ts'
import { t } from '../../texts.ts'
import type {
  LiveMeetingOptions,
  LiveRecording,
  LiveMeeting as RecordedMeeting,
  SoundSources,
} from '../equipment/live-meeting.ts'
import { createLiveAudio, type LiveAudio } from './live-audio.ts'
import type { LiveFeed, OpenLiveFeed } from './live-feed.ts'
import { createLiveQuestions } from './live-questions.ts'
import { type Api, createMeetingRequests, type Fetch } from './meeting-requests.ts'
import { createRelayClient, type RelayClient } from './relay-client.ts'
import type { TranscriptTurn } from './relay-messages.ts'
import type { OpenRelaySocket } from './relay-socket.ts'
import { sourceStampedText } from './source-stamped-text.ts'
import type { CreateVoiceDetector } from './voice-detector.ts'

/**
 * In milliseconds. When it runs out, the wait in #connect rejects, and #attempt takes that as a
 * failed try and plans the next one.
 */
const longestConnecting = 20_000

/** What the live meeting has of the computer. */
type LiveTools = {
  clock: Clock
  fetch: Fetch
  openSocket: OpenRelaySocket
  openFeed: OpenLiveFeed
  createDetector: CreateVoiceDetector
}

/**
 * Live transcription of one recording, from its first sound until the service has all of it. It keeps the sound in a
 * journal, connects for as long as that takes, and sends from the journal what the relay lacks. Whatever goes wrong
 * here, the recording itself goes on.
 */
export class LiveMeeting implements RecordedMeeting {
  readonly id: string
  /**
   * The questions hold this same object and read the status from it, so it is changed in place and
   * must not be replaced.
   */
  readonly state: LiveMeetingState = {
    enabled: true,
    status: 'connecting',
    botName: 'Main bot',
    transcript: '',
    error: '',
    replies: [],
  }
  botId?: string
  /**
   * Read anew at each question and sent along as its meeting platform. The request that creates
   * the meeting doesn't use it.
   */
  referenceSource = 'desktop'

  readonly #options: LiveMeetingOptions
  readonly #tools: LiveTools
  readonly #audio: LiveAudio
  readonly #request: Api
  readonly #questions: ReturnType<typeof createLiveQuestions>
  #feed: LiveFeed | undefined
  #relay: RelayClient | undefined
  /** The newest request that makes the meeting known to the service. It may have arrived without an answer. */
  #creation: Promise<unknown> | undefined
  /**
   * True from startRecording until a try succeeds, the account turns out to have no live service,
   * or something fails for good. Waiting between two tries counts too, so finish() cancels then.
   */
  #isStarting = false
  /** No more sound comes. */
  #isEnding = false
  #isDisposed = false
  /**
   * Does nothing until a retry is planned, so finish() and dispose() can call it at any time.
   */
  #stopRetry = () => {}
  /** Whoever waits for the relay, to be ready or to complete the transcript. */
  #wait: PromiseWithResolvers<void> | undefined

  constructor(options: LiveMeetingOptions, tools: LiveTools) {
    this.id = options.id
    this.#options = options
    this.#tools = tools
    this.#audio = createLiveAudio({
      ...tools,
      directory: options.directory,
      onFailure: (error) => this.#fail(error.message),
    })
    const credentials = (refresh: boolean) => options.credentials(options.owner, refresh)
    this.#request = createMeetingRequests({ ...tools, apiUrl: options.apiUrl, credentials })
    // #api is a field, so it is already set when the constructor's body runs, although it is
    // declared last. As an arrow function it can be handed on without losing its object.
    this.#questions = createLiveQuestions({
      ...options,
      ...tools,
      credentials,
      api: this.#api,
      state: this.state,
      show: (change) => this.#show(change),
      hasSound: () => this.#audio.length() > 0,
    })
  }

  prepareRecording() {
    try {
      this.#audio.open()
    } catch {
      // Tried again, and told, once the recording is wanted.
    }
  }

  /**
   * Returns without waiting for the connection. Failures reach the caller through the state, not
   * as an exception.
   */
  startRecording(recording: LiveRecording) {
    try {
      this.#audio.open()
    } catch (error) {
      return this.#fail(messageOf(error))
    }
    this.#isStarting = true
    void this.#attempt(recording, 0)
  }

  /**
   * One try runs the whole sequence again, from the capability request to a relay that is ready.
   * The number of failures so far goes to backoff and starts at 0.
   */
  async #attempt(recording: LiveRecording, attempts: number) {
    if (this.#isOver()) return
    try {
      // Object() turns an answer of null into an empty object, which then counts as not enabled. A
      // request that fails throws instead, and is tried again.
      const { enabled } = Object(await this.#api('/recordings/live-capability'))
      if (enabled !== true) {
        this.#isStarting = false
        return this.#show({
          status: 'unavailable',
          error: 'Live Q&A is unavailable for this account. Your recording is still being saved.',
        })
      }
      await this.start(recording)
      this.#isStarting = false
    } catch {
      // A failed journal or relay has already set its own status and error, which a retry message
      // must not cover.
      if (this.#isOver()) return
      this.#disconnect()
      const delay = backoff(attempts)
      this.#show({
        status: 'retrying',
        error: t(
          'Live Q&A could not connect. Retrying in {{count}} seconds. Your recording is still being saved.',
          { count: delay / 1_000 },
        ),
      })
      // Kept so that finish() and dispose() can call off the try that is waiting.
      this.#stopRetry = this.#tools.clock.after(delay, () => void this.#attempt(recording, attempts + 1))
    }
  }

  /**
   * Resolves when the relay is ready and throws otherwise, leaving it to the caller to try again.
   * With recover the meeting is taken as known to the service: nothing is listened to or created,
   * and the chat is told to expect earlier questions.
   */
  async start(recording: LiveRecording, { recover = false } = {}) {
    this.#audio.open()
    if (!recover) await this.#audio.listen()
    this.#requireOpen()
    if (!recover) {
      const { title, titleSource: title_source, startedAt: started_at } = recording
      const body = { id: this.id, title, source: 'desktop', title_source, started_at }
      // Stored before it is awaited, so that cancel() can wait for a request still under way. A
      // retry sends the same id again.
      this.#creation = this.#api('/recordings', { body })
      await this.#creation
    }
    const live = Object(await this.#api(requestPath('recordings', this.id, 'live'), { body: {} }))
    this.botId = live.bot_id
    this.#show({ botName: live.bot_name })
    if (recover) this.#questions.expectQuestions()
    const url = relayUrl(live.relay_url, this.#options.apiUrl)
    const { attachment_upload_url, runtime_url, supabase_anon_key } = Object(await this.#api('/config'))
    this.#questions.answeredBy({
      bot: live.bot_id,
      uploadUrl: attachment_upload_url ?? '',
      runtimeUrl: runtime_url ?? '',
    })
    // #api notices disposal alone. A journal that failed or a recording that ended during the
    // requests is caught here, before the feed and the relay are opened.
    this.#requireOpen()
    this.#listenToService(live.bot_id, supabase_anon_key ?? '')
    await this.#connect(url)
  }

  #listenToService(bot: string, key: string) {
    const { apiUrl, owner, credentials } = this.#options
    // Both can be taken out of their object because they work on enclosed variables and don't use
    // "this".
    const { refreshSoon, checkProcessing } = this.#questions
    this.#feed?.close()
    this.#feed = this.#tools.openFeed({
      origin: new URL(apiUrl).origin,
      key,
      id: this.id,
      bot,
      owner,
      token: () => credentials(owner, false),
      events: {
        // News may have been missed before the feed was connected, so the chat is read and the
        // processing checked at once. The check does nothing until the transcript is complete.
        connected: () => {
          refreshSoon()
          void checkProcessing()
        },
        chatChanged: refreshSoon,
        recordingChanged: () => void checkProcessing(),
      },
    })
  }

  async #connect(url: string) {
    const { clock, openSocket } = this.#tools
    const { owner, credentials } = this.#options
    this.#relay?.close()
    this.#relay = createRelayClient({
      url,
      id: this.id,
      token: () => credentials(owner, false),
      audio: this.#audio,
      clock,
      openSocket,
      events: {
        ready: () => {
          this.#show({ status: 'live', error: '' })
          this.#wait?.resolve()
        },
        interrupted: () =>
          this.#show({
            status: 'reconnecting',
            error: 'Connection interrupted. Audio is saved while transcription reconnects.',
          }),
        turn: (turn) => this.#takeTurn(turn),
        transcript: (transcript) => this.#show({ transcript }),
        behind: (seconds) => this.#tellDelay(seconds),
        complete: () => this.#complete(),
        failed: (error) => this.#fail(error.message),
      },
    })
    // Set before connect(), so that an event finds it. The timer holds on to this very promise, as
    // finish() later puts another one in #wait.
    const wait = Promise.withResolvers<void>()
    this.#wait = wait
    const stopWaiting = clock.after(longestConnecting, () =>
      wait.reject(new Error('Live transcription connection timed out; audio retained')),
    )
    this.#relay.connect()
    await wait.promise.finally(stopWaiting)
  }

  /**
   * Unfinished turns pass no segments, so a stamp from segments is left to final ones. The text
   * goes to the transcript for questions; the one on show comes from the relay's own transcript
   * event.
   */
  #takeTurn({ key, text, final, segments }: TranscriptTurn) {
    const stamped = sourceStampedText(text, final ? segments : undefined, this.#audio.hint)
    this.#questions.takeTurn(key, stamped, final)
  }

  /** Answers about what was said just now need a transcript that reaches so far. */
  #tellDelay(seconds: number) {
    // In other statuses the error field holds a message of their own.
    if (this.state.status !== 'live') return
    // Rounded to the nearest minute: 29 seconds give 0 and clear the message, 30 give 1, and 90
    // give 2.
    const minutes = Math.round(seconds / 60)
    const error = minutes > 0 ? t('The live transcript is {{count}} minutes behind.', { count: minutes }) : ''
    if (error !== this.state.error) this.#show({ error })
  }

  #complete() {
    this.#audio.close()
    this.#show({ status: 'complete', error: '' })
    this.#wait?.resolve()
    // Has to follow the change of status, since the check returns at once unless the state says
    // complete.
    void this.#questions.checkProcessing()
  }

  audio(pcm: Uint8Array, sources?: SoundSources) {
    this.#audio.take(pcm, sources)
  }

  setPaused(paused: boolean) {
    this.#audio.setPaused(paused)
    this.#relay?.pump()
  }

  /**
   * Before the first connection there is nothing to complete, so it cancels. After a failure it
   * throws what went wrong. Otherwise it waits for the relay, with no time limit of its own, and
   * rejects if the meeting fails or is disposed of meanwhile.
   */
  async finish() {
    this.#stopRetry()
    if (this.#isStarting || this.state.status === 'unavailable') return this.cancel()
    if (this.state.status === 'complete' || this.#isDisposed) return
    this.#isEnding = true
    this.#audio.end()
    if (this.state.status === 'failed' || !this.#relay) {
      this.#audio.close()
      throw new Error(this.state.error || 'Live transcript unavailable')
    }
    // The promise from #connect has already settled, so a new one is needed, and it must be in
    // place before the relay is told to finish.
    this.#wait = Promise.withResolvers()
    this.#relay.finish()
    await this.#wait.promise
  }

  async question(content: string, requestId: string, attachmentIds: string[] = []) {
    return this.#questions.ask(content, requestId, attachmentIds, this.referenceSource)
  }

  async uploadAttachment(id: string, name: string, mimeType: string, bytes: Uint8Array) {
    if (this.#isDisposed) throw new Error('Meeting chat unavailable')
    return this.#questions.upload({ id, name, mimeType, bytes })
  }

  async snapshotForChat(requestId: string, botId: string) {
    if (this.#isDisposed) throw new Error('Live meeting unavailable')
    return this.#questions.snapshot(requestId, botId)
  }

  async acknowledgeChat(requestId: string) {
    this.#questions.acknowledge(requestId)
  }

  answersAreSeen() {
    this.#questions.answersAreSeen()
  }

  /**
   * Once this resolves, no request to create the meeting is still under way, whether it succeeded
   * or not. Disposal comes first, so that no new one can begin.
   */
  async cancel() {
    this.dispose()
    await this.#creation?.catch(() => {})
  }

  dispose() {
    // Goes first, so that nothing set off by the closing below changes the state any more.
    this.#isDisposed = true
    this.#stopRetry()
    this.#questions.stop()
    this.#disconnect()
    this.#wait?.reject(new Error('Meeting chat closed'))
    this.#audio.close()
  }

  #disconnect() {
    this.#relay?.close()
    this.#relay = undefined
    this.#feed?.close()
    this.#feed = undefined
  }

  #fail(error: string) {
    if (this.#isDisposed || this.state.status === 'complete') return
    // Makes finish() throw the error from now on, where it would otherwise cancel.
    this.#isStarting = false
    this.#relay?.close()
    // Until the recording's end sound goes on being kept: it can be transcribed later.
    if (this.#isEnding) this.#audio.close()
    this.#show({ status: 'failed', error })
    this.#wait?.reject(new Error(error))
  }

  #show(change: Partial<LiveMeetingState>) {
    if (this.#isDisposed) return
    Object.assign(this.state, change)
    // Passes nothing along: whoever listens reads the state object.
    this.#options.changed()
  }

  /** Nothing may go on from a sound journal that has failed: it has a hole. */
  #isOver() {
    // An ending recording counts as over for new tries and connections, while the relay already at
    // work goes on to complete the transcript.
    return this.#isDisposed || this.#isEnding || ['complete', 'failed'].includes(this.state.status)
  }

  #requireOpen() {
    if (this.#isOver()) throw new Error('Meeting chat closed')
  }

  /** Whatever is answered after the end is dropped. */
  readonly #api: Api = async (path, request) => {
    // Keeps a request from being sent at all. An ended recording isn't refused here, because the
    // chat goes on after the transcript is complete.
    if (this.#isDisposed) throw new Error('Meeting chat closed')
    const answer = await this.#request(path, request)
    if (this.#isDisposed) throw new Error('Meeting chat closed')
    return answer
  }
}

/** Tokens and voices go to the relay: only over an encrypted connection, or to this same computer. */
function relayUrl(given: unknown, apiUrl: string) {
  // Without a given address the local default is used, which passes the check below only if the
  // API is on this computer too.
  const address = typeof given === 'string' && given ? given : 'ws://127.0.0.1:8156/v1/live'
  // An address that can't be parsed leaves the protocol undefined, and so ends in the error below.
  const { protocol, hostname } = URL.parse(address) ?? {}
  const isLocal = hostname === '127.0.0.1' && new URL(apiUrl).hostname === '127.0.0.1'
  if (protocol !== 'wss:' && !(protocol === 'ws:' && isLocal)) throw new Error('Invalid live service URL')
  return address
}
