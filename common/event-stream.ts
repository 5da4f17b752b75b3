import { AnswerError } from './answer-error.ts'

export type StreamEvent = { event: string; id: string; data: unknown }

type Options = {
  signal: AbortSignal
  /** The last event that the reader has: the service goes on behind it. */
  lastEventId?: string
}

/** How long the service may take to begin. How long it then tells nothing is its own affair. */
const longestJoin = 30_000

/**
 * Joins an event stream of the agent runtime and gives its events until it ends or the caller stops. Never joins
 * again by itself: how long to wait is for the caller to say.
 */
export async function* readEventStream(
  fetch: (url: string, init: RequestInit) => Promise<Response>,
  url: string,
  { signal, lastEventId }: Options,
): AsyncGenerator<StreamEvent, void> {
  const headers = { Accept: 'text/event-stream', ...(lastEventId && { 'Last-Event-ID': lastEventId }) }
  const joining = new AbortController()
  const timer = setTimeout(() => joining.abort(new Error('The event stream did not begin')), longestJoin)
  const answer = await fetch(url, { headers, signal: AbortSignal.any([signal, joining.signal]) }).finally(
    () => clearTimeout(timer),
  )
  if (!answer.ok || !answer.body) throw new AnswerError('The event stream could not be joined', answer.status)
  const reader = answer.body.pipeThrough(new TextDecoderStream()).getReader()
  const parse = createParser()
  try {
    for (let read = await reader.read(); !read.done; read = await reader.read()) yield* parse(read.value)
  } finally {
    // A stream that broke off has nothing left to cancel.
    await reader.cancel().catch(() => {})
  }
}

/** Takes the text of a stream piece by piece and gives the events that each piece completes. */
function createParser() {
  let rest = ''
  let fields = { event: 'message', id: '', data: [] as string[] }

  return function* parse(text: string): Generator<StreamEvent, void> {
    // A piece may end between the two characters of one line end.
    const lines = (rest + text).split(/\r\n|\n|\r(?!$)/)
    rest = lines.pop() ?? ''
    for (const line of lines) {
      if (line === '') {
        const { event, id, data } = fields
        fields = { event: 'message', id, data: [] }
        if (data.length > 0) yield { event, id, data: JSON.parse(data.join('\n')) }
        continue
      }
      const [, name, value = ''] = /^([^:]*)(?:: ?(.*))?$/s.exec(line) ?? []
      if (name === 'data') fields.data.push(value)
      else if (name === 'event' || name === 'id') fields[name] = value
    }
  }
}
