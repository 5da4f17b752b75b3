import { toast } from 'sonner'
import type { App } from '#renderer/app/app.ts'
import { t } from '#renderer/data/texts.ts'

type Lost = {
  /** What could not be saved, in the user's own words. */
  text: string
  retry: () => Promise<unknown>
}

/** Tells of a failed save whose place on the screen is gone, and offers to repeat it. */
export function showFailureToast(app: App, error: unknown, { text, retry }: Lost) {
  if (app.account.signal.aborted) return
  const reason = (error instanceof Error && error.message) || t('Something went wrong. Please try again.')
  const repeat = () => retry().catch((next) => showFailureToast(app, next, { text, retry }))
  toast.error(reason, { description: text, action: { label: t('Retry'), onClick: () => void repeat() } })
}
