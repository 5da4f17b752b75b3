import type { Editor } from '@tiptap/core'
import { type RefObject, useLayoutEffect } from 'react'
import { createPortal } from 'react-dom'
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
const gap = 10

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
  sizes.observe(editor.view.dom)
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
  const { offsetTop = 0, height: viewHeight = window.innerHeight } = window.visualViewport ?? {}
  const viewTop = offsetTop + edge
  const viewBottom = offsetTop + viewHeight - edge
  const { width, height } = toolbar.getBoundingClientRect()

  const left = Math.max(edge, Math.min(caret.left - width / 2, window.innerWidth - width - edge))
  const above = caret.top - gap - height
  const wanted = above >= viewTop ? above : caret.bottom + gap
  const top = Math.max(viewTop, Math.min(wanted, viewBottom - height))

  const shown = visibleBand(editor.view.dom, viewTop, viewBottom)
  const isVisible = caret.bottom > shown.top && caret.top < shown.bottom
  Object.assign(toolbar.style, {
    left: `${left}px`,
    top: `${top}px`,
    visibility: isVisible ? 'visible' : 'hidden',
  })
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
