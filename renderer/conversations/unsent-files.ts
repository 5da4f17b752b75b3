import { endWith, watch } from '#renderer/app/watch.ts'
import { deviceMemory, tabMemory } from '#renderer/data/device-memory.ts'
import { ownSignOut } from '#renderer/data/own-sign-out.ts'
import { browserOutboxStorage } from '#renderer/data/queue-storage.ts'
import type { AttachmentDraft } from './attachments/attachment-drafts.ts'
import type { Conversations } from './conversations.ts'

/** The bytes are kept once, and the upload goes on as a new one. */
type KeptDraft = Omit<AttachmentDraft, 'file' | 'task'>
type KeptFile = { owner: string; id: string; draftKey: string; draft: KeptDraft; keptAt: number }

/** In milliseconds: a tab that was closed leaves its files behind. */
const longestKept = 24 * 60 * 60_000

const storage = browserOutboxStorage<KeptFile>('tandelo-unsent-files')

/**
 * Keeps what is attached and not sent yet, as `keepUnsentTexts` does for the words beside it: a phone often throws the
 * page out of its memory while its user looks something up.
 */
export async function keepUnsentFiles({ app, attachments }: Conversations) {
  const { id: owner, signal } = app.account
  if (!owner) return
  const memory = (app.desktop ? deviceMemory : tabMemory)<string[]>(`unsent-files:${owner}`)
  const kept = new Map<string, AttachmentDraft['status']>()
  // What the device doesn't keep lasts as long as the page.
  const quietly = (work: Promise<unknown>) => void work.catch(() => {})

  const forget = (ids: Iterable<string>) => {
    for (const id of ids) {
      kept.delete(id)
      quietly(storage.remove({ owner, id }))
    }
  }

  const keep = () => {
    const attached = Object.entries(attachments.getSnapshot()).flatMap(([draftKey, files]) =>
      files.filter(({ blob }) => blob).map(({ file, task, ...draft }) => ({ draftKey, draft })),
    )
    const ids = attached.map(({ draft }) => draft.id)
    memory.write(ids)
    for (const { draftKey, draft } of attached) {
      if (kept.get(draft.id) === draft.status) continue
      kept.set(draft.id, draft.status)
      quietly(storage.put({ owner, id: draft.id, draftKey, draft, keptAt: Date.now() }))
    }
    forget([...kept.keys()].filter((id) => !ids.includes(id)))
  }

  const load = () => storage.load(owner).catch(() => [])
  endWith(signal, async () => {
    if (!ownSignOut(owner).read()) return
    memory.forget()
    // Also what tabs have left behind that were closed
    forget((await load()).map(({ id }) => id))
  })
  const left = memory.read() ?? []
  const stored = await load()
  if (signal.aborted) return
  for (const id of left) {
    const found = stored.find((entry) => entry.id === id)
    if (!found) continue
    kept.set(id, found.draft.status)
    attachments.restore(found.draftKey, found.draft)
  }
  forget(
    stored.filter(({ id, keptAt }) => !kept.has(id) && keptAt < Date.now() - longestKept).map(({ id }) => id),
  )
  watch([attachments], signal, () => [attachments.getSnapshot()], keep)
}
