/*
 * Shows a bot's avatar as a button and leads from it to a file picker or a dialog for generating a
 * picture. Both ways run through the shared avatar hook, which supplies the busy state, the error
 * and the prompt. What is open lives in one state, while a picked file's preview is kept beside
 * the bot and laid over its avatar during rendering.
 */
import { Image, Pencil, Sparkles } from 'lucide-react'
import { type ChangeEvent, useRef, useState } from 'react'
import { t, useLocale } from '#renderer/data/texts.ts'
import { Avatar } from '#renderer/kit/avatar.tsx'
import { Dialog } from '#renderer/kit/dialog.tsx'
import { ErrorLine } from '#renderer/kit/error-line.tsx'
import { Menu } from '#renderer/kit/menu.tsx'
import { useOutsidePress } from '#renderer/kit/use-outside-press.ts'
import { avatarTypes } from './avatar-image.ts'
import { AvatarPrompt } from './avatar-prompt.tsx'
import { type AvatarEditorProps, useAvatarChanges } from './use-avatar-changes.ts'
import './avatar-editor.css'

/** A bot's picture on the phone; pressing it opens a menu with the ways to another one. */
export function MobileAvatarEditor(props: AvatarEditorProps) {
  useLocale()
  const { bot } = props
  const { busy, error, clearError, prompt, setPrompt, upload, generate } = useAvatarChanges(props)
  // A single value, so the menu and the dialog can't be open together.
  const [opened, setOpened] = useState<'menu' | 'dialog' | null>(null)
  // Holds the picture along with the avatar it stands in for. Once the bot's avatar differs from
  // `replaces`, the preview no longer shows, without anyone having to clear it.
  const [preview, setPreview] = useState<{ picture: string; replaces: string } | null>(null)
  const editor = useRef<HTMLDivElement>(null)
  const trigger = useRef<HTMLButtonElement>(null)
  const picker = useRef<HTMLInputElement>(null)
  // Also tells whether the dialog is still there: the ref is null once the form is unmounted.
  const promptForm = useRef<HTMLFormElement>(null)
  /** What an entry has opened stays. */
  const closeMenu = () => setOpened((now) => (now === 'menu' ? null : now))
  // The watched area includes the trigger, so a press on that is left to `toggleMenu` and doesn't
  // count as outside.
  useOutsidePress([editor], closeMenu, opened === 'menu')
  // The new picture stays until the reloaded bot brings its own.
  const shown = preview?.replaces === bot.avatar ? { ...bot, avatar: preview.picture } : bot

  function toggleMenu() {
    // An old failure goes away as soon as the user starts over.
    clearError()
    setOpened(opened === 'menu' ? null : 'menu')
  }

  function pickFile({ currentTarget }: ChangeEvent<HTMLInputElement>) {
    // Must be read before the input is reset, which empties its file list.
    const file = currentTarget.files?.[0]
    // The same file can be chosen again.
    currentTarget.value = ''
    // Nothing was chosen.
    if (!file) return
    // `replaces` is the avatar from when the file was picked. If the bot gets a new one during the
    // upload, a preview that arrives late doesn't cover it. Null takes the preview away.
    const showPreview = (picture: string | null) =>
      setPreview(picture === null ? null : { picture, replaces: bot.avatar })
    void upload(file, () => {}, showPreview)
  }

  /** Also while the request is on its way: it is stored, and offline it waits for long. */
  function closeDialog() {
    // The error line moves below the avatar when the dialog goes, so an error left standing would
    // reappear there.
    clearError()
    setOpened(null)
    // The menu entry that opened the dialog no longer exists, so focus goes to the button that led
    // to it.
    trigger.current?.focus()
  }

  // Given to `generate`. If the user has closed the dialog meanwhile, it leaves focus and any open
  // menu alone and returns false.
  function finishPrompt() {
    const wasOpen = promptForm.current !== null
    if (wasOpen) closeDialog()
    return wasOpen
  }

  // Placed either in the dialog or below the avatar, so the message appears once.
  const errorLine = <ErrorLine>{error}</ErrorLine>

  return (
    <div ref={editor} className="avatar-editor">
      <button
        ref={trigger}
        type="button"
        className="edit-avatar"
        aria-label={t('Edit Bot avatar')}
        aria-haspopup="menu"
        aria-expanded={opened === 'menu'}
        aria-busy={busy}
        disabled={busy}
        onClick={toggleMenu}
      >
        <Avatar bot={shown} large />
        <span className="badge">
          <Pencil aria-hidden />
        </span>
      </button>
      {opened === 'menu' && (
        <Menu opener={trigger} className="menu" aria-label={t('Edit avatar')} onClose={closeMenu}>
          <button type="button" role="menuitem" onClick={() => picker.current?.click()}>
            {t('Select from gallery')}
            <Image aria-hidden />
          </button>
          <button type="button" role="menuitem" onClick={() => setOpened('dialog')}>
            {t('Generate')}
            <Sparkles aria-hidden />
          </button>
        </Menu>
      )}
      <input
        ref={picker}
        type="file"
        hidden
        aria-label={t('Select avatar image')}
        accept={avatarTypes.join(',')}
        onChange={pickFile}
      />
      {opened === 'dialog' ? (
        <Dialog title={t('Generate avatar')} focusInput={false} onClose={closeDialog}>
          <h2>{t('Generate avatar')}</h2>
          <AvatarPrompt
            ref={promptForm}
            prompt={prompt}
            busy={busy}
            onPrompt={setPrompt}
            onGenerate={() => generate(finishPrompt)}
          />
          {errorLine}
        </Dialog>
      ) : (
        errorLine
      )}
    </div>
  )
}
