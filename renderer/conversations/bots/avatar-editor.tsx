/*
 * Shows a bot's picture as a button and, while open, a panel that offers two sources for a new
 * one: a described picture or an image file. The open state and chosen tab live here, while
 * useAvatarChanges supplies the prompt, the busy and error state and the actions. Those actions
 * receive close or finishPrompt as a callback, so the panel's closing and the return of focus stay
 * in one place. ImageDrop turns browsing, dropping and pasting into the same onFile call.
 */
import { Pencil } from 'lucide-react'
import { type ClipboardEvent, type DragEvent, type KeyboardEvent, useRef, useState } from 'react'
import { t, useLocale } from '#renderer/data/texts.ts'
import { Avatar } from '#renderer/kit/avatar.tsx'
import { ErrorLine } from '#renderer/kit/error-line.tsx'
import { keepTabInside } from '#renderer/kit/keep-tab-inside.ts'
import { useOutsidePress } from '#renderer/kit/use-outside-press.ts'
import { avatarTypes } from './avatar-image.ts'
import { AvatarPrompt } from './avatar-prompt.tsx'
import { type AvatarEditorProps, useAvatarChanges } from './use-avatar-changes.ts'
import './avatar-editor.css'

/** A bot's picture; pressing it opens the ways to another one. */
export function AvatarEditor(props: AvatarEditorProps) {
  useLocale()
  const { bot } = props
  const { busy, error, clearError, prompt, setPrompt, reset, upload, generate } = useAvatarChanges(props)
  const [isOpen, setOpen] = useState(false)
  const [tab, setTab] = useState<'generate' | 'upload'>('generate')
  // Holds the trigger as well as the panel, so a press on the trigger is left to toggle and does
  // not count as a press outside.
  const editor = useRef<HTMLDivElement>(null)
  const trigger = useRef<HTMLButtonElement>(null)
  // Null whenever the prompt form is not mounted: with the panel closed, or with the upload tab
  // showing.
  const promptForm = useRef<HTMLFormElement>(null)

  /** What was pressed in there goes; a user who is elsewhere by now stays there. */
  function close() {
    setOpen(false)
    const { activeElement } = document
    // The body is the active element when nothing has focus, for example after a focused control
    // was removed. In that case, or with focus still inside the editor, focus goes to the trigger;
    // a field elsewhere on the page keeps it.
    if (activeElement === document.body || editor.current?.contains(activeElement)) trigger.current?.focus()
  }
  useOutsidePress([editor], close, isOpen)

  function onKeyDown(event: KeyboardEvent) {
    if (!isOpen) return
    // Comes before the Escape check, because the lines below it are reached by Escape alone.
    if (editor.current) keepTabInside(event, editor.current)
    if (event.key !== 'Escape') return
    event.preventDefault()
    // Keeps a handler further out from acting on the same Escape, which here closes just this
    // panel.
    event.stopPropagation()
    close()
  }

  function toggle() {
    // Runs on opening and on closing, so an earlier failure is not shown when the panel opens
    // again.
    clearError()
    setOpen(!isOpen)
  }

  function finishPrompt() {
    // Must be read before close. The result tells generate whether the user was still at the
    // prompt: it is false if they closed the panel or went to the upload tab in the meantime.
    const wasOpen = promptForm.current !== null
    close()
    return wasOpen
  }

  const tabButton = (name: typeof tab, label: string) => (
    <button type="button" role="tab" aria-selected={tab === name} onClick={() => setTab(name)}>
      {label}
    </button>
  )

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape closes what the controls inside opened.
    <div ref={editor} className="avatar-editor" onKeyDown={onKeyDown}>
      <button
        ref={trigger}
        type="button"
        className="edit-avatar"
        aria-label={t('Edit Bot avatar')}
        aria-expanded={isOpen}
        onClick={toggle}
      >
        <Avatar bot={bot} large />
        <span className="badge">
          <Pencil aria-hidden />
        </span>
      </button>
      {isOpen && (
        <section className="panel" aria-label={t('Avatar editor')}>
          <header>
            <div role="tablist" aria-label={t('Avatar source')}>
              {tabButton('generate', t('Generate'))}
              {tabButton('upload', t('Upload'))}
            </div>
            <button
              type="button"
              className="button quiet small"
              disabled={busy || !bot.avatar}
              onClick={() => void reset(close)}
            >
              {t('Reset')}
            </button>
          </header>
          <div role="tabpanel" aria-label={tab === 'generate' ? t('Generate') : t('Upload')}>
            {tab === 'generate' ? (
              <AvatarPrompt
                ref={promptForm}
                autoFocus
                prompt={prompt}
                busy={busy}
                onPrompt={setPrompt}
                onGenerate={() => generate(finishPrompt)}
              />
            ) : (
              <ImageDrop busy={busy} onFile={(file) => void upload(file, close)} />
            )}
          </div>
          <ErrorLine>{error}</ErrorLine>
        </section>
      )}
    </div>
  )
}

/** Takes an image in every way. None of it reaches the conversation, which takes files too. */
function ImageDrop({ busy, onFile }: { busy: boolean; onFile: (file: File) => void }) {
  const picker = useRef<HTMLInputElement>(null)
  const [isOver, setOver] = useState(false)

  function keep(event: DragEvent) {
    // Without this on dragenter and dragover the browser refuses the drop, and on drop it may open
    // the file itself.
    event.preventDefault()
    event.stopPropagation()
    // One handler serves four event types: the first two switch the highlight on, dragleave and
    // drop switch it off. A dragleave caused by moving onto a child is undone by the next
    // dragover.
    setOver(event.type === 'dragenter' || event.type === 'dragover')
  }

  function drop(event: DragEvent) {
    keep(event)
    // Takes the first of several files, whatever its type. Dragged text brings no files, so
    // nothing is passed on.
    const [file] = event.dataTransfer.files
    if (file) onFile(file)
  }

  function paste(event: ClipboardEvent) {
    const image = [...event.clipboardData.files].find(({ type }) => type.startsWith('image/'))
    // A paste without an image keeps its default action and travels on; the event is claimed after
    // one is found.
    if (!image) return
    event.preventDefault()
    event.stopPropagation()
    onFile(image)
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset takes no focus, and pasting needs it.
    <div
      className="image-drop"
      role="group"
      aria-label={t('Upload avatar image')}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: an image is pasted into what has the focus.
      tabIndex={0}
      data-over={isOver || undefined}
      onDragEnter={keep}
      onDragOver={keep}
      onDragLeave={keep}
      onDrop={drop}
      onPaste={paste}
    >
      <p>{t('Drag, drop, or paste an image')}</p>
      <p>{t('or')}</p>
      <button type="button" className="button small" disabled={busy} onClick={() => picker.current?.click()}>
        {t('Browse files')}
      </button>
      <input
        ref={picker}
        type="file"
        hidden
        accept={avatarTypes.join(',')}
        onChange={({ currentTarget }) => {
          // Read before the value is cleared, since clearing it empties the file list too. A
          // cancelled choice gives undefined.
          const file = currentTarget.files?.[0]
          // The same file can be chosen again.
          currentTarget.value = ''
          if (file) onFile(file)
        }}
      />
    </div>
  )
}
