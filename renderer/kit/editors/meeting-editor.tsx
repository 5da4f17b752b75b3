import { type FocusEvent, type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { getLocale, t, useLocale } from '#renderer/data/texts.ts'
import { CursorToolbar } from './cursor-toolbar.tsx'
import { EditingArea } from './editing-area.tsx'
import { hasUnsavedDraft, renewDraft, type SaveDraft } from './inline-drafts.ts'
import { MarkdownToolbar } from './markdown-toolbar.tsx'
import { keepsEverything } from './notes-markdown.ts'
import { QuietText, type StartWriting } from './quiet-text.tsx'
import { SaveState } from './save-state.tsx'
import { useInlineDraft } from './use-inline-draft.ts'
import './meeting-editor.css'
import './notes-typography.css'

type MeetingEditorProps = {
  draftKey: string
  value: string
  /** The accessible name of the text. */
  label: string
  placeholder?: string
  maxLength?: number
  compact?: boolean
  /** At the caret while the editor has the focus, above the text always, or nowhere. */
  toolbar?: 'cursor' | 'fixed' | 'none'
  save: SaveDraft
  /** Hears of every edit; the caller then shows itself how saving goes. */
  onChange?: (text: string) => void
  /** Plain text instead of markdown. */
  plainText?: boolean
  dismissOnOutsideTap?: boolean
}

/** Notes, a transcript or any longer text of a record, edited where it stands and saved by itself. */
export function MeetingEditor(props: MeetingEditorProps) {
  // One editor for each draft: a text must never move into the next record's.
  const Editor = props.plainText ? SleepingEditor : DraftEditor
  return <Editor key={props.draftKey} {...props} />
}

/** A long transcript has thousands of these: each gets a draft and an editor when somebody wants to write in it. */
function SleepingEditor(props: MeetingEditorProps) {
  const { draftKey, value, label, placeholder = t('Click to add notes…'), compact } = props
  const [start, setStart] = useState<StartWriting>()
  const [isAwake] = useState(() => hasUnsavedDraft(draftKey))
  if (start || isAwake) return <DraftEditor {...props} start={start} />

  function wake(begin: StartWriting) {
    // The editor begins with the focus, and then keeps whatever text it found.
    renewDraft(draftKey, value)
    // At once: a phone shows its keyboard only for a focus that comes with the touch.
    flushSync(() => setStart(() => begin))
  }

  return (
    <div className={compact ? 'meeting-editor plain compact' : 'meeting-editor plain'}>
      <QuietText text={value} label={label} placeholder={placeholder} onStart={wake} />
    </div>
  )
}

function DraftEditor({
  draftKey,
  value,
  label,
  placeholder = t('Click to add notes…'),
  maxLength = 100_000,
  compact = false,
  toolbar = 'cursor',
  save,
  onChange,
  plainText = false,
  dismissOnOutsideTap = false,
  start: firstStart,
}: MeetingEditorProps & { start?: StartWriting }) {
  useLocale()
  const root = useRef<HTMLDivElement>(null)
  const toolbarRef = useRef<HTMLDivElement>(null)
  const [isFocused, setFocused] = useState(false)
  const [discards, setDiscards] = useState(0)

  // The editor keeps what it has while somebody writes in it, and its draft mustn't know more than it shows.
  const draft = useInlineDraft(draftKey, isFocused ? undefined : value, async (text, base) => {
    if (text.length > maxLength) {
      throw new Error(t('Keep this under {{v0}} characters.', { v0: maxLength.toLocaleString(getLocale()) }))
    }
    return save(text, base)
  })

  const judge = (text: string) => ({ text, isPlain: plainText || !keepsEverything(text) })
  const [source, setSource] = useState(() => judge(draft.text))
  if (!isFocused && draft.text !== source.text) setSource(judge(draft.text))

  const [start, setStart] = useState(() => firstStart)
  const isQuiet = source.isPlain && !start

  const isInside = (target: EventTarget | null) =>
    target instanceof Node && [root, toolbarRef].some((place) => place.current?.contains(target))

  const onBlur = (event: FocusEvent) => {
    if (isInside(event.relatedTarget)) return
    setFocused(false)
    void draft.flush()
  }

  const onKeyDown = (event: KeyboardEvent) => {
    if (!(event.metaKey || event.ctrlKey) || event.key.toLowerCase() !== 's') return
    event.preventDefault()
    void draft.flush()
  }

  useEffect(() => {
    if (!dismissOnOutsideTap || !isFocused) return
    const onPress = ({ target }: Event) => {
      const { activeElement } = document
      if (!isInside(target) && activeElement instanceof HTMLElement) activeElement.blur()
    }
    document.addEventListener('pointerdown', onPress, { capture: true })
    return () => document.removeEventListener('pointerdown', onPress, { capture: true })
  })

  const discard = () => {
    // What was saved since the editor has the focus stays.
    draft.resetTo(value)
    setDiscards((count) => count + 1)
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: listens to the text box inside.
    <div
      ref={root}
      className={`meeting-editor ${source.isPlain ? 'plain' : 'notes'} ${compact ? 'compact' : ''}`}
      onFocus={() => setFocused(true)}
      onBlur={onBlur}
      onKeyDown={onKeyDown}
    >
      {isQuiet ? (
        <QuietText
          text={draft.text}
          label={label}
          placeholder={placeholder}
          // At once: a phone shows its keyboard only for a focus that comes with the touch.
          onStart={(begin) => flushSync(() => setStart(() => begin))}
        />
      ) : (
        <EditingArea
          key={`${source.isPlain}`}
          isPlain={source.isPlain}
          text={draft.text}
          label={label}
          placeholder={placeholder}
          isFocused={isFocused}
          discards={discards}
          start={start}
          onEdit={(text) => {
            setSource((now) => ({ ...now, text }))
            draft.change(text)
            onChange?.(text)
          }}
          renderToolbar={(editor) => {
            if (source.isPlain) return null
            if (toolbar === 'fixed') return <MarkdownToolbar editor={editor} label={label} />
            if (toolbar !== 'cursor' || !isFocused) return null
            return <CursorToolbar editor={editor} label={label} toolbarRef={toolbarRef} />
          }}
        />
      )}
      {!onChange && (draft.error || draft.saving || draft.dirty) && (
        <SaveState draft={{ ...draft, reset: discard }} />
      )}
    </div>
  )
}
