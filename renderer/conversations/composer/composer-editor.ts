import { Editor, Extension, Node } from '@tiptap/core'
import { UndoRedo } from '@tiptap/extensions/undo-redo'
import { type Node as DocumentNode, Slice } from '@tiptap/pm/model'
import { type EditorState, Plugin, Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet, type EditorProps, type EditorView } from '@tiptap/pm/view'
import { createStore } from 'zustand/vanilla'
import type { Bot } from '#common/records/bot.ts'
import type { Reference } from '#common/records/references.ts'
import { isPhoneLayout } from '#renderer/data/platform.ts'
import { findSelected, type SelectedRow } from '#renderer/kit/selected-row.ts'
import { chipsOf, documentText, draftDocument, textBefore } from './composer-document.ts'
import { type ComposerMenu, type ComposerPicker, type MenuOption, typedMenu } from './composer-menu.ts'
import { ReferenceNode } from './reference-node.ts'

/** What the editor asks its surroundings, at the moment it needs it. */
export type ComposerSurroundings = {
  disabled: boolean
  allowBotMentions: boolean
  selectsRecipient: boolean
  optionsOf: (menu: ComposerMenu) => MenuOption[]
  /** There may be more options in a moment. */
  isLoadingOptions: boolean
  onSend: () => void
  onFiles: (files: File[]) => void
  onEdit: (document: DocumentNode) => void
  onBot?: (bot: Bot, text: string) => void
  closePicker: () => void
}

type ComposerState = {
  menu: ComposerMenu | null
  /** The highlighted option. */
  active: SelectedRow
  /** What stands in the text, and where to draw it. */
  chips: readonly { id: string; place: HTMLElement; reference: Reference }[]
}

const first: SelectedRow = { index: 0 }

/**
 * The rules of the message field: its keys, what may be pasted, and the menus that "@" and "#" open. They act on the
 * editor's own state, so that a key right after another never meets a menu from before.
 */
export function createComposerEditor(text: string, surroundings: () => ComposerSurroundings) {
  const store = createStore<ComposerState>(() => ({ menu: null, active: first, chips: [] }))
  /** The user closed the menu: moving the caret doesn't open it again, writing does. */
  let isDismissed = false

  function close() {
    if (!store.getState().menu) return
    store.setState({ menu: null })
    surroundings().closePicker()
  }

  function dismiss() {
    isDismissed = true
    close()
  }

  /** Called after every change of the text or the selection. */
  function followCaret(view: EditorView, isEdit: boolean) {
    if (isEdit) isDismissed = false
    const current = store.getState().menu
    if (current?.place) return
    const { selection } = view.state
    const asked =
      !isDismissed && view.hasFocus() && selection.empty
        ? typedMenu(textBefore(selection.$from), surroundings().allowBotMentions)
        : null
    if (!asked) return close()
    if (asked.kind !== current?.kind || asked.query !== current.query)
      store.setState({ menu: asked, active: first })
  }

  function openPicker({ kind, left, top }: ComposerPicker) {
    if (kind === '@' && !surroundings().allowBotMentions) return
    store.setState({ menu: { kind, query: '', place: { left, top } }, active: first })
  }

  function choose(view: EditorView, option: MenuOption | undefined) {
    const { menu } = store.getState()
    if (!menu || !option) return
    const { selectsRecipient, onBot } = surroundings()
    const recipient = selectsRecipient ? option.bot : undefined
    const { from, to } = view.state.selection
    const start = menu.place ? from : from - menu.query.length - 1
    const { tr } = view.state
    const isThere = recipient && chipsOf(tr.doc).some(({ reference }) => reference.id === recipient.id)
    if (!isThere) insertChip(tr, option, start, to)
    else if (!menu.place) tr.delete(start, to)
    close()
    view.dispatch(tr.scrollIntoView())
    view.focus()
    if (recipient) onBot?.(recipient, documentText(view.state.doc))
  }

  /** The keys of an open menu, in the field and in the menu's own search. */
  function handleMenuKey(view: EditorView, { key, shiftKey }: Pick<KeyboardEvent, 'key' | 'shiftKey'>) {
    const { menu, active } = store.getState()
    if (!menu) return false
    const options = surroundings().optionsOf(menu)
    const ids = options.map(({ id }) => id)
    const selected = findSelected(ids, active)
    if (key === 'Escape') {
      dismiss()
      view.focus()
    } else if (key === 'ArrowDown' || key === 'ArrowUp') {
      const count = Math.max(1, options.length)
      const index = (selected + (key === 'ArrowDown' ? 1 : -1) + count) % count
      store.setState({ active: { index, key: ids[index] } })
    } else if (key === 'Enter' && !menu.place && !options.length && !surroundings().isLoadingOptions) {
      // A "#" or "@" that stands for itself must hold up neither a new line nor, for more than this key, the message.
      dismiss()
      return !shiftKey
    } else if (key === 'Enter' || (key === 'Tab' && !shiftKey && options[selected])) {
      choose(view, options[selected])
    } else {
      // The focus goes on to something else, from where the menu's keys can't be reached.
      if (key === 'Tab') dismiss()
      return false
    }
    return true
  }

  function handleKeyDown(view: EditorView, event: KeyboardEvent) {
    // An input method's own Enter takes its suggestion; Safari tells of it only by this code.
    if (event.isComposing || event.keyCode === 229) return false
    if (handleMenuKey(view, event)) return true
    if (event.key !== 'Enter') return false
    const { disabled, onSend } = surroundings()
    if (event.shiftKey) {
      const change = view.state.tr.deleteSelection()
      view.dispatch(change.split(change.selection.from).scrollIntoView())
    } else if (!disabled) onSend()
    return true
  }

  function handlePaste(view: EditorView, { clipboardData }: ClipboardEvent) {
    const files = [...(clipboardData?.files ?? [])]
    const text = clipboardData?.getData('text/plain')
    if (files.length) surroundings().onFiles(files)
    if (text) {
      const pasted = view.state.schema.nodeFromJSON(draftDocument(text))
      view.dispatch(view.state.tr.replaceSelection(new Slice(pasted.content, 1, 1)).scrollIntoView())
    }
    return files.length > 0 || Boolean(text)
  }

  const props: EditorProps = {
    handleKeyDown,
    handlePaste,
    handleDOMEvents: {
      // The editor would keep the key that takes back a reply or closes the details.
      keydown: (_view, { key }) => key === 'Escape' && !store.getState().menu,
      // Whoever takes files dropped on the window takes these too.
      drop: (_view, { dataTransfer }) => Boolean(dataTransfer?.files.length),
      // The browser would scroll the page to a field that it focuses itself.
      mousedown(view, { button, target }) {
        const isChip = target instanceof Element && target.closest('.reference-chip')
        if (isPhoneLayout() && button === 0 && !isChip && !view.hasFocus()) view.focus()
        return false
      },
    },
    handleScrollToSelection(view) {
      scrollToCaret(view)
      return true
    },
  }

  function showChip(place: HTMLElement, reference: Reference) {
    const id = crypto.randomUUID()
    store.setState(({ chips }) => ({ chips: [...chips, { id, place, reference }] }))
    return () => store.setState(({ chips }) => ({ chips: chips.filter((chip) => chip.id !== id) }))
  }

  const blankField = Extension.create({
    name: 'blankField',
    addProseMirrorPlugins: () => [new Plugin({ props: { decorations: markBlankField } })],
  })
  // It gets its place on the page, and loses it, with `mount` and `unmount`.
  const editor = new Editor({
    element: null,
    injectCSS: false,
    enableInputRules: false,
    enablePasteRules: false,
    coreExtensionOptions: { clipboardTextSerializer: { blockSeparator: '\n' } },
    extensions: [...plainText, UndoRedo, ReferenceNode.configure({ show: showChip }), blankField],
    editorProps: props,
    content: draftDocument(text),
    onTransaction({ transaction: { docChanged, selectionSet } }) {
      if (docChanged || selectionSet) followCaret(editor.view, docChanged)
    },
    onUpdate: () => surroundings().onEdit(editor.state.doc),
  })

  return {
    editor,
    getSnapshot: store.getState,
    subscribe: store.subscribe,
    highlight: (index: number) => store.setState({ active: { index } }),
    search: (query: string) =>
      store.setState(({ menu }) => ({ menu: menu && { ...menu, query }, active: first })),
    openPicker,
    choose,
    handleMenuKey,
    close,
    dismiss,

    addReference(view: EditorView, reference: Reference) {
      if (surroundings().disabled) return
      const { from, to } = view.state.selection
      const { tr } = view.state
      insertChip(tr, reference, from, to)
      view.dispatch(tr.scrollIntoView())
      view.focus()
      close()
    },

    /** Takes out every chip of the item; the focus stays where it is. */
    removeReference(view: EditorView, { kind, id }: Pick<Reference, 'kind' | 'id'>) {
      if (surroundings().disabled) return
      const { tr } = view.state
      for (const { reference, at } of chipsOf(tr.doc).reverse()) {
        if (reference.kind === kind && reference.id === id) tr.delete(at, at + 1)
      }
      view.dispatch(tr)
      close()
    },
  }
}

