import { useEffect } from 'react'
import { app } from '#renderer/app/app.ts'
import { takeBackToast } from '#renderer/kit/take-back-toast.ts'

/** Tells of a failed refresh while what was known before stays on the screen, until one succeeds. */
export function useToastForError(error: string) {
  useEffect(() => {
    if (!error) return
    app().showError(error)
    return () => takeBackToast(error)
  }, [error])
}
