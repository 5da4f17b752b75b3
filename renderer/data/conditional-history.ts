type HeldPage = { revision: string; json: string }

type HistoryEnvelope = { _history: 1; revision?: unknown; unchanged?: unknown; data?: unknown }

const isEnvelope = (answer: unknown): answer is HistoryEnvelope =>
  typeof answer === 'object' && answer !== null && '_history' in answer && answer._history === 1

/**
 * Keeps the last read pages of message history, so that the service can answer "unchanged" instead of sending
 * one again. Callers get the page either way.
 */
export function createConditionalHistory(maxBytes = 8 * 1024 * 1024, maxPages = 64) {
  /** By request path, the page stored first in front. */
  const pages = new Map<string, HeldPage>()
  let scope = ''
  let bytes = 0

  function remove(path: string) {
    bytes -= sizeOf(pages.get(path)?.json ?? '')
    pages.delete(path)
  }

  function store(path: string, page: HeldPage) {
    if (sizeOf(page.json) > maxBytes) return
    remove(path)
    pages.set(path, page)
    bytes += sizeOf(page.json)
    for (const oldest of pages.keys()) {
      if (pages.size <= maxPages && bytes <= maxBytes) break
      remove(oldest)
    }
  }

  /** `account` names whose pages may be held; another one than before empties the store. */
  function prepare(account: string, path: string, method: string) {
    if (account !== scope) {
      pages.clear()
      bytes = 0
      scope = account
    }
    const isHistoryRead = method === 'GET' && /^\/bots\/[^/?]+\/messages(\?|$)/.test(path)
    if (!account || !isHistoryRead) return { path, accept: (answer: unknown) => answer }

    const held = pages.get(path)
    const revision = held ? `&revision=${encodeURIComponent(held.revision)}` : ''
    return {
      path: `${path}${path.includes('?') ? '&' : '?'}conditional=true${revision}`,
      accept(answer: unknown): unknown {
        if (!isEnvelope(answer)) return answer
        if (answer.unchanged === true) {
          if (!held || answer.revision !== held.revision) throw new Error('Invalid history validation')
          return JSON.parse(held.json)
        }
        if (typeof answer.revision !== 'string' || answer.data === undefined) {
          throw new Error('Invalid history response')
        }
        if (account === scope) store(path, { revision: answer.revision, json: JSON.stringify(answer.data) })
        return answer.data
      },
    }
  }

  return { prepare }
}

const sizeOf = (json: string) => json.length * 2
