import { useEffect } from 'react'
import { toast } from 'sonner'
import { app } from '#renderer/app/app.ts'

/** Tells of a failed refresh while what was known before stays on the screen, until one succeeds. */
export function useToastForError(error: string) {
  useEffect(() => {
    if (!error) return
    app().showError(error)
    return () => void toast.dismiss(error)
  }, [error])
}
