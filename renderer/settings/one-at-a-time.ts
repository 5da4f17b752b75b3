import { createStore } from 'zustand/vanilla'
import { chatErrorMessage } from '#renderer/data/error-message.ts'
import { t } from '#renderer/data/texts.ts'

type State = {
  /** What runs, by its key; empty when nothing does. */
  busy: string
  /** Why the last one failed, until the next one begins. */
  error: string
}

/** A screen's one operation at a time, named by a key so that its own button can tell. What is asked for meanwhile is ignored. */
export function createOneAtATime() {
  const store = createStore<State>(() => ({ busy: '', error: '' }))

  const tell = (failure: unknown) => store.setState({ error: t(chatErrorMessage(failure)) })

  /** Begins at once: within a click, the operation may still open a tab. */
  async function run(key: string, operation: () => unknown) {
    if (store.getState().busy) return
    store.setState({ busy: key, error: '' })
    try {
      await operation()
    } catch (failure) {
      tell(failure)
    } finally {
      store.setState({ busy: '' })
    }
  }

  return { store, run, tell }
}

export type OneAtATime = ReturnType<typeof createOneAtATime>
