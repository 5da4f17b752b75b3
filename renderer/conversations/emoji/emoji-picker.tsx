/*
 * Lets the user search the emoji catalogue and choose one by mouse or keyboard. The search text
 * narrows the catalogue; the result is shown under one heading while searching and by group
 * otherwise. Keys in the search field lead into the grid or choose the first result, and keys in
 * the grid move the focus among its buttons. A choice only calls `onSelect`: the picker keeps no
 * selection of its own.
 */
import { type KeyboardEvent, useMemo, useRef, useState } from 'react'
import { t, useLocale } from '#renderer/data/texts.ts'
import { emojiCatalogue } from './emoji-catalogue.ts'
import { searchEmoji } from './search-emoji.ts'
import './emoji-picker.css'

export type EmojiPickerProps = {
  /**
   * The emoji whose button is shown as pressed.
   */
  selected?: string | null
  /** A choice is on its way to the service; another has to wait. */
  saving: boolean
  onSelect: (emoji: string) => void
  autoFocus?: boolean
  /**
   * Sets both the layout and how far the up and down arrows go, so the two agree.
   */
  columns?: number
}

/** All emoji, to search or to look through. Import it on demand: it brings the whole catalogue. */
export function EmojiPicker({ selected, saving, onSelect, autoFocus = true, columns = 8 }: EmojiPickerProps) {
  const locale = useLocale()
  const grid = useRef<HTMLDivElement>(null)
  const [search, setSearch] = useState('')
  const found = useMemo(() => searchEmoji(emojiCatalogue, search), [search])
  const isSearching = search.trim() !== ''
  // biome-ignore lint/correctness/useExhaustiveDependencies: the headings are in the user's language.
  const groups = useMemo(
    () =>
      isSearching
        ? [{ title: t('Results'), items: found }]
        : Object.entries(Object.groupBy(found, ({ group }) => group)).map(([group, items = []]) => ({
            title: t(group === 'Smileys & Emotion' ? 'Smileys & emotion' : group),
            items,
          })),
    [found, isSearching, locale],
  )

  // Read from the page at each key press, so the buttons are those now shown, in one row of
  // indexes across all groups.
  const buttons = () => [...(grid.current?.querySelectorAll('button') ?? [])]

  // Other keys return before `preventDefault`, so typing goes on as usual. So does an Enter that
  // ends a composition in an input method. While saving, Enter is held back but chooses nothing.
  function onSearchKey(event: KeyboardEvent) {
    if (event.key === 'ArrowDown') buttons()[0]?.focus()
    else if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
    else if (found[0] && !saving) onSelect(found[0].emoji)
    event.preventDefault()
  }

  function onGridKey(event: KeyboardEvent) {
    const all = buttons()
    const at = all.findIndex((button) => button.matches(':focus'))
    const targets: Record<string, number> = {
      ArrowLeft: at - 1,
      ArrowRight: at + 1,
      ArrowUp: at - columns,
      ArrowDown: at + columns,
      Home: 0,
      End: all.length - 1,
    }
    const target = targets[event.key]
    // Keys without a target, such as Tab or Enter, keep their usual effect on the button.
    if (target === undefined) return
    event.preventDefault()
    // Held within the grid: with 20 buttons and 8 columns, down from 15 gives 23 and so focuses
    // 19. Without buttons nothing is focused.
    all[Math.max(0, Math.min(target, all.length - 1))]?.focus()
  }

  return (
    <div className="emoji-picker" style={{ '--columns': columns }}>
      <input
        type="search"
        className="text-input search"
        // It is what the picker is opened for.
        // biome-ignore lint/a11y/noAutofocus: see above
        autoFocus={autoFocus}
        aria-label={t('Search emoji')}
        placeholder={t('Search emoji')}
        value={search}
        onChange={({ target }) => {
          setSearch(target.value)
          // New results are read from the top, even if the old ones were scrolled.
          grid.current?.scrollTo({ top: 0 })
        }}
        onKeyDown={onSearchKey}
      />
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms. */}
      <div ref={grid} className="groups" role="group" aria-label={t('Emoji')} onKeyDown={onGridKey}>
        {found.length ? (
          groups.map(({ title, items }) => (
            <section key={title} style={{ '--rows': Math.ceil(items.length / columns) }}>
              <h3>{title}</h3>
              {items.map(({ emoji, name }) => (
                <button
                  key={emoji}
                  type="button"
                  title={name}
                  aria-label={name}
                  aria-pressed={emoji === selected}
                  disabled={saving}
                  onClick={() => onSelect(emoji)}
                >
                  {emoji}
                </button>
              ))}
            </section>
          ))
        ) : (
          <p role="status">{t('No emoji found')}</p>
        )}
      </div>
    </div>
  )
}