/** Replaces the whole text, for which nobody is told of a change. */
export function replaceText(view: EditorView, text: string) {
  const { tr, schema, doc } = view.state
  tr.replaceWith(0, doc.content.size, schema.nodeFromJSON(draftDocument(text)).content)
  view.dispatch(tr.setSelection(Selection.atEnd(tr.doc)).setMeta('preventUpdate', true))
}

/** Lines of text and chips are all that the field can hold. */
const plainText = [
  Node.create({ name: 'doc', topNode: true, content: 'paragraph+' }),
  Node.create({
    name: 'paragraph',
    group: 'block',
    content: '(text | reference)*',
    parseHTML: () => [{ tag: 'p' }],
    renderHTML: () => ['p', 0],
  }),
  Node.create({ name: 'text', group: 'inline' }),
]

function insertChip(tr: Transaction, reference: Reference, from: number, to: number) {
  const { schema } = tr.doc.type
  tr.replaceWith(from, to, [schema.node('reference', reference), schema.text(' ')])
  tr.setSelection(TextSelection.create(tr.doc, from + 2))
}

/** Marks the line that the placeholder stands in: the only one, or the one that ends the chips. */
function markBlankField({ doc }: EditorState) {
  const mark = blankMark(doc)
  if (!mark || !doc.lastChild) return null
  const end = doc.content.size
  return DecorationSet.create(doc, [Decoration.node(end - doc.lastChild.nodeSize, end, { class: mark })])
}

function blankMark(doc: DocumentNode) {
  if (doc.content.size === 2) return 'blank'
  return doc.textContent.trim() === '' && chipsOf(doc).length ? 'only-references' : undefined
}

/** Scrolls the field alone: the page around it stays where it is, also above a phone's keyboard. */
function scrollToCaret(view: EditorView) {
  const caret = view.coordsAtPos(view.state.selection.head)
  const field = view.dom.getBoundingClientRect()
  if (caret.bottom > field.bottom) view.dom.scrollTop += caret.bottom - field.bottom
  else if (caret.top < field.top) view.dom.scrollTop -= field.top - caret.top
}
