import { TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import type { MouseEvent } from 'react'

/** Puts the caret or the selection where the user had it in the quiet text. */
export type StartWriting = (view: EditorView) => void

type QuietTextProps = {
  text: string
  label: string
  placeholder: string
  onStart: (start: StartWriting) => void
}

/** Looks like the plain editor without being one, and hands over when somebody wants to write. */
export function QuietText({ text, label, placeholder, onStart }: QuietTextProps) {
  const onClick = ({ currentTarget, clientX, clientY }: MouseEvent) => {
    const selection = getSelection()
    const isRange = selection?.type === 'Range'
    const ends = [selection?.anchorNode, selection?.focusNode]
    // A selection that goes on in the next text is there to be copied.
    if (isRange && !ends.every((node) => node && currentTarget.contains(node))) return
    const range = isRange ? [selection.anchorOffset, selection.focusOffset] : undefined
    onStart((view) => {
      const [anchor = 1, head = anchor] = range?.map((offset) => offset + 1) ?? [
        view.posAtCoords({ left: clientX, top: clientY })?.pos,
      ]
      view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, anchor, head)))
      view.focus()
    })
  }
  return (
    <div>
      {/* biome-ignore lint/a11y/useSemanticElements: an editor's text wraps and grows, a text area's doesn't. */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard starts with the focus. */}
      <div
        className="tiptap"
        role="textbox"
        aria-multiline
        aria-label={label}
        tabIndex={0}
        onClick={onClick}
        onFocus={({ target }) => {
          if (target.matches(':focus-visible')) onStart((view) => view.focus())
        }}
      >
        <p className={text ? undefined : 'is-editor-empty'} data-placeholder={placeholder}>
          {text}
          {/* The last line shows even when it is empty. */}
          {/(^|\n)$/.test(text) && <br />}
        </p>
      </div>
    </div>
  )
}
