/*
 * Lets the user search bots, the service's hits and places of the app from one field. The parent
 * owns the query; each change goes up through onQuery and comes back as a prop, from which the
 * hook fetches hits and globalSearchRows builds the list. Focus stays in the field while keys or
 * the pointer move a selection over the rows, and opening a row calls the one handler that fits
 * it. Only the selection is state here, and it is worked out against the current rows on each
 * render.
 */
import {
  CalendarDays,
  FileText,
  type LucideIcon,
  MessageCircle,
  Plug,
  Search,
  Settings,
  SquareCheckBig,
} from 'lucide-react'
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { plainTextPreview } from '#common/message-text/plain-text-preview.ts'
import type { Bot } from '#common/records/bot.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { Avatar } from '#renderer/kit/avatar.tsx'
import { findSelected, type SelectedRow } from '#renderer/kit/selected-row.ts'
import { UnreadDot } from '#renderer/kit/unread-dot.tsx'
import {
  type Destination,
  excerpt,
  globalSearchRows,
  placeOf,
  type SearchHit,
  type SearchIcon,
  type SearchRow,
} from './search-rows.ts'
import { useSearchResults } from './use-search-results.ts'
import './global-search.css'

/**
 * Typed as a Record, so a new SearchIcon without an entry here fails the type check.
 */
const icons: Record<SearchIcon, LucideIcon> = {
  bot: MessageCircle,
  conversation: MessageCircle,
  meeting: CalendarDays,
  action: SquareCheckBig,
  file: FileText,
  settings: Settings,
  apps: Plug,
}

type GlobalSearchProps = {
  bots: readonly Bot[]
  query: string
  onQuery: (text: string) => void
  onBot: (id: string) => void
  onHit: (hit: SearchHit) => void
  onDestination: (id: Destination) => void
}

/** One field over everything the user has. */
export function GlobalSearch({ bots, query, onQuery, onBot, onHit, onDestination }: GlobalSearchProps) {
  useLocale()
  // The term is the query trimmed and lower-cased: a further space or another case neither
  // searches again nor moves the selection.
  const { results, error, loading, term, retry } = useSearchResults(query)
  const rows = globalSearchRows({ bots, results, query, preview: plainTextPreview })
  const keys = rows.map(({ key }) => key)
  // Remembers the term it was made for, and the row's key when it was chosen by keyboard, because
  // hits that arrive later shift the indexes.
  const [active, setActive] = useState<SelectedRow & { term: string }>({ index: 0, term })
  // A selection made for another term no longer counts, so a new search begins at its first row
  // without an effect to reset it.
  const selected = active.term === term ? findSelected(keys, active) : 0
  const field = useRef<HTMLInputElement>(null)
  const list = useRef<HTMLDivElement>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: new results move the selected row.
  useEffect(() => {
    // Relies on the list having the rows as its only children, in the order of rows. With
    // "nearest", a row already in view doesn't scroll.
    list.current?.children[selected]?.scrollIntoView({ block: 'nearest' })
  }, [selected, results])

  // A SearchRow has exactly one of the three. With an empty list the row is undefined, and Enter
  // does nothing.
  function open(row: SearchRow | undefined) {
    if (row?.bot) onBot(row.bot.id)
    else if (row?.hit) onHit(row.hit)
    else if (row?.destination) onDestination(row.destination)
  }

  function onKeyDown(event: KeyboardEvent) {
    // While an input method composes, its keys choose characters.
    if (event.nativeEvent.isComposing || !['ArrowDown', 'ArrowUp', 'Enter'].includes(event.key)) return
    // Otherwise the arrow keys would also move the caret in the field.
    event.preventDefault()
    if (event.key === 'Enter') return open(rows[selected])
    if (!rows.length) return
    // Going up adds length - 1 so that the sum can't be negative: with 5 rows, up from 0 gives 4 %
    // 5 = 4, and down from 4 gives 5 % 5 = 0. An empty list has returned above, as % 0 would give
    // NaN.
    const index = (selected + (event.key === 'ArrowDown' ? 1 : rows.length - 1)) % rows.length
    setActive({ index, key: keys[index], term })
  }

  return (
    <div className="global-search">
      <div className="search-field">
        <Search aria-hidden />
        <input
          ref={field}
          type="text"
          role="combobox"
          aria-label={t('Search everything')}
          aria-expanded
          aria-controls="global-search-results"
          aria-activedescendant={rows.length ? `global-result-${selected}` : undefined}
          placeholder={t('Search')}
          maxLength={200}
          autoComplete="off"
          // biome-ignore lint/a11y/noAutofocus: what is typed right after the shortcut went to the composer.
          autoFocus
          value={query}
          onChange={({ currentTarget }) => onQuery(currentTarget.value)}
          onKeyDown={onKeyDown}
        />
      </div>
      <div
        ref={list}
        id="global-search-results"
        role="listbox"
        aria-label={t('Search results')}
        aria-busy={loading}
        tabIndex={-1}
      >
        {rows.map((row, index) => (
          <ResultRow
            key={row.key}
            id={`global-result-${index}`}
            row={row}
            term={term}
            isSelected={index === selected}
            onSelect={() => setActive({ index, term })}
            onOpen={() => open(row)}
          />
        ))}
      </div>
      {loading && (
        <p role="status" className="search-note">
          {t('Searching…')}
        </p>
      )}
      {error && (
        <p role="alert" className="search-note">
          {t('Couldn’t search.')} {t(error)}{' '}
          <button
            type="button"
            className="button link"
            onClick={() => {
              // The button goes, and the results are chosen from the field.
              field.current?.focus()
              // Counts as a new question for the same term, so the error goes and loading starts
              // over.
              retry()
            }}
          >
            {t('Retry')}
          </button>
        </p>
      )}
      {term && !loading && !rows.length && !error && (
        <p role="status" className="search-note">
          {t('No results for “{{v0}}”', { v0: query.trim() })}
        </p>
      )}
    </div>
  )
}

