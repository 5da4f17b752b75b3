import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Selection } from '@tiptap/pm/state'
import {
  type Ref,
  useEffect,
  useId,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react'
import { createPortal } from 'react-dom'
import { splitReferences } from '#common/message-text/references.ts'
import type { Bot } from '#common/records/bot.ts'
import type { Reference } from '#common/records/references.ts'
import { isMobileBrowser, isPhoneLayout } from '#renderer/data/platform.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { useEditorPlace } from '#renderer/kit/editors/use-editor-place.ts'
import { findSelected } from '#renderer/kit/selected-row.ts'
import { arrival } from '../composer-handle.ts'
import { ComposerChip } from './composer-chip.tsx'
import { chipsOf, documentText } from './composer-document.ts'
import { type ComposerSurroundings, createComposerEditor, replaceText } from './composer-editor.ts'
import {
  botOptions,
  type ComposerMenu,
  type ComposerPicker,
  matches,
  referenceOptions,
} from './composer-menu.ts'
import { ComposerMenuPopup } from './composer-menu-popup.tsx'
import { composerPlaceholder } from './placeholder.ts'
import { useMenuReferences } from './use-menu-references.ts'
import './composer-input.css'

export type ComposerInputHandle = {
  focus: () => void
  /** Puts a chip where the caret is. */
  addReference: (reference: Reference) => void
  removeReference: (reference: Pick<Reference, 'kind' | 'id'>) => void
}

export type ComposerInputProps = {
  ref?: Ref<ComposerInputHandle>
  /** The draft: plain text in which every chip is a reference link. */
  value: string
  onChange: (text: string) => void
  /** Whom the message goes to. */
  bot: Pick<Bot, 'id' | 'name'>
  bots: readonly Bot[]
  placeholder: string
  ariaLabel?: string
  /** Dictation is busy: the draft can be edited, but neither sent nor given chips from outside. */
  disabled?: boolean
  onSend: () => void
  onFiles: (files: File[]) => void
  onOpen: (reference: Reference) => void
  /** Choosing a bot chooses the recipient. */
  selectsRecipient?: boolean
  onRecipient?: (bot: string | null) => void
  onBot?: (bot: Bot, text: string) => void
  allowBotMentions?: boolean
  picker?: ComposerPicker | null
  closePicker?: () => void
}

const nothing = () => {}

/** The field that messages are written in: text, and chips for bots ("@"), meetings and actions ("#"). */
export function ComposerInput(props: ComposerInputProps) {
  const locale = useLocale()
  const { ref, value, bot, bots, picker } = props
  const latest = useRef<ComposerSurroundings>(null)
  const [composer] = useState(() =>
    createComposerEditor(value, () => {
      if (!latest.current) throw new Error('The composer is not on the page')
      return latest.current
    }),
  )
  const { editor } = composer
  const { menu, active: selected, chips } = useSyncExternalStore(composer.subscribe, composer.getSnapshot)
  const references = useMenuReferences(menu?.kind === '#')
  const { meetings, actions } = references
  // biome-ignore lint/correctness/useExhaustiveDependencies: what has no title is called so in the user's language.
  const allReferences = useMemo(() => referenceOptions(meetings, actions), [meetings, actions, locale])
  const optionsOf = ({ kind, query }: ComposerMenu) =>
    kind === '@' ? botOptions(bots, query) : allReferences.filter(({ title }) => matches(title, query))

  function onEdit(document: Node) {
    props.onChange(documentText(document))
    if (!props.selectsRecipient) return
    const recipient = chipsOf(document).findLast(({ reference }) => reference.kind === 'bot')
    props.onRecipient?.(recipient?.reference.id ?? null)
  }
  useLayoutEffect(() => {
    const {
      disabled = false,
      allowBotMentions = true,
      selectsRecipient = false,
      closePicker = nothing,
    } = props
    latest.current = {
      ...props,
      disabled,
      allowBotMentions,
      selectsRecipient,
      closePicker,
      optionsOf,
      isLoadingOptions: references.loading,
      onEdit,
    }
  })

  const place = useEditorPlace(editor)

  useLayoutEffect(() => {
    if (value !== documentText(editor.state.doc)) replaceText(editor.view, value)
  }, [value, editor])

  useEffect(() => {
    const { view, state } = editor
    view.dispatch(state.tr.setSelection(Selection.atEnd(state.doc)))
    // A phone's keyboard would come up unasked, and sideways leave nothing of the conversation.
    const typesOnScreen = isPhoneLayout() || isMobileBrowser
    const isTaken = arrival.isUnasked || (arrival.isFirst && document.activeElement !== document.body)
    if (!typesOnScreen && !isTaken) view.focus()
    arrival.isUnasked = false
    arrival.isFirst = false
  }, [editor])

  useEffect(() => {
    if (picker) composer.openPicker(picker)
  }, [composer, picker])

  useImperativeHandle(
    ref,
    () => ({
      focus: () => editor.view.focus(),
      addReference: (reference) => composer.addReference(editor.view, reference),
      removeReference: (reference) => composer.removeReference(editor.view, reference),
    }),
    [composer, editor],
  )

  const listId = useId()
  const options = menu ? optionsOf(menu) : []
  const ids = options.map(({ id }) => id)
  const active = findSelected(ids, selected)
  const label = props.ariaLabel ?? t('Message {{v0}}', { v0: bot.name })
  const isChoosing = menu !== null && !menu.place
  useAttributes(editor, {
    'aria-label': label,
    // A phone's keyboard says what its Enter does.
    enterkeyhint: 'send',
    // While a menu follows the text, the field is what its keys go through.
    role: isChoosing ? 'combobox' : 'textbox',
    'aria-multiline': isChoosing ? undefined : true,
    'aria-haspopup': isChoosing ? 'listbox' : undefined,
    'aria-expanded': isChoosing ? true : undefined,
    'aria-controls': isChoosing ? listId : undefined,
    'aria-activedescendant': isChoosing && options[active] ? `${listId}-${active}` : undefined,
  })

  const placeholder = composerPlaceholder(splitReferences(value).references, props.placeholder)
  return (
    <>
      {/* Before the caret of an empty field, Chromium looks for another place at each change of style: through a whole list. */}
      <i className="nearest-place" aria-hidden />
      <div ref={place} className="composer-input" style={{ '--placeholder': JSON.stringify(placeholder) }} />
      {chips.map((chip) =>
        createPortal(<ComposerChip reference={chip.reference} onOpen={props.onOpen} />, chip.place, chip.id),
      )}
      {menu && (
        <ComposerMenuPopup
          composer={composer}
          view={editor.view}
          menu={menu}
          options={options}
          active={active}
          listId={listId}
          recipient={bot.id}
          references={menu.kind === '#' ? references : undefined}
        />
      )}
    </>
  )
}

/** The editor makes the field's element itself. */
function useAttributes(editor: Editor, attributes: Record<string, string | number | boolean | undefined>) {
  useLayoutEffect(() => {
    for (const [name, value] of Object.entries(attributes)) {
      if (value === undefined) editor.view.dom.removeAttribute(name)
      else editor.view.dom.setAttribute(name, String(value))
    }
  })
}
