/*
 * Draws buttons and a text style list that show the editor's formatting and change it. What they
 * show is read from the editor through one selector; what they do goes back as a command chain
 * from `changeAtCaret`, which takes effect with `run()`. The editor's next state then updates the
 * buttons, so nothing is kept here.
 */
import type { Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'
import { t, useLocale } from '#renderer/data/texts.ts'
import { IconButton } from '../icon-button.tsx'
import {
  canRedo,
  canUndo,
  changeAtCaret,
  type FormatName,
  formats,
  headingLevel,
  headingLevels,
} from './formatting.ts'
import './toolbar.css'

/** The formatting that notes need most, for the floating toolbar. */
export function Toolbar({ editor, label }: { editor: Editor; label: string }) {
  useLocale()
  // The component renders again only when the selected values differ, not with every letter typed.
  // `history` is what remains: `undo` and `redo`.
  const { level, active, ...history } = useEditorState({
    editor,
    selector: () => ({
      level: headingLevel(editor),
      active: Object.keys(formats).filter((name) => editor.isActive(name)),
      undo: canUndo(editor),
      redo: canRedo(editor),
    }),
  })

  const button = (name: FormatName, title: string) => {
    const { icon: Icon, run } = formats[name]
    // Undo and redo are steps, not states: they are never shown as pressed, but are disabled when
    // there is nothing to step to. The other buttons stay enabled.
    const isStep = name === 'undo' || name === 'redo'
    return (
      <IconButton
        title={title}
        aria-pressed={isStep ? undefined : active.includes(name)}
        disabled={isStep && !history[name]}
        // The selection stays where the user left it.
        onMouseDown={(event) => event.preventDefault()}
        onClick={() => run(changeAtCaret(editor)).run()}
      >
        <Icon size={14} aria-hidden />
      </IconButton>
    )
  }

  return (
    <div className="editor-toolbar" role="toolbar" aria-label={t('{{v0}} formatting', { v0: label })}>
      {button('undo', t('Undo'))}
      {button('redo', t('Redo'))}
      <hr />
      <select
        aria-label={t('Text style')}
        title={t('Text style')}
        value={level ?? 0}
        onChange={(event) => {
          // The list gives its value as a string, so "2" becomes 2 before it is compared. A value
          // that is no heading level finds nothing, and the block becomes a paragraph.
          const chosen = headingLevels.find((each) => each === Number(event.target.value))
          const chain = changeAtCaret(editor)
          ;(chosen ? chain.setHeading({ level: chosen }) : chain.setParagraph()).run()
        }}
      >
        <option value={0}>{t('Text')}</option>
        <option value={1}>{t('Heading 1')}</option>
        <option value={2}>{t('Heading 2')}</option>
        <option value={3}>{t('Heading 3')}</option>
      </select>
      {button('bold', t('Bold'))}
      {button('italic', t('Italic'))}
      {button('underline', t('Underline'))}
      {button('strike', t('Strikethrough'))}
      {button('bulletList', t('Bullet list'))}
      {button('orderedList', t('Numbered list'))}
      {button('taskList', t('Checklist'))}
    </div>
  )
}
