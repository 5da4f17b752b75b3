import { createDocument, Editor } from '@tiptap/core'
import { Slice } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { toast } from 'sonner'
import { openExternal } from '#renderer/data/external-links.ts'
import { useLatest } from '../use-latest.ts'
import { notesExtensions, plainExtensions } from './notes-extensions.ts'
import { readNotes, writeSelection } from './notes-markdown.ts'
import { calmTables } from './pasted-tables.ts'
import { plainContent, readPlainText } from './plain-content.ts'
import type { StartWriting } from './quiet-text.tsx'
import { useEditorPlace } from './use-editor-place.ts'

type EditingAreaProps = {
  /** Chosen once: the caller remounts the area for the other kind. */
  isPlain: boolean
  text: string
  label: string
  placeholder: string
  /** The text follows `text` only while nobody writes here… */
  isFocused: boolean
  /** …or when this number changes. */
  discards: number
  /** Takes over from the quiet text that stood here. */
  start?: StartWriting
  onEdit: (text: string) => void
  renderToolbar: (editor: Editor) => ReactNode
}

export function EditingArea(props: EditingAreaProps) {
  const { isPlain, text, label, placeholder, isFocused, discards, start, onEdit, renderToolbar } = props
  const latest = useLatest({ placeholder, onEdit })
  const read = isPlain ? readPlainText : readNotes
  /** What the editor was given, how it writes that back, and the text that it stands for now. */
  const loaded = useRef({ text, written: text, current: text })

  const [editor] = useState(
    () =>
      new Editor({
        element: null,
        extensions: (isPlain ? plainExtensions : notesExtensions)(() => latest.current.placeholder),
        ...contentOf(text, isPlain),
        // `meeting-editor.css` has what the editor needs.
        injectCSS: false,
        enableInputRules: !isPlain,
        enablePasteRules: !isPlain,
        onUpdate: ({ editor }) => {
          const written = read(editor)
          // A text that only the editor's own spelling changed is still the one it was given.
          const edited = written === loaded.current.written ? loaded.current.text : written
          if (edited === loaded.current.current) return
          loaded.current.current = edited
          latest.current.onEdit(edited)
        },
      }),
  )
  const place = useEditorPlace(editor)

  useLayoutEffect(() => {
    const attributes = { role: 'textbox', 'aria-multiline': 'true', 'aria-label': label }
    const handlers = {
      handleScrollToSelection: uncoverCaret,
      handleDOMEvents: { click: openLink },
      ...(isPlain
        ? { handlePaste: pastePlainText }
        : {
            clipboardTextSerializer: (slice: Slice) => writeSelection(editor, slice),
            transformPasted: calmTables,
          }),
    }
    editor.setOptions({ editorProps: { attributes, ...handlers } })
  }, [editor, label, isPlain])
  useLayoutEffect(() => {
    loaded.current.written = read(editor)
    start?.(editor.view)
  }, [editor, read, start])

  const seenDiscards = useRef(discards)
  useEffect(() => {
    const isDiscarded = seenDiscards.current !== discards
    seenDiscards.current = discards
    if ((isFocused && !isDiscarded) || text === loaded.current.current) return
    showText(editor, text, isPlain)
    loaded.current = { text, written: read(editor), current: text }
  }, [editor, read, isPlain, text, isFocused, discards])

  return (
    <>
      {renderToolbar(editor)}
      <div ref={place} />
    </>
  )
}

function contentOf(text: string, isPlain: boolean) {
  return isPlain
    ? { content: plainContent(text), contentType: 'json' as const }
    : { content: text, contentType: 'markdown' as const }
}

/**
 * Undoing goes back through the user's own steps, not through what came from elsewhere. So this changes only what differs:
 * steps whose place is replaced can't be undone any more.
 */
function showText(editor: Editor, text: string, isPlain: boolean) {
  const json = isPlain ? plainContent(text) : editor.storage.markdown.manager.parse(text)
  const next = createDocument(json, editor.schema)
  const { doc, tr } = editor.state
  const start = doc.content.findDiffStart(next.content)
  const end = doc.content.findDiffEnd(next.content)
  if (start === null || !end) return
  // What stands twice in a row looks the same from both sides.
  const twice = Math.max(0, start - Math.min(end.a, end.b))
  tr.replace(start, end.a + twice, next.slice(start, end.b + twice))
  if (!tr.doc.eq(next)) tr.replaceWith(0, tr.doc.content.size, next.content)
  editor.view.dispatch(tr.setMeta('addToHistory', false).setMeta('preventUpdate', true))
}

/** The editor scrolls its caret to the edge, where the composer covers it. The browser keeps to `scroll-padding`. */
function uncoverCaret(view: EditorView) {
  const caret = view.coordsAtPos(view.state.selection.head)
  const mark = document.createElement('div')
  const marginTop = `${caret.top - view.dom.getBoundingClientRect().bottom}px`
  const height = `${caret.bottom - caret.top}px`
  Object.assign(mark.style, { position: 'absolute', marginTop, height, scrollMargin: '8px' })
  view.dom.after(mark)
  mark.scrollIntoView({ block: 'nearest' })
  mark.remove()
  return false
}

/** A click alone sets the caret in a link. What leads to a place in this program has no address here. */
function openLink(_: EditorView, { ctrlKey, metaKey, target }: MouseEvent) {
  const link =
    (ctrlKey || metaKey) && target instanceof Element && target.closest<HTMLAnchorElement>('a:not([href=""])')
  if (link) openExternal(link.href).catch(({ message }) => toast.error(message))
}

function pastePlainText(view: EditorView, event: ClipboardEvent) {
  if (!event.clipboardData) return false
  const text = event.clipboardData.getData('text/plain')
  if (text) {
    const { content } = view.state.schema.nodeFromJSON(plainContent(text))
    view.dispatch(view.state.tr.replaceSelection(new Slice(content, 1, 1)).scrollIntoView())
  }
  return true
}
