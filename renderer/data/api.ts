import { chatTransport, initialize, requestApi } from './client.ts'
import { isMessagePost, type MessageBody, messageOutbox } from './outbox.ts'
import { nativeRunList } from './runs.ts'
import { t } from './texts.ts'

type Options = {
  initialize: typeof initialize
  requestApi: typeof requestApi
  chatTransport: typeof chatTransport
  outbox: Pick<typeof messageOutbox, 'setOwner' | 'send'>
  nativeRunList: typeof nativeRunList
}

/** A waiting time, or the caller's own way to give up. */
export type RequestOptions =
  { timeoutMs: number; signal?: never } | { signal?: AbortSignal; timeoutMs?: never }

const downloadTimeout = 60_000

export function createApi({ initialize, requestApi, chatTransport, outbox, nativeRunList }: Options) {
  async function requireOwner() {
    const session = await initialize()
    if (!session) throw new Error('Account changed')
    return session.user.id
  }

  async function postMessage(path: string, body: unknown) {
    const owner = await requireOwner()
    await outbox.setOwner(owner)
    return outbox.send(owner, path, body as MessageBody)
  }

  function requestWithin<Answer>(timeoutMs: number, path: string, method: string, body: unknown) {
    const controller = new AbortController()
    return new Promise<Answer>((resolve, reject) => {
      const timer = setTimeout(() => {
        reject(new Error(t('The backend took too long to respond.')))
        controller.abort()
      }, timeoutMs)
      requestApi<Answer>(path, method, body, controller.signal)
        .then(resolve, reject)
        .finally(() => clearTimeout(timer))
    })
  }

  /**
   * One request of the application API; resolves with its JSON answer. Messages go through the outbox, and a bot's
   * runs are read from the agent runtime. Build paths that hold ids with `requestPath`.
   */
  return async function api<Answer = unknown>(
    path: string,
    method = 'GET',
    body?: unknown,
    options?: RequestOptions,
  ): Promise<Answer> {
    if (isMessagePost(path, method)) return (await postMessage(path, body)) as Answer
    const bot = method === 'GET' && /^\/bots\/([^/?]+)\/runs$/.exec(path)?.[1]
    if (bot) {
      const owner = await requireOwner()
      return (await nativeRunList(owner, decodeURIComponent(bot), chatTransport, options?.signal)) as Answer
    }
    const isDownload = !options && path.startsWith('/files/download?')
    const timeoutMs = isDownload ? downloadTimeout : options?.timeoutMs
    return timeoutMs === undefined
      ? requestApi<Answer>(path, method, body, options?.signal)
      : requestWithin<Answer>(timeoutMs, path, method, body)
  }
}

export const api = createApi({ initialize, requestApi, chatTransport, outbox: messageOutbox, nativeRunList })
