/*
 * Asks for a link's address in a small popup and hands the text over on Enter or by the button.
 * What is typed stays in the box's own state until then. Inserting doesn't call `onClose`, so
 * taking the box away afterwards is up to the caller.
 */
import { useId, useState } from 'react'
import { t } from '#renderer/data/texts.ts'
import { Popup } from './popup.tsx'

type LinkBoxProps = {
  /** The address of the link that is being changed. */
  address: string
  /**
   * Gets the text just as it was typed, spaces included. Enter may pass an empty one, while the
   * button is disabled then.
   */
  onInsert: (address: string) => void
  onClose: (byKey: boolean) => void
}

export function LinkBox({ address, onInsert, onClose }: LinkBoxProps) {
  // `address` counts only when the box is mounted; a later change doesn't replace what is typed.
  const [typed, setTyped] = useState(address)
  const field = useId()
  return (
    <Popup className="link-box" onClose={onClose}>
      <div className="field">
        <label className="label" htmlFor={field}>
          {t('Link URL')}
        </label>
        <input
          id={field}
          className="text-input"
          inputMode="url"
          placeholder="https://example.com"
          // biome-ignore lint/a11y/noAutofocus: the box opens because the user wants to type here.
          autoFocus
          value={typed}
          onFocus={({ target }) => target.select()}
          onChange={(event) => setTyped(event.target.value)}
          onKeyDown={(event) => {
            // While an input method is composing, Enter confirms a word and must not insert the
            // link.
            if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
            event.preventDefault()
            onInsert(typed)
          }}
        />
      </div>
      <div className="actions">
        <button type="button" className="button small" onClick={() => onClose(true)}>
          {t('Cancel')}
        </button>
        <button
          type="button"
          className="button small primary"
          disabled={!typed}
          onClick={() => onInsert(typed)}
        >
          {t('Insert')}
        </button>
      </div>
    </Popup>
  )
}
