import { chatTransport, requestApi } from './client.ts'
import { isMessagePost, type MessageBody, messageOutbox } from './outbox.ts'
import { nativeRunList } from './runs.ts'
import { lateError, within } from './time-limits.ts'

type Options = {
  requestApi: typeof requestApi
  chatTransport: typeof chatTransport
  outbox: Pick<typeof messageOutbox, 'setOwner' | 'send'>
  nativeRunList: typeof nativeRunList
}

/** A waiting time, or the caller's own way to give up. */
type RequestOptions = { timeoutMs: number; signal?: never } | { signal?: AbortSignal; timeoutMs?: never }

/**
 * One request of the application API in the name of one account; resolves with its JSON answer. Messages go through the
 * outbox, and a bot's runs are read from the agent runtime. Build paths that hold ids with `requestPath`.
 */
export type Api = <Answer = unknown>(
  path: string,
  method?: string,
  body?: unknown,
  options?: RequestOptions,
) => Promise<Answer>

const downloadTimeout = 60_000

export function createApi({ requestApi, chatTransport, outbox, nativeRunList }: Options) {
  /** Requests in the name of `owner`, or of nobody. They fail while somebody else is signed in. */
  return function apiOf(owner: string | null): Api {
    async function postMessage(path: string, body: unknown) {
      if (!owner) throw new Error('Account changed')
      await outbox.setOwner(owner)
      return outbox.send(owner, path, body as MessageBody)
    }

    function requestWithin<Answer>(timeoutMs: number, path: string, method: string, body: unknown) {
      const ending = new AbortController()
      return within(timeoutMs, requestApi<Answer>(path, method, body, ending.signal, owner), () => {
        ending.abort()
        throw lateError()
      })
    }

    return async <Answer>(path: string, method = 'GET', body?: unknown, options?: RequestOptions) => {
      if (isMessagePost(path, method)) return (await postMessage(path, body)) as Answer
      const bot = method === 'GET' && /^\/bots\/([^/?]+)\/runs$/.exec(path)?.[1]
      if (bot) {
        if (!owner) throw new Error('Account changed')
        return (await nativeRunList(owner, decodeURIComponent(bot), chatTransport, options?.signal)) as Answer
      }
      const isDownload = !options && path.startsWith('/files/download?')
      const timeoutMs = isDownload ? downloadTimeout : options?.timeoutMs
      return timeoutMs === undefined
        ? requestApi<Answer>(path, method, body, options?.signal, owner)
        : requestWithin<Answer>(timeoutMs, path, method, body)
    }
  }
}

export const apiOf = createApi({ requestApi, chatTransport, outbox: messageOutbox, nativeRunList })
