import { toast } from 'sonner'
import type { App } from '#renderer/app/app.ts'
import { t } from '#renderer/data/texts.ts'

type UndoToast = {
  /** What was done. */
  done: string
  undo: () => Promise<unknown>
  undoing: string
  undone: string
}

/** Says what was done and offers to take it back. One toast tells all of it; it ends with the account. */
export function showUndoToast({ account }: App, { done, undo, undoing, undone }: UndoToast) {
  if (account.signal.aborted) return
  const id = crypto.randomUUID()
  let isRunning = false

  /** A pressed action would take the toast away. */
  const offer = (label: string) => ({
    label,
    onClick(event: { preventDefault: () => void }) {
      event.preventDefault()
      void run()
    },
  })

  async function run() {
    if (isRunning || account.signal.aborted) return
    isRunning = true
    toast.loading(undoing, { id, action: undefined, duration: Number.POSITIVE_INFINITY })
    try {
      await undo()
      if (!account.signal.aborted) toast.success(undone, { id, action: undefined, duration: 4_000 })
    } catch (error) {
      if (account.signal.aborted) return
      const text = (error instanceof Error && error.message) || t('Could not undo')
      toast.error(text, { id, action: offer(t('Retry undo')), duration: 12_000 })
    } finally {
      isRunning = false
    }
  }

  toast.success(done, { id, action: offer(t('Undo')), duration: 12_000 })
}
