import { watch } from '#renderer/app/watch.ts'
import type { Conversations } from './conversations.ts'

/** Keeps what is written and not sent yet while its user stays signed in, also when the page is loaded anew. */
export function keepUnsentTexts({ app, store, get, set }: Conversations) {
  const { id, signal } = app.account
  if (!id) return
  const name = `unsent:${id}`

  function use<Found>(act: (storage: Storage) => Found) {
    try {
      // Each tab has texts of its own. The desktop app has one window, and starts anew for an update.
      return act(app.desktop ? localStorage : sessionStorage)
    } catch {
      // Blocked or full: the texts last as long as the page.
    }
  }

  function keep() {
    const written = Object.entries(get().drafts).filter(([, text]) => text)
    use((storage) =>
      written.length > 0
        ? storage.setItem(name, JSON.stringify(Object.fromEntries(written)))
        : storage.removeItem(name),
    )
  }

  const left = use((storage) => JSON.parse(storage.getItem(name) ?? '{}'))
  set(({ drafts }) => ({ drafts: { ...left, ...drafts } }))
  watch([store], signal, () => [get().drafts], keep)
  signal.addEventListener('abort', () => use((storage) => storage.removeItem(name)))
}
