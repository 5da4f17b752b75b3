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
  texts: { select: string; search: string; close: string }
  value: Value
  options: readonly PickerOption<Value>[]
  disabled?: boolean
  onChoose: (value: Value) => void
}

/** A button that names the current choice and opens the others beside it, to search or to look through. */
export function SettingsPicker<Value extends string>(props: SettingsPickerProps<Value>) {
  const { label, value, options, disabled } = props
  const [isOpen, setOpen] = useState(false)
  const opener = useRef<HTMLButtonElement>(null)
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
  const [query, setQuery] = useState('')
  const [wished, setWished] = useState(0)

  const isCurrent = (option: PickerOption<Value>) => option.value === value
  const wanted = query.trim().toLowerCase()
  const shown = options
    .toSorted((one, other) => Number(isCurrent(other)) - Number(isCurrent(one)))
    .filter(({ label, detail = '' }) => `${label} ${detail}`.toLowerCase().includes(wanted))
  const active = Math.min(wished, shown.length - 1)
  const optionId = (index: number) => `${id}-${index}`

  useEffect(() => {
    document.getElementById(`${id}-${active}`)?.scrollIntoView({ block: 'nearest' })
  }, [id, active])

  function close() {
    opener.current?.focus()
    onClose()
  }

  function choose(option: PickerOption<Value> | undefined) {
    if (!option) return
    close()
    if (!isCurrent(option)) onChoose(option.value)
  }

  function onSearchKey(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'ArrowDown') setWished((active + 1) % shown.length)
    else if (event.key === 'ArrowUp') setWished((active - 1 + shown.length) % shown.length)
    else if (event.key === 'Enter') choose(shown[active])
    else return
    event.preventDefault()
  }

  return (
    <Popover
      opener={opener}
      alignsEnd
      className="picker-panel"
      role="dialog"
      aria-label={texts.select}
      onClose={onClose}
    >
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
          setWished(0)
        }}
        onKeyDown={onSearchKey}
      >
        <IconButton className="small" title={texts.close} onClick={close}>
          <X aria-hidden />
        </IconButton>
      </SearchBox>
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