type ResultRowProps = {
  /**
   * Has to be the id that aria-activedescendant builds from the index: it tells a screen reader
   * the selected row while focus is in the field.
   */
  id: string
  row: SearchRow
  /** What was searched for */
  term: string
  isSelected: boolean
  onSelect: () => void
  onOpen: () => void
}

/**
 * One row of the list box. It can't be reached by Tab, and moving the pointer over it selects it
 * once: the check for isSelected spares a render for each further move.
 */
function ResultRow({ id, row, term, isSelected, onSelect, onOpen }: ResultRowProps) {
  const Icon = icons[row.icon]
  // How many characters excerpt leaves before the match, fewer where the line is short.
  const lead = usePhoneLayout() ? 18 : 48
  return (
    <button
      type="button"
      id={id}
      role="option"
      aria-selected={isSelected}
      tabIndex={-1}
      onPointerMove={() => !isSelected && onSelect()}
      onClick={onOpen}
    >
      <span className="result-icon">
        {row.avatarBot ? <Avatar bot={row.avatarBot} /> : <Icon size={18} aria-hidden />}
      </span>
      <span className="result-text">
        <strong>
          <Matched text={row.title} term={term} />
        </strong>
        {row.description && (
          <small>
            <Matched text={excerpt(row.description, term, lead)} term={term} />
          </small>
        )}
      </span>
      {row.unread && <UnreadDot />}
      <span className="result-kind">{row.kind}</span>
    </button>
  )
}

/** The text, with what was searched for standing out. */
function Matched({ text, term }: { text: string; term: string }) {
  // Only the first match is marked, and it keeps its own case: "meet" in "Team Meeting" is at 5,
  // so 5 to 9 marks "Meet". An empty term gives -1 and leaves the text plain.
  const at = placeOf(term, text)
  if (at < 0) return text
  const end = at + term.length
  return (
    <>
      {text.slice(0, at)}
      <mark>{text.slice(at, end)}</mark>
      {text.slice(end)}
    </>
  )
}
