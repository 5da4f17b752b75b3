import { toast } from 'sonner'
import type { App } from '#renderer/app/app.ts'
import { t } from '#renderer/data/texts.ts'

type Lost = {
  /** One toast tells of all tries. A draft's has its key, because the draft tells of a failure too, but offers nothing. */
  id?: string
  /** What could not be saved, in the user's own words. */
  text: string
  retry: () => Promise<unknown>
}

/** Tells of a failed save whose place on the screen is gone, and offers to repeat it. */
export function showFailureToast(app: App, error: unknown, lost: Lost) {
  if (app.account.signal.aborted) return
  const { text, retry, id = text } = lost
  const reason = (error instanceof Error && error.message) || t('Something went wrong. Please try again.')
  const repeat = () => retry().catch((next) => showFailureToast(app, next, lost))
  toast.error(reason, { id, description: text, action: { label: t('Retry'), onClick: () => void repeat() } })
}
