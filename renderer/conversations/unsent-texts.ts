import { watch } from '#renderer/app/watch.ts'
import { deviceMemory, tabMemory } from '#renderer/data/device-memory.ts'
import { ownSignOut } from '#renderer/data/own-sign-out.ts'
import type { Conversations } from './conversations.ts'

/** Keeps what is written and not sent yet until its user signs out, also when the page is loaded anew. */
export function keepUnsentTexts({ app, store, get, set, writtenDrafts }: Conversations) {
  const { id, signal } = app.account
  if (!id) return
  // The desktop app has one window, and starts anew for an update.
  const memory = (app.desktop ? deviceMemory : tabMemory)<Record<string, string>>(`unsent:${id}`)

  function keep() {
    const written = Object.entries(writtenDrafts()).filter(([, text]) => text)
    if (written.length > 0) memory.write(Object.fromEntries(written))
    else memory.forget()
  }

  const left = memory.read()
  set(({ drafts }) => ({ drafts: { ...left, ...drafts } }))
  watch([store], signal, () => [get().drafts], keep)
  signal.addEventListener('abort', () => ownSignOut(id).read() && memory.forget())
}
