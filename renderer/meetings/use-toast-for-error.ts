import { useEffect } from 'react'
import { app } from '#renderer/app/app.ts'

/** Tells of a failed refresh while what was known before stays on the screen. */
export function useToastForError(error: string) {
  useEffect(() => {
    if (error) app().showError(error)
  }, [error])
}
