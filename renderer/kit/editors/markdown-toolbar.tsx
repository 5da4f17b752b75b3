/*
 * Draws one row of formatting controls for a Tiptap editor and moves into a popup menu whatever
 * the measured width leaves no room for. The item list and the width together decide where the row
 * is cut, and one render function draws an item on either side of that cut. A press runs a command
 * on the editor, except that the link item, like Ctrl+K or ⌘K in the text, opens a box for an
 * address. Which popups are open is kept in one state object; pressed and disabled marks are asked
 * of the editor in each render.
 */
import type { Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'
import { ChevronDown, EllipsisVertical } from 'lucide-react'
import { type MouseEvent, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { isMac } from '#renderer/data/platform.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { IconButton } from '../icon-button.tsx'
import { canRedo, canUndo, changeAtCaret, headingLevels, isButtonActive } from './formatting.ts'
import { LinkBox } from './link-box.tsx'
import { markdownCommands } from './markdown-commands.ts'
import {
  calculateVisibleItems,
  getCurrentTextFormat,
  getToolbarItems,
  isSeparator,
  shouldShowDividerBefore,
  type ToolbarItemId,
} from './markdown-toolbar-items.ts'
import { Popup } from './popup.tsx'
import './markdown-toolbar.css'

type OpenPopup = 'format' | 'overflow' | 'link'

/** Formatting above a document, on one line: what doesn't fit waits in a menu. */
export function MarkdownToolbar({ editor, label }: { editor: Editor | null; label: string }) {
  useLocale()
  // Everything below is read from the editor while drawing.
  useEditorState({ editor, selector: ({ transactionNumber }) => transactionNumber })
  // A missing key counts as closed, so the empty object means that no popup is open.
  const [open, setOpen] = useState<Partial<Record<OpenPopup, boolean>>>({})
  // Merges into the newest state, so two changes in one click both count: {link: true} followed by
  // show('overflow', false) gives {link: true, overflow: false}.
  const show = (popup: OpenPopup, isOpen: boolean) => setOpen((now) => ({ ...now, [popup]: isOpen }))

  const bar = useRef<HTMLDivElement>(null)
  const width = useInnerWidth(bar)
  // Inside a table the list may differ, so the cut is worked out anew from the list of this
  // render.
  const items = getToolbarItems(isButtonActive(editor, 'table'))
  const visibleCount = calculateVisibleItems(items, width)
  // Separators stay behind because the menu sets its own dividers, by comparing the index that
  // each item has in the whole list.
  const overflowing = items.slice(visibleCount).filter(({ id }) => !isSeparator(id))

  const handleOpenLinkDropdown = () => {
    // Replaces the whole object instead of merging, which closes the format and overflow menus as
    // the box opens.
    if (editor) setOpen({ link: true })
  }
  useLinkKey(editor, handleOpenLinkDropdown)

  const handleInsertLink = (typed: string) => {
    if (!editor || !typed) return
    const address = typed.trim()
    if (address) setLink(editor, /^https?:\/\//i.test(address) ? address : `https://${address}`)
    show('link', false)
  }

  const isDisabled = (id: ToolbarItemId) =>
    (id === 'undo' && !canUndo(editor)) || (id === 'redo' && !canRedo(editor))

  const renderToolbarItem = (id: ToolbarItemId, inDropdown: boolean) => {
    // This return and the next one leave only ids that have an entry in markdownCommands, which
    // the lookup below depends on.
    if (isSeparator(id)) return <hr key={id} />
    if (id === 'heading')
      return inDropdown ? (
        <fieldset key={id}>
          <legend>{t('Text Format')}</legend>
          <TextFormats editor={editor} onChoose={() => show('overflow', false)} />
        </fieldset>
      ) : (
        <div key={id} className="text-format">
          <button
            type="button"
            title={t('Text format')}
            aria-expanded={!!open.format}
            disabled={!editor}
            onClick={() => show('format', !open.format)}
          >
            <span>{t(getCurrentTextFormat(editor))}</span>
            <ChevronDown size={14} aria-hidden />
          </button>
          {open.format && (
            <Popup onClose={() => show('format', false)}>
              <TextFormats editor={editor} onChoose={() => show('format', false)} />
            </Popup>
          )}
        </div>
      )

    // A command without a run function has nothing to do to the text by itself; its press opens
    // the link box.
    const { texts, run: change } = markdownCommands[id]
    const [title, name] = texts
    const run = () => {
      if (!change) handleOpenLinkDropdown()
      else if (editor) change(editor)
    }
    // An inactive item gets undefined instead of false, so React leaves the attribute out and a
    // plain action such as undo isn't announced as a switch that is off.
    const shared = {
      className: id === 'deleteTable' ? 'dangerous' : undefined,
      'aria-pressed': isButtonActive(editor, id) || undefined,
    }
    return inDropdown ? (
      <button
        key={id}
        type="button"
        {...shared}
        disabled={isDisabled(id)}
        onClick={() => {
          run()
          // Undo and redo keep the menu open to be pressed several times in a row. For the link
          // item this must merge into the state that run() has just set, or the box would close
          // again.
          if (id !== 'undo' && id !== 'redo') show('overflow', false)
        }}
      >
        <Sign id={id} />
        {t(name)}
      </button>
    ) : (
      <IconButton
        key={id}
        title={withSystemKeys(t(title))}
        {...shared}
        disabled={!editor || isDisabled(id)}
        onClick={run}
      >
        <Sign id={id} />
      </IconButton>
    )
  }

  // The first entry in the menu has no predecessor, so shouldShowDividerBefore gets undefined for
  // it. The link box starts with the address of the link at the caret, or empty where there is
  // none.
  return (
    <div
      ref={bar}
      className="markdown-toolbar"
      role="toolbar"
      aria-label={t('{{v0}} formatting', { v0: label })}
      onMouseDown={keepSelection}
    >
      {items.slice(0, visibleCount).map(({ id }) => renderToolbarItem(id, false))}
      {overflowing.length > 0 && (
        <div className="more-options">
          <IconButton
            title={t('More options')}
            aria-expanded={!!open.overflow}
            onClick={() => show('overflow', !open.overflow)}
          >
            <EllipsisVertical size={16} aria-hidden />
          </IconButton>
          <hr />
          {open.overflow && (
            <Popup onClose={() => show('overflow', false)}>
              {overflowing.map(({ id, index }, position) => [
                shouldShowDividerBefore(index, overflowing[position - 1]?.index) && (
                  <hr key={`before ${id}`} />
                ),
                renderToolbarItem(id, true),
              ])}
            </Popup>
          )}
        </div>
      )}
      {open.link && editor && (
        <LinkBox
          address={editor.getAttributes('link').href ?? ''}
          onInsert={handleInsertLink}
          onClose={(byKey) => {
            show('link', false)
            // Only a close by key hands the focus back to the text; after any other the focus
            // stays where the user has put it.
            if (byKey) editor.view.focus()
          }}
        />
      )}
    </div>
  )
}

/** Bold and italic have the letters that people know from other editors in their language. */
function Sign({ id }: { id: keyof typeof markdownCommands }) {
  if (id === 'bold') return <b aria-hidden>{t('B')}</b>
  if (id === 'italic') return <i aria-hidden>{t('I')}</i>
  const { icon: Icon } = markdownCommands[id]
  return <Icon size={16} aria-hidden />
}

/** What the text at the caret can be: a paragraph or a heading. */
function TextFormats({ editor, onChoose }: { editor: Editor | null; onChoose: () => void }) {
  const current = getCurrentTextFormat(editor)
  // Without a level the block becomes a paragraph. Choosing the level that a heading already has
  // turns it back into a paragraph too, since toggleHeading works both ways.
  const choose = (level?: (typeof headingLevels)[number]) => {
    const chain = editor && changeAtCaret(editor)
    ;(level ? chain?.toggleHeading({ level }) : chain?.setParagraph())?.run()
    // Runs even without an editor, so the menu closes in any case.
    onChoose()
  }
  return (
    <>
      <button type="button" aria-pressed={current === 'Paragraph'} onClick={() => choose()}>
        {t('Paragraph')}
      </button>
      {headingLevels.map((level) => (
        <button
          key={level}
          type="button"
          aria-pressed={current === `Heading ${level}`}
          onClick={() => choose(level)}
        >
          {t(`Heading ${level}`)}
        </button>
      ))}
    </>
  )
}

/** A press on a button leaves the selection where it is; a field takes the focus as usual. */
function keepSelection(event: MouseEvent) {
  if (!(event.target instanceof HTMLInputElement)) event.preventDefault()
}

/** Changes the link at the caret, links what is selected, or else writes the address down as a link. */
function setLink(editor: Editor, href: string) {
  const chain = changeAtCaret(editor)
  // With a bare caret outside a link there is no text to mark, so the address itself is inserted
  // as the linked words.
  if (editor.state.selection.empty && !editor.isActive('link')) {
    chain.insertContent({ type: 'text', text: href, marks: [{ type: 'link', attrs: { href } }] }).run()
  } else {
    // A caret inside a link is first widened to the whole link; otherwise only the caret's
    // position would be addressed.
    chain.extendMarkRange('link').setLink({ href }).run()
  }
}

/** The catalogue names the keys of Windows. */
const withSystemKeys = (title: string) =>
  isMac ? title.replace('Ctrl+Shift+', '⇧⌘').replace('Ctrl+', '⌘') : title

/** The key that opens the search elsewhere makes a link while the user writes. */
function useLinkKey(editor: Editor | null, openLinkBox: () => void) {
  // An effect event sees the openLinkBox of the latest render, so the listener needn't be attached
  // again each time that function changes.
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const hasModifier = isMac ? event.metaKey : event.ctrlKey
    if (!hasModifier || event.shiftKey || event.altKey || event.key.toLowerCase() !== 'k') return
    event.preventDefault()
    openLinkBox()
  })
  useEffect(() => {
    const listener = (event: KeyboardEvent) => onKeyDown(event)
    // Listens on the text itself, so the key counts only while it is pressed in there. The element
    // is held in a variable for the cleanup to detach from the same one.
    const area = editor?.view.dom
    area?.addEventListener('keydown', listener)
    return () => area?.removeEventListener('keydown', listener)
  }, [editor])
}

/** The room inside an element's padding; unlimited until it is on the page. */
function useInnerWidth(element: { current: HTMLElement | null }) {
  const [width, setWidth] = useState(Number.POSITIVE_INFINITY)
  // A layout effect measures before the browser paints, so the first render with unlimited width
  // isn't seen.
  useLayoutEffect(() => {
    const box = element.current
    if (!box) return
    const measure = () => {
      const { paddingLeft, paddingRight } = getComputedStyle(box)
      // clientWidth includes the padding: 400 pixels with 8 on either side leave 384 for the
      // items.
      setWidth(box.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight))
    }
    measure()
    const size = new ResizeObserver(measure)
    size.observe(box)
    return () => size.disconnect()
  }, [element])
  return width
}
