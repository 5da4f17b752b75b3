import type { ThreadEvent } from '#common/records/thread-event.ts'

type Api = (path: string, method?: string, body?: unknown) => Promise<unknown>
type RecordingRemoval = { id: string; reason: string }

/** Tells once of each recording that the service discarded because nobody spoke, and says so to the service. */
export function createRecordingRemovalAlerts(api: Api, notify: () => void) {
  const shown = new Set<string>()
  let closed = false
  let running = false
  let dirty = false

  async function refresh() {
    dirty = true
    if (running || closed) return
    running = true
    while (dirty && !closed) {
      dirty = false
      // A failed pass is repeated by the next event; an unacknowledged notice stays listed until then.
      await readNotices().catch(() => {})
    }
    running = false
  }

  async function readNotices() {
    const removals = (await api('/recording-removals')) as RecordingRemoval[]
    if (closed) return
    const ids = removals.filter(({ reason }) => reason === 'no_speech').map(({ id }) => id)
    for (const id of ids) {
      if (shown.has(id)) continue
      shown.add(id)
      notify()
    }
    if (ids.length) await api('/recording-removals', 'POST', { ids })
  }

  void refresh()
  return {
    event(event: ThreadEvent | null) {
      const concerns =
        !event ||
        event.event_type === 'recording-removals' ||
        (event.event_type === 'recordings' && event.operation === 'DELETE')
      if (concerns) void refresh()
    },
    close() {
      closed = true
    },
  }
}
