import { Search, X } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { IconButton } from './icon-button.tsx'
import './search-box.css'

type SearchBoxProps = ComponentProps<'input'> & {
  label: string
  /** Names the button that empties the field; without a name there is none. */
  clearLabel?: string
  onClear?: () => void
  /** Further controls at the field's end. */
  children?: ReactNode
}

/** A field with its sign, and a way to empty it. */
export function SearchBox({ label, clearLabel, onClear, children, ...input }: SearchBoxProps) {
  return (
    <label className="search-box">
      <Search aria-hidden />
      <input type="search" aria-label={label} placeholder={label} spellCheck={false} {...input} />
      {clearLabel && (input.value ?? input.defaultValue) && (
        <IconButton className="small" title={clearLabel} onClick={onClear}>
          <X aria-hidden />
        </IconButton>
      )}
      {children}
    </label>
  )
}
