/*
 * Offers a choice through a button and a panel that exists only while it is open. The caller owns
 * the chosen value: a choice goes out through `onChoose` and comes back as `value`. The panel
 * keeps the typed query and the index of the active option, which counts within the options shown,
 * not within all of them. With a search text, focus stays in the search box and the active option
 * is only marked; without one, focus moves from option to option.
 */
import { Check, ChevronDown, X } from 'lucide-react'
import { type KeyboardEvent, type RefObject, useEffect, useId, useRef, useState } from 'react'
import { t } from '#renderer/data/texts.ts'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { Popover } from '#renderer/kit/popover.tsx'
import { SearchBox } from '#renderer/kit/search-box.tsx'
import './settings-picker.css'

export type PickerOption<Value extends string> = { value: Value; label: string; detail?: string }

type SettingsPickerProps<Value extends string> = {
  label: string
  /** Whole texts, because most languages can't put the label into another one. */
  texts: { select: string; search?: string; close?: string }
  value: Value
  options: readonly PickerOption<Value>[]
  disabled?: boolean
  /** Also called with the value that is chosen already. */
  onChoose: (value: Value) => void
}

/** A button that names the current choice and opens the others beside it: to search, if there are texts for that. */
export function SettingsPicker<Value extends string>(props: SettingsPickerProps<Value>) {
  const { label, value, options, disabled } = props
  const [isOpen, setOpen] = useState(false)
  const opener = useRef<HTMLButtonElement>(null)
  // A value that no option has is shown as it is, so the button isn't left without a name.
  const current = options.find((option) => option.value === value)?.label ?? value
  return (
    <>
      <button
        ref={opener}
        type="button"
        className="settings-picker"
        aria-label={`${label}, ${current}`}
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        disabled={disabled}
        onClick={() => setOpen(!isOpen)}
      >
        <span>{current}</span>
        <ChevronDown aria-hidden />
      </button>
      {isOpen && <PickerPanel {...props} opener={opener} onClose={() => setOpen(false)} />}
    </>
  )
}

type PickerPanelProps<Value extends string> = SettingsPickerProps<Value> & {
  opener: RefObject<HTMLButtonElement | null>
  onClose: () => void
}

function PickerPanel<Value extends string>({
  label,
  texts,
  value,
  options,
  opener,
  onChoose,
  onClose,
}: PickerPanelProps<Value>) {
  const id = useId()
  const isSearchable = texts.search !== undefined
  const isCurrent = (option: PickerOption<Value>) => option.value === value
  const [query, setQuery] = useState('')
  // The searchable list puts the current option first, so 0 is right there. Elsewhere its own
  // place is looked up; `findIndex` gives -1 for an unknown value, which becomes 0.
  const [active, setActive] = useState(() => (isSearchable ? 0 : Math.max(0, options.findIndex(isCurrent))))

  const wanted = query.trim().toLowerCase()
  // Sorting is stable and works on a copy: with b chosen, a, b, c becomes b, a, c, and the
  // caller's array is untouched.
  const ordered = isSearchable
    ? options.toSorted((one, other) => Number(isCurrent(other)) - Number(isCurrent(one)))
    : options
  // An empty query is contained in every text, so all options show. " Ber " is compared as "ber"
  // and finds "Berlin".
  const shown = ordered.filter(({ label, detail = '' }) =>
    `${label} ${detail}`.toLowerCase().includes(wanted),
  )
  const optionId = (index: number) => `${id}-${index}`

  useEffect(() => {
    const option = document.getElementById(`${id}-${active}`)
    option?.scrollIntoView({ block: 'nearest' })
    // Where nothing is typed, the keys belong to the options themselves.
    if (!isSearchable) option?.focus()
  }, [id, active, isSearchable])

  function close() {
    // Focus goes back before the panel is removed; otherwise it would be lost with the element
    // that has it.
    opener.current?.focus()
    onClose()
  }

  function choose(option: PickerOption<Value> | undefined) {
    // Enter with no match passes undefined, and the panel stays open.
    if (!option) return
    close()
    onChoose(option.value)
  }

  // Sits on the popover, so it gets keys from the search box and from the options alike. Keys it
  // has no use for return early and keep their default.
  function onKeyDown(event: KeyboardEvent) {
    // The cross has an Enter of its own.
    const isOnButton = event.target instanceof HTMLButtonElement && event.target.role !== 'option'
    if (event.key === 'ArrowDown') setActive(Math.min(active + 1, shown.length - 1))
    else if (event.key === 'ArrowUp') setActive(Math.max(active - 1, 0))
    else if (event.key === 'Enter' && !isOnButton) choose(shown[active])
    else return
    // Without this, Enter on a focused option would also click it and choose twice, and the arrows
    // could scroll or move the text cursor.
    event.preventDefault()
  }

  return (
    <Popover
      opener={opener}
      alignsEnd
      className={isSearchable ? 'picker-panel searchable' : 'picker-panel'}
      role="dialog"
      aria-label={texts.select}
      onClose={onClose}
      onKeyDown={onKeyDown}
    >
      {texts.search !== undefined && (
        <SearchBox
          label={texts.search}
          role="combobox"
          aria-expanded
          aria-controls={`${id}-list`}
          aria-activedescendant={shown.length ? optionId(active) : undefined}
          // It is what the picker is opened for.
          autoFocus
          value={query}
          onChange={({ currentTarget }) => {
            setQuery(currentTarget.value)
            // The old index belongs to the old list: 5 would point at nothing once two matches are
            // left.
            setActive(0)
          }}
        >
          <IconButton className="small" title={texts.close ?? t('Close')} onClick={close}>
            <X aria-hidden />
          </IconButton>
        </SearchBox>
      )}
      <div id={`${id}-list`} className="options" role="listbox" aria-label={label}>
        {shown.map((option, index) => (
          <button
            key={option.value}
            id={optionId(index)}
            type="button"
            role="option"
            className="option"
            tabIndex={-1}
            aria-selected={isCurrent(option)}
            data-active={index === active || undefined}
            onClick={() => choose(option)}
          >
            <span className="label">{option.label}</span>
            {option.detail && <small>{option.detail}</small>}
            <Check aria-hidden />
          </button>
        ))}
      </div>
      {!shown.length && <p className="nothing">{t('No matches found.')}</p>}
    </Popover>
  )
}
