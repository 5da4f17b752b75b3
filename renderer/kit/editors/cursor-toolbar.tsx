import type { Editor } from '@tiptap/core'
import { Selection } from '@tiptap/pm/state'
import { type RefObject, useLayoutEffect } from 'react'
import { createPortal } from 'react-dom'
import { placeBeside } from '../place-beside.ts'
import { Toolbar } from './toolbar.tsx'

type CursorToolbarProps = {
  editor: Editor
  label: string
  /** The editor makes it: a focus that moves in here has not left the editor. */
  toolbarRef: RefObject<HTMLDivElement | null>
}

/** The formatting toolbar next to the caret, wherever it goes. */
export function CursorToolbar({ editor, label, toolbarRef }: CursorToolbarProps) {
  useLayoutEffect(() => {
    if (toolbarRef.current) return followCaret(editor, toolbarRef.current)
  }, [editor, toolbarRef])

  return createPortal(
    <div ref={toolbarRef} className="cursor-toolbar">
      <Toolbar editor={editor} label={label} />
    </div>,
    document.body,
  )
}

const edge = 8

/** Places the toolbar now and, once a frame at most, whenever the caret may have moved on the screen. */
function followCaret(editor: Editor, toolbar: HTMLElement) {
  let frame = 0
  const place = () => placeAtCaret(editor, toolbar)
  const placeSoon = () => {
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(place)
  }
  place()

  const sizes = new ResizeObserver(placeSoon)
  sizes.observe(toolbar)
  // The areas around the text change with whatever comes or goes above it.
  for (let area: Element | null = editor.view.dom; area; area = area.parentElement) sizes.observe(area)
  editor.on('selectionUpdate', placeSoon)
  editor.on('transaction', placeSoon)
  const stop = new AbortController()
  const { signal } = stop
  window.visualViewport?.addEventListener('resize', placeSoon, { signal })
  window.visualViewport?.addEventListener('scroll', placeSoon, { signal })
  document.addEventListener('scroll', placeSoon, { capture: true, passive: true, signal })
  window.addEventListener('resize', placeSoon, { signal })

  return () => {
    cancelAnimationFrame(frame)
    sizes.disconnect()
    editor.off('selectionUpdate', placeSoon)
    editor.off('transaction', placeSoon)
    stop.abort()
  }
}

function placeAtCaret(editor: Editor, toolbar: HTMLElement) {
  if (editor.isDestroyed) return
  const caret = editor.view.coordsAtPos(editor.state.selection.head)
  // Each place of the caret is a new one, with a side of its own.
  toolbar.style.top = ''
  const side = isWritingOn(editor, caret) ? 'below' : 'above'
  // Why the text couldn't be saved stands right below it, and what to do about that.
  const failure = editor.view.dom.closest('.meeting-editor')?.querySelector('.save-state.failed')
  const bottom = (side === 'below' && failure?.getBoundingClientRect().bottom) || caret.bottom
  const { left, right, top } = caret
  const anchor = { left, right, top, bottom }
  placeBeside(toolbar, anchor, { side, align: 'center', distance: 10, margin: edge })

  const { offsetTop = 0, height: viewHeight = innerHeight } = visualViewport ?? {}
  const shown = visibleBand(editor.view.dom, offsetTop + edge, offsetTop + viewHeight - edge)
  const isVisible = caret.bottom > shown.top && caret.top < shown.bottom
  toolbar.style.visibility = isVisible ? 'visible' : 'hidden'
}

/** Whoever writes on at the end reads the lines above, and has none below. */
function isWritingOn({ view, state: { doc, selection } }: Editor, caret: { top: number; bottom: number }) {
  const end = selection.$head.end()
  const isFirstLine = view.coordsAtPos(Selection.atStart(doc).head).bottom > caret.top
  const isLastLine =
    view.coordsAtPos(end).top < caret.bottom && !doc.textBetween(end, doc.content.size).trim()
  return isLastLine && !isFirstLine
}

/** What the areas around the text leave to be seen of it. */
function visibleBand(area: HTMLElement, top: number, bottom: number) {
  for (let parent = area.parentElement; parent; parent = parent.parentElement) {
    if (getComputedStyle(parent).overflowY === 'visible') continue
    const bounds = parent.getBoundingClientRect()
    top = Math.max(top, bounds.top)
    bottom = Math.min(bottom, bounds.bottom)
  }
  return { top, bottom }
}
