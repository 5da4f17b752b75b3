/*
 * Lets the user search the phone's people sheet or start a new person. The query belongs to the
 * parent and comes back as a prop after onSearch; only whether somebody is typing is kept here.
 * Both halves stay in the page, and that state makes one of them inert. Tapping the search button
 * shows and focuses the field, and losing the focus brings the buttons back, with the query still
 * standing on the search button.
 */
import { Search, UserRoundPlus, X } from 'lucide-react'
import { useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { t } from '#renderer/data/texts.ts'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { keepFocus } from './person-option.tsx'

type PeopleSearchBarProps = {
  query: string
  disabled: boolean
  onSearch: (query: string) => void
  onNewPerson: () => void
}

/** Floats over the sheet's list: two buttons, or the field while somebody types. */
export function PeopleSearchBar({ query, disabled, onSearch, onNewPerson }: PeopleSearchBarProps) {
  const [isSearching, setSearching] = useState(false)
  // Used to focus the field and to blur it; the dismiss button only blurs, and the field's onBlur
  // does the rest.
  const field = useRef<HTMLInputElement>(null)

  function search() {
    // A phone shows its keyboard only for a field that is focused during the tap.
    flushSync(() => setSearching(true))
    // Has to follow the flush: until the new state is drawn, the field's half is inert and can't
    // take the focus.
    field.current?.focus()
  }

  return (
    <div className="people-bar">
      <div className="resting" inert={isSearching}>
        <button type="button" disabled={disabled} onClick={onNewPerson}>
          <UserRoundPlus aria-hidden />
          {t('New person')}
        </button>
        <button
          type="button"
          className="find"
          aria-label={t('Search people')}
          disabled={disabled}
          onClick={search}
        >
          <Search aria-hidden />
          <span>{query || t('Search People')}</span>
        </button>
      </div>
      <div className="searching" inert={!isSearching}>
        <label>
          <Search aria-hidden />
          <input
            ref={field}
            type="search"
            aria-label={t('Search people')}
            placeholder={t('Search People')}
            value={query}
            disabled={disabled}
            onChange={({ currentTarget }) => onSearch(currentTarget.value)}
            onBlur={() => setSearching(false)}
          />
          {query && (
            <IconButton
              className="small"
              title={t('Clear search')}
              onMouseDown={keepFocus}
              onClick={() => onSearch('')}
            >
              <X aria-hidden />
            </IconButton>
          )}
        </label>
        <IconButton title={t('Dismiss keyboard')} onClick={() => field.current?.blur()}>
          <X aria-hidden />
        </IconButton>
      </div>
    </div>
  )
}
