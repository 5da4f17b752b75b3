import { useRef, useState } from 'react'
import { usePhoneLayout } from '#renderer/data/platform.ts'

/**
 * Whether the phone layout shows, and whether its navigation drawer is open. `destination` is a text that differs
 * wherever the user goes; the drawer closes behind them.
 */
export function useMobileNavigation(destination: string) {
  const mobile = usePhoneLayout()
  const panel = useRef<HTMLElement>(null)
  const trigger = useRef<HTMLButtonElement>(null)
  const [open, setOpen] = useState(false)
  const place = `${mobile}:${destination}`
  const [openedAt, setOpenedAt] = useState(place)
  if (openedAt !== place) {
    setOpenedAt(place)
    setOpen(false)
  }
  return { mobile, open, setOpen, panel, trigger }
}
