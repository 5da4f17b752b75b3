/*
 * Keeps the controls and the search field side by side in the page and makes one of them inert, by
 * `active`. The caller owns both the query and the open state: typing, Escape, the close button
 * and the phone's Back only call back. Focus follows the open state through an effect.
 */
import { X } from 'lucide-react'
import { type ReactNode, useEffect, useRef } from 'react'
import { t, useLocale } from '#renderer/data/texts.ts'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { PhoneBack } from '#renderer/kit/phone/phone-back.tsx'
import { SearchBox } from '#renderer/kit/search-box.tsx'
import './mobile-library-search.css'

type MobileLibrarySearchProps = {
  /**
   * If false, the children are rendered bare and `active` has no effect.
   */
  enabled?: boolean
  /** The search field stands in place of the header's controls. */
  active: boolean
  query: string
  onQuery: (text: string) => void
  onClose: () => void
  children?: ReactNode
}

/** The phone's top bar, whose controls give way to a search field. */
export function MobileLibrarySearch({
  enabled = true,
  active,
  query,
  onQuery,
  onClose,
  children,
}: MobileLibrarySearchProps) {
  useLocale()
  const input = useRef<HTMLInputElement>(null)
  // Taken together, so that the field also gets the focus when the search is enabled while already
  // active.
  const isOpen = enabled && active

  useEffect(() => {
    if (!isOpen) return
    // Held in a variable for the cleanup, because the ref is already empty when that runs after an
    // unmount.
    const field = input.current
    field?.focus()
    return () => field?.blur()
  }, [isOpen])

  // Must stay below the hooks, which have to run in the same order at every render.
  if (!enabled) return children
  return (
    <div className="mobile-library-search" data-active={active}>
      <div className="controls" inert={active} aria-hidden={active}>
        {children}
      </div>
      <div className="search" inert={!active} aria-hidden={!active}>
        {active && <PhoneBack leave={onClose} />}
        <SearchBox
          ref={input}
          label={t('Search')}
          placeholder={t('Search…')}
          autoComplete="off"
          autoCapitalize="off"
          value={query}
          onChange={({ target }) => onQuery(target.value)}
          onKeyDown={({ key, nativeEvent }) => {
            // During composition Escape belongs to the input method, and must not close the search
            // as well.
            if (key === 'Escape' && !nativeEvent.isComposing) onClose()
          }}
        />
        <IconButton title={t('Close search')} onClick={onClose}>
          <X size={22} aria-hidden />
        </IconButton>
      </div>
    </div>
  )
}
