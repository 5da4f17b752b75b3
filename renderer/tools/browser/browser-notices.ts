import { toast } from 'sonner'
import { takeBackToast } from '#renderer/kit/take-back-toast.ts'
import { describeBrowserFailure } from './browser-failure.ts'

/** The notices of the view that covers the window, which covers the app's own as well. */
export const overlayToaster = 'computer-control'

const briefly = { duration: 5_000 }

/** What is told about one bot's browser: at most one failure and one word on its control at a time. */
export function createBrowserNotices(bot: string) {
  const failure = `browser-error-${bot}`
  const controlNotice = `browser-control-${bot}`
  // A notice that moves from one toaster to the other needs the new one named, also as none.
  const where = (isExpanded: boolean) => ({ toasterId: isExpanded ? overlayToaster : undefined })

  return {
    fail: (cause: unknown, isExpanded: boolean) =>
      void toast.error(describeBrowserFailure(cause), { id: failure, ...briefly, ...where(isExpanded) }),
    /** The user tries again. */
    endFailure: () => takeBackToast(failure),
    warn: (text: string, isExpanded: boolean) =>
      void toast.warning(text, { id: `browser-warning-${bot}`, ...briefly, ...where(isExpanded) }),
    control(text: string) {
      toast.dismiss(controlNotice)
      // The toaster of a view that has just opened listens a moment later.
      setTimeout(() => toast.success(text, { id: controlNotice, duration: 4_000, ...where(true) }))
    },
    endControl: () => void toast.dismiss(controlNotice),
  }
}

export type BrowserNotices = ReturnType<typeof createBrowserNotices>
