import type { ThreadEvent } from '#common/records/thread-event.ts'
import { requestPath } from '#common/request-path.ts'

type Api = (path: string) => Promise<unknown>

/** What a meeting and its recording, which share one id, tell of their progress. */
export type ProcessingRow = { id: string; status?: string | null; processing_status?: string | null }

const transferring = ['uploading', 'queued', 'preparing', 'transcribing']
const processing = ['queued', 'running', 'waiting']

export function meetingFailed({ status, processing_status }: Omit<ProcessingRow, 'id'>) {
  return (
    ['failed', 'uncertain'].includes(status ?? '') ||
    ['failed', 'stopped', 'canceled'].includes(processing_status ?? '')
  )
}

/** Tells once when a meeting or recording turns failed, whichever screen is open; re-reads only what changed. */
export function createMeetingFailureAlerts(api: Api, notify: (row: ProcessingRow) => void) {
  const snapshots = new Map<string, ProcessingRow>()
  const failed = new Map<string, boolean>()
  const transfers = new Set<string>()
  const pending = new Set<string>()
  /** What to read again, one path for each id. */
  const dirty = new Map<string, string>()
  let closed = false
  let running = false
  let timer: ReturnType<typeof setTimeout> | undefined

  function remember(row: ProcessingRow, alert: boolean) {
    const snapshot = { ...snapshots.get(row.id), ...row }
    snapshots.set(row.id, snapshot)
    const isFailed = meetingFailed(snapshot)
    if (alert && isFailed && !failed.get(row.id)) notify(snapshot)
    failed.set(row.id, isFailed)
    if ('status' in row) keep(transfers, row.id, transferring.includes(row.status ?? ''))
    if ('processing_status' in row) keep(pending, row.id, processing.includes(row.processing_status ?? ''))
  }

  function forget(id: string) {
    for (const memory of [snapshots, failed, transfers, pending, dirty]) memory.delete(id)
  }

  const initialLoad = Promise.all(
    ['/meetings?limit=100', '/recordings'].map((path) =>
      api(path).then(
        (rows) => (Array.isArray(rows) ? rows.filter(isRow) : []),
        () => [],
      ),
    ),
  ).then((lists) => {
    if (!closed) for (const row of lists.flat()) remember(row, false)
  })

  function schedule() {
    if (running || timer || closed) return
    timer = setTimeout(flush, 100)
  }

  async function flush() {
    timer = undefined
    running = true
    await initialLoad
    if (closed) return
    const paths = [...dirty]
    dirty.clear()
    await Promise.all(
      paths.map(async ([id, path]) => {
        // A row that can't be read now is read at its next event.
        const row = (await api(path).catch(() => undefined)) as ProcessingRow | undefined
        if (row && !closed) remember({ ...row, id }, true)
      }),
    )
    running = false
    if (dirty.size) schedule()
  }

  return {
    event(event: ThreadEvent | null) {
      if (closed) return
      if (!event) {
        for (const id of transfers) dirty.set(id, requestPath('recordings', id))
        for (const id of pending) dirty.set(id, requestPath('meetings', id))
      } else if (event.event_type === 'meetings' || event.event_type === 'recordings') {
        if (event.operation === 'DELETE') forget(event.entity_id)
        else dirty.set(event.entity_id, requestPath(event.event_type, event.entity_id))
      } else if (event.event_type === 'runs') {
        for (const id of pending) dirty.set(id, requestPath('meetings', id))
      }
      if (dirty.size) schedule()
    },
    close() {
      closed = true
      clearTimeout(timer)
    },
  }
}

const isRow = (row: Partial<ProcessingRow> | null): row is ProcessingRow => typeof row?.id === 'string'

function keep(set: Set<string>, id: string, stays: boolean) {
  if (stays) set.add(id)
  else set.delete(id)
}
