/*
 * Lets the user pick files through hidden file inputs and hands them on as an array. A click on
 * the button opens the general input directly, or on a phone a menu whose choice clicks one of the
 * three inputs. The inputs stay mounted beside the button rather than inside the menu, so they
 * outlive its closing and can still report what was picked. The menu itself is drawn in the body
 * and placed by the button's position.
 */
import { Camera, File, Image, type LucideIcon, Plus } from 'lucide-react'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { moveByKey } from '#renderer/kit/menu-keys.ts'
import { PhoneBack } from '#renderer/kit/phone/phone-back.tsx'
import { placeBeside } from '#renderer/kit/place-beside.ts'
import { useOutsidePress } from '#renderer/kit/use-outside-press.ts'
import './composer-attachments.css'

type Choosers = Record<'files' | 'images' | 'camera', HTMLInputElement | null>

/** The button beside the composer that attaches files; on a phone it asks first where they come from. */
export function ComposerAttachments({
  onFiles,
  disabled = false,
}: {
  onFiles: (files: File[]) => void
  disabled?: boolean
}) {
  useLocale()
  const isPhone = usePhoneLayout()
  const button = useRef<HTMLButtonElement>(null)
  // Kept in a ref because the inputs are only ever clicked from handlers; registering one needs no
  // new render.
  const choosers = useRef<Choosers>({ files: null, images: null, camera: null })
  const [isOpen, setOpen] = useState(false)

  const chooser = (kind: keyof Choosers, label: string) => ({
    ref: (input: HTMLInputElement | null) => {
      choosers.current[kind] = input
    },
    type: 'file',
    hidden: true,
    'aria-label': label,
    onChange: ({ currentTarget: input }: { currentTarget: HTMLInputElement }) => {
      // Copied into an array before the reset below, which empties the input's own list.
      const files = [...(input.files ?? [])]
      // Else the same file could not be chosen again.
      input.value = ''
      if (files.length) onFiles(files)
    },
  })

  return (
    <>
      <IconButton
        ref={button}
        title={t('Attach files')}
        {...(isPhone && { 'aria-haspopup': 'menu', 'aria-expanded': isOpen })}
        disabled={disabled}
        // The phone's keyboard would close.
        onMouseDown={(event) => isPhone && event.preventDefault()}
        onClick={() => (isPhone ? setOpen(!isOpen) : choosers.current.files?.click())}
      >
        <Plus aria-hidden />
      </IconButton>
      <input {...chooser('files', t('Choose attachment files'))} multiple />
      <input {...chooser('images', t('Choose attachment images'))} accept="image/*" multiple />
      <input {...chooser('camera', t('Take attachment photo'))} accept="image/*" capture="environment" />
      {isOpen && (
        <AttachmentMenu
          button={button}
          onClose={() => setOpen(false)}
          onChoose={(kind) => {
            // The menu goes first, and the click follows within the same press: browsers open a
            // file chooser only in answer to a user's action.
            setOpen(false)
            choosers.current[kind]?.click()
          }}
        />
      )}
    </>
  )
}

type AttachmentMenuProps = {
  button: { readonly current: HTMLElement | null }
  onClose: () => void
  onChoose: (kind: keyof Choosers) => void
}

function AttachmentMenu({ button, onClose, onChoose }: AttachmentMenuProps) {
  const menu = useRef<HTMLDivElement>(null)
  // The button is passed along with the menu because its own click toggles: if a press on it
  // closed the menu first, that click would open it again.
  useOutsidePress([menu, button], onClose)
  // A layout effect runs before the browser paints, so the menu isn't seen in an unplaced position
  // first.
  useLayoutEffect(() => {
    if (menu.current && button.current)
      placeBeside(menu.current, button.current, { side: 'above', distance: 10, margin: 12 })
  }, [button])
  useEffect(() => {
    // Who is writing keeps the phone's keyboard.
    if (document.activeElement?.matches('[contenteditable]')) return
    // Remembered now, so that the cleanup gives focus back to the element the menu was opened
    // from, whatever the ref holds by then.
    const opener = button.current
    menu.current?.querySelector('button')?.focus({ preventScroll: true })
    return () => opener?.focus({ preventScroll: true })
  }, [button])
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return
      event.preventDefault()
      onClose()
      button.current?.focus()
    }
    // In the capture phase the document hears Escape before handlers deeper in the page do.
    // Removing the listener needs the same capture flag, or it would stay.
    document.addEventListener('keydown', onKey, { capture: true })
    return () => document.removeEventListener('keydown', onKey, { capture: true })
  }, [button, onClose])

  const item = (kind: keyof Choosers, Icon: LucideIcon, label: string) => (
    <button type="button" role="menuitem" onClick={() => onChoose(kind)}>
      <Icon aria-hidden />
      {label}
    </button>
  )
  return createPortal(
    <div
      ref={menu}
      className="attachment-menu"
      role="menu"
      aria-label={t('Add attachment')}
      data-dialog-popover
      onKeyDown={(event) => {
        // Only a key that moved the focus loses its usual effect, such as scrolling; others pass
        // through.
        if (moveByKey(event.currentTarget, event.key)) event.preventDefault()
      }}
    >
      <PhoneBack leave={onClose} />
      {item('images', Image, t('Attach Image'))}
      {item('camera', Camera, t('Take Photo'))}
      {item('files', File, t('Choose File'))}
    </div>,
    document.body,
  )
}
