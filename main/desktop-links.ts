import { systemClock } from './clock.ts'

/** What the web app asks of the desktop app: to record now, or to apply a calendar event's recording. */
type DesktopRecordingRequest = {
  /** Fresh for each request, so that a link counts once. */
  id: string
  owner: string
  /** Milliseconds since 1970. */
  expires: number
  eventId?: string
}

/** Resolves to false when nobody can take the request yet. */
type TakeRequest = (owner: string, eventId?: string) => Promise<boolean>

const longestValidity = 120_000
const mostRemembered = 128
const longestEventId = 2_048
const uuid = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i

/** Follows the app's links. Anybody can write one, so each is checked, and none counts twice. */
export class DesktopLinks {
  readonly #focus: () => void
  readonly #record: TakeRequest
  readonly #now: () => number
  #pending: DesktopRecordingRequest | undefined
  /** When the requests that were taken expire, by id. */
  readonly #seen = new Map<string, number>()
  #isRunning = false

  constructor(focus: () => void, record: TakeRequest, now = systemClock.now) {
    this.#focus = focus
    this.#record = record
    this.#now = now
  }

  receive(link: string) {
    if (link === 'korvel-bots://open') return this.#focus()
    const request = readRequest(link, this.#now())
    if (!request) return
    for (const [id, expires] of this.#seen) if (expires <= this.#now()) this.#seen.delete(id)
    if (this.#seen.has(request.id) || this.#seen.size >= mostRemembered) return
    this.#seen.set(request.id, request.expires)
    this.#pending = request
    this.#focus()
    void this.flush()
  }

  /** Hands the newest request over, if somebody can take it by now. */
  async flush(): Promise<void> {
    const request = this.#pending
    if (this.#isRunning || !request) return
    if (request.expires <= this.#now()) {
      this.#pending = undefined
      return
    }
    this.#isRunning = true
    // Whatever went wrong, the same request would go wrong again.
    const isDone = await this.#record(request.owner, request.eventId).catch(() => true)
    this.#isRunning = false
    if (this.#pending !== request) return this.flush()
    if (isDone) this.#pending = undefined
  }
}

function readRequest(link: string, now: number): DesktopRecordingRequest | undefined {
  const url = URL.parse(link)
  const isPlain =
    url?.protocol === 'korvel-bots:' &&
    !url.pathname &&
    !url.username &&
    !url.password &&
    !url.port &&
    !url.hash
  if (!isPlain || !['record', 'calendar-recording'].includes(url.host)) return undefined
  const parameter = (name: string) => url.searchParams.get(name) ?? ''
  const [id, owner, expires] = [parameter('request'), parameter('owner'), Number(parameter('expires') || NaN)]
  const isValid = Number.isSafeInteger(expires) && expires > now && expires <= now + longestValidity
  if (!uuid.test(id) || !uuid.test(owner) || !isValid) return undefined
  if (url.host === 'record') return { id, owner, expires }
  const eventId = parameter('event')
  return eventId.trim() && eventId.length <= longestEventId ? { id, owner, expires, eventId } : undefined
}
