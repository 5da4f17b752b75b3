import {
  appendFileSync,
  closeSync,
  existsSync,
  fstatSync,
  ftruncateSync,
  openSync,
  readFileSync,
  readSync,
  rmSync,
} from 'node:fs'
import { join } from 'node:path'
import type { TranscriptSnapshot } from '#bridge/contract.ts'

type TranscriptEntry = {
  key: string
  text: string
  final: boolean
  /** Bots may have read other words for this turn. */
  correction: boolean
  /** Grows with every change of any turn. */
  version: number
}

type TranscriptJournalEvent =
  | { type: 'entry'; entry: TranscriptEntry }
  | { type: 'snapshot'; id: string; snapshot: TranscriptSnapshot }
  | { type: 'ack'; id: string; through: number; scope: string }

const longestSnapshot = 80_000

/**
 * A meeting's transcript, turn by turn, and what each bot has read of it. A question brings what its bot lacks; the
 * same question always brings the same text, also after a restart.
 *
 * Final turns, snapshots and acknowledgements stand in `live-transcript.jsonl` of the recording's folder.
 */
export function openLiveTranscriptCache(directory: string) {
  const path = join(directory, 'live-transcript.jsonl')
  const entries = new Map<string, TranscriptEntry>()
  const snapshots = new Map<string, TranscriptSnapshot>()
  const settled = new Set<string>()
  const acknowledged = new Map<string, number>()
  let sequence = 0

  function apply(event: TranscriptJournalEvent) {
    switch (event.type) {
      case 'entry':
        entries.set(event.entry.key, event.entry)
        sequence = Math.max(sequence, event.entry.version)
        break
      case 'snapshot':
        snapshots.set(event.id, event.snapshot)
        sequence = Math.max(sequence, event.snapshot.through)
        break
      case 'ack': {
        const { id, through, scope = '' } = event
        acknowledged.set(scope, Math.max(acknowledged.get(scope) ?? 0, through))
        if (id) settled.add(id)
      }
    }
  }

  function load() {
    if (!existsSync(path)) return
    cutTornLine(path)
    for (const line of readFileSync(path, 'utf8').split('\n')) if (line) apply(JSON.parse(line))
  }

  function append(event: TranscriptJournalEvent) {
    if (existsSync(path)) cutTornLine(path)
    appendFileSync(path, `${JSON.stringify(event)}\n`, { mode: 0o600 })
    apply(event)
  }

  load()

  return {
    update(key: string, text: string, final: boolean) {
      const known = entries.get(key)
      if (known?.final && !final) return
      if (known?.text === text && known.final === final) return
      const correction = known !== undefined && (known.correction || !known.final)
      const entry = { key, text, final, correction, version: sequence + 1 }
      if (final) append({ type: 'entry', entry })
      else apply({ type: 'entry', entry })
    },
    /** What the bot hasn't read yet. */
    snapshot(requestId: string, scope = ''): TranscriptSnapshot {
      const known = snapshots.get(requestId)
      if (known) return known
      const read = acknowledged.get(scope) ?? 0
      const text = [...entries.values()]
        .filter(({ version }) => version > read)
        .map((entry) => `[${headerOf(entry)}]\n${entry.text}`)
        .join('\n')
      if (text.length > longestSnapshot)
        throw new Error('Live transcript context is too large for one question.')
      const snapshot: TranscriptSnapshot = { version: 1, text, through: sequence, scope }
      append({ type: 'snapshot', id: requestId, snapshot })
      return snapshot
    },
    /** The service accepted the question of that snapshot. */
    acknowledge(requestId: string) {
      const snapshot = snapshots.get(requestId)
      if (!snapshot) return
      const { through, scope } = snapshot
      append({ type: 'ack', id: requestId, through, scope })
    },
    /** A question is still on its way, or may be asked again. */
    hasPending: () => [...snapshots.keys()].some((id) => !settled.has(id)),
    /** Deletes the files. What is in memory stays, for further questions. */
    clear() {
      rmSync(path, { force: true })
      rmSync(join(directory, 'live-sources.bin'), { force: true })
    },
  }
}

export type LiveTranscriptCache = ReturnType<typeof openLiveTranscriptCache>

/** A last line without its end was written when the app was killed or the disk was full. It would spoil the next. */
function cutTornLine(path: string) {
  const file = openSync(path, 'r+')
  try {
    const { size } = fstatSync(file)
    const last = Buffer.alloc(1)
    if (size === 0 || (readSync(file, last, 0, 1, size - 1) === 1 && last.toString() === '\n')) return
    ftruncateSync(file, readFileSync(path).lastIndexOf('\n') + 1)
  } finally {
    closeSync(file)
  }
}

function headerOf({ key, final, correction }: TranscriptEntry) {
  if (!final) return `Provisional turn ${key}; provisional`
  return `Final turn ${key}${correction ? '; replaces provisional text' : ''}`
}
