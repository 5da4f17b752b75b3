import { Check } from 'lucide-react'
import {
  type ComponentProps,
  type KeyboardEvent,
  startTransition,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import type { Person } from '#common/records/person.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { Failure } from '#renderer/kit/failure.tsx'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { moveByKey } from '#renderer/kit/menu-keys.ts'
import { MobileAnimatedList } from '#renderer/kit/mobile-animated-list.tsx'
import { Popover } from '#renderer/kit/popover.tsx'
import { SearchBox } from '#renderer/kit/search-box.tsx'
import { meetings } from '../meetings.ts'
import { NewPersonButton, NewPersonOption } from './new-person-option.tsx'
import { Nobody } from './nobody.tsx'
import { offeredPeople } from './offered-people.ts'
import { PersonOption } from './person-option.tsx'
import { useDirectory } from './use-directory.ts'
import { usePeopleOrder } from './use-people-order.ts'
import './people.css'

type PeoplePopoverProps = Pick<
  ComponentProps<typeof Popover>,
  'id' | 'opener' | 'alignsEnd' | 'onKeyDown' | 'onClose'
> & {
  label: string
  searchLabel: string
  listLabel: string
  /** Whoever opens it to search, and not to go on typing a name, begins in the search. */
  focusSearch?: boolean
  /** Who was chosen when it opened; stands first, whether the directory has them or not. */
  current?: Person
  /** Lets the user choose nobody. */
  nobody?: 'offered' | 'selected'
  excludedNames?: readonly string[]
  /** A choice is being stored. */
  busy?: boolean
  /** Why the last choice failed. */
  error?: string
  onChoose: (person: Person | undefined) => void
}

/** More than it has room for. */
const firstRows = 20

/** What the arrow keys go through; rows that are fading out are inert. */
export const choices = ':is(.cover, [data-choice]):enabled:not([inert] *)'

/** The people to choose from, beside a face or a name. They can be corrected, added and deleted here too. */
export function PeoplePopover({
  label,
  searchLabel,
  listLabel,
  focusSearch = false,
  current: given,
  nobody,
  excludedNames,
  busy = false,
  error,
  onChoose,
  onKeyDown,
  onClose,
  ...place
}: PeoplePopoverProps) {
  useLocale()
  const { people, loading, error: loadError } = useDirectory()
  const [query, setQuery] = useState('')
  const [newPerson, setNewPerson] = useState<'none' | 'untouched' | 'touched'>('none')
  const [created, setCreated] = useState<string>()
  const search = useRef<HTMLInputElement>(null)

  const [current] = useState(given)
  // With hundreds of people it opens at once, and those further down come a moment later.
  const [isWhole, setWhole] = useState(false)
  useEffect(() => startTransition(() => setWhole(true)), [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: as they were called when the search was typed.
  const former = useMemo(() => new Map(people.map((person) => [person.id, person])), [query])
  const isCurrent = ({ id }: Person) => id === current?.id
  const candidates = current && !people.some(isCurrent) ? [current, ...people] : people
  const rows = offeredPeople(usePeopleOrder(candidates, true), {
    query,
    excludedNames,
    kept: [current?.id, created],
    former,
  }).toSorted((one, other) => Number(isCurrent(other)) - Number(isCurrent(one)))

  function handleKey(event: KeyboardEvent<HTMLDivElement>) {
    onKeyDown?.(event)
    const isField = event.target instanceof HTMLInputElement
    const isSearch = event.target === search.current
    if (event.defaultPrevented || (isField && !isSearch)) return
    const leavesToField = isSearch && ['Home', 'End'].includes(event.key)
    if (!leavesToField && moveByKey(event.currentTarget, event.key, choices)) event.preventDefault()
    else if (isSearch && event.key === 'Enter' && query.trim() && rows.length < 2) {
      event.preventDefault()
      const [found] = rows
      if (!found) setNewPerson('untouched')
      else if (!busy) onChoose(found)
    }
  }

  function closeUnlessTouched() {
    // What was typed about somebody new would be gone. Whoever has chosen another has given it up.
    if (busy || newPerson !== 'touched') onClose()
  }

  function exitNewPerson() {
    setNewPerson('none')
    search.current?.focus()
  }

  return (
    <Popover
      {...place}
      className="people-popover"
      role="dialog"
      aria-label={label}
      onKeyDown={handleKey}
      onClose={closeUnlessTouched}
    >
      <SearchBox
        ref={search}
        label={searchLabel}
        placeholder={t('Search people')}
        maxLength={200}
        autoFocus={focusSearch}
        value={query}
        onChange={({ currentTarget }) => setQuery(currentTarget.value)}
      />
      {(rows.length > 0 || !query) && (
        <MobileAnimatedList as="ul" allSizes enabled={!query} className="options" aria-label={listLabel}>
          {nobody && !query && (
            <li key="nobody">
              <button
                type="button"
                className="option person-option"
                aria-pressed={nobody === 'selected'}
                disabled={busy}
                onClick={() => onChoose(undefined)}
                data-choice
              >
                <Nobody />
                <span className="name">{t('Unassigned')}</span>
                {nobody === 'selected' && <Check className="chosen" aria-hidden />}
              </button>
            </li>
          )}
          {(isWhole ? rows : rows.slice(0, firstRows)).map((person) => (
            <li key={person.id}>
              <PersonOption
                person={person}
                selected={isCurrent(person)}
                disabled={busy}
                isNew={person.id === created}
                onChoose={onChoose}
                onRemove={() => search.current?.focus()}
              />
            </li>
          ))}
        </MobileAnimatedList>
      )}
      {loading && (
        <span className="people-loading">
          <LoadingSpinner label={t('Loading people')} />
        </span>
      )}
      <div className="person-creation">
        {newPerson === 'none' ? (
          <NewPersonButton disabled={busy} onClick={() => setNewPerson('untouched')} />
        ) : (
          <NewPersonOption
            name={query.trim()}
            onChange={(isTouched) => setNewPerson(isTouched ? 'touched' : 'untouched')}
            onCreated={({ id }) => {
              setNewPerson('none')
              // Whoever is typing elsewhere goes on there.
              if (document.activeElement?.matches('input:not(.person-creation *)')) return
              setQuery('')
              setCreated(id)
            }}
            onExit={exitNewPerson}
          />
        )}
      </div>
      {error && <Failure className="people-error">{error}</Failure>}
      {!error && loadError && (
        <Failure
          className="people-error"
          retry={t('Retry')}
          onRetry={() => void meetings().directory.reload()}
        >
          {loadError}
        </Failure>
      )}
    </Popover>
  )
}
