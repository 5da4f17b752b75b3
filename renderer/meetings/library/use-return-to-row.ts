import { useEffect, useRef } from 'react'
import { library } from '#renderer/data/library.ts'
import { peekLibrary } from '#renderer/data/library-cache.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { leadFocus } from '#renderer/kit/return-focus.ts'
import { tryEachFrame } from '#renderer/kit/try-each-frame.ts'

/** Whoever comes back from a meeting or an event goes on at its row. */
export function useReturnToRow(openId = '') {
  const isPhone = usePhoneLayout()
  const lastOpen = useRef('')
  const wasListed = useRef(false)
  useEffect(() => {
    const left = lastOpen.current
    lastOpen.current = openId
    if (openId) return
    // After a reload, or a link to the meeting, the list begins at its top.
    const isNewList = !wasListed.current
    wasListed.current = true
    if (!left) return
    // It was deleted elsewhere, maybe while its notes were written here: the next blank would press another row.
    if (peekLibrary(library.meeting(left)) === null) return
    return tryEachFrame(() => {
      // The user is somewhere else by now.
      const isFocusFree = document.activeElement === document.body
      if (!isFocusFree && !isNewList) return true
      const isRemoved = !peekLibrary(library.meetings)?.some(({ id }) => id === left)
      const row =
        document.querySelector<HTMLElement>(`[data-row="${CSS.escape(left)}"]`) ??
        (isRemoved ? document.querySelector<HTMLElement>('.open-meeting') : null)
      // A phone returns to where the list was scrolled to.
      if (isFocusFree) row && leadFocus(row, { preventScroll: isPhone && !isNewList })
      else row?.scrollIntoView({ block: 'nearest' })
      return row !== null
    })
  }, [openId, isPhone])
}
