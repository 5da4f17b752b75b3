import { toast } from 'sonner'
import { t } from '#renderer/data/texts.ts'
import type { App } from './app.ts'

type Lost = {
  /** One toast tells of all tries. A draft's has its key, because the draft tells of a failure too, but offers nothing. */
  id?: string
  /** What could not be saved, in the user's own words. */
  text: string
  /** Missing where the same would fail again. */
  retry?: () => Promise<unknown>
}

/** Tells of a failed save whose place on the screen is gone, and offers to repeat it. */
export function showFailureToast(app: App, error: unknown, lost: Lost) {
  if (app.account.signal.aborted) return
  const { text, retry, id = text } = lost
  const reason = (error instanceof Error && error.message) || t('Something went wrong. Please try again.')
  const isSaving = () =>
    toast.getToasts().some((each) => each.id === id && 'type' in each && each.type === 'loading')
  const action = retry && {
    label: t('Retry'),
    onClick(event: { preventDefault: () => void }) {
      // A pressed action would take the toast away, and the next failure with it.
      event.preventDefault()
      toast.loading(t('Saving…'), { id, action: undefined, duration: Number.POSITIVE_INFINITY })
      retry().then(
        // Some tell of their failure themselves.
        () => isSaving() && toast.dismiss(id),
        (next) => showFailureToast(app, next, lost),
      )
    },
  }
  toast.error(reason, { id, description: text, action, duration: undefined })
}
