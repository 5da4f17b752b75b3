import { type FocusEvent, type KeyboardEvent, useEffect, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { FormSheet } from '#renderer/kit/phone/form-sheet.tsx'
import { findOpeners, leadFocus, returnFocus } from '#renderer/kit/return-focus.ts'
import { NewActionForm } from './new-action-form.tsx'
import { useNewAction } from './use-new-action.ts'
import './action-form.css'

type NewActionItemProps = {
  /** The user has given it up. */
  onClose: () => void
  onCreated: () => void
}

/** A new action: on the desktop a row at the top of the list, made when one leaves it; on the phone a sheet. */
export function NewActionItem({ onClose, onCreated }: NewActionItemProps) {
  useLocale()
  const isPhone = usePhoneLayout()
  const form = useNewAction({ proposesSelf: !isPhone, onClose, onCreated })
  if (!isPhone) return <NewActionRow form={form} />
  // Within the list it would lie below the phone's bars.
  return createPortal(
    <FormSheet
      title={t('Add Action')}
      className="action-sheet"
      confirmLabel={t('Add action')}
      focusInput
      onClose={form.close}
      onLeave={form.putAside}
      onConfirm={form.submit}
      closeDisabled={form.busy}
      disabled={form.busy || !form.isReady}
    >
      <div className="action-row expanded new-action">
        <NewActionForm form={form} isPhone />
      </div>
    </FormSheet>,
    document.body,
  )
}

/** What opens from the form and floats elsewhere on the page */
const belonging = '[data-dialog-popover], .cursor-toolbar'

/** Begins the next action, whatever has opened the form of this one. */
const nextButton = '.new-action-button'

function NewActionRow({ form }: { form: ReturnType<typeof useNewAction> }) {
  const row = useRef<HTMLDivElement>(null)

  // Its end comes before that of its controls, whose neighbours would get the focus.
  useLayoutEffect(() => {
    const openers = findOpeners()
    // At once: what is typed before the next frame belongs here, too.
    row.current?.querySelector('input')?.focus({ preventScroll: true })
    const frame = requestAnimationFrame(() => row.current?.closest('.column-page')?.scrollTo({ top: 0 }))
    return () => {
      cancelAnimationFrame(frame)
      requestAnimationFrame(() => returnFocus(openers))
    }
  }, [])

  useEffect(() => {
    // What failed is corrected here, unless its user has gone on.
    if (form.error && document.activeElement?.matches(nextButton))
      row.current?.querySelector('input')?.focus()
  }, [form.error])

  function onBlur({ relatedTarget, currentTarget }: FocusEvent) {
    // Whoever looks at another window, or chooses from what the form has opened, hasn't left it.
    const isStillHere =
      currentTarget.contains(relatedTarget ?? document.activeElement) ||
      relatedTarget?.closest(belonging) ||
      currentTarget.querySelector('[aria-expanded="true"]')
    if (!isStillHere) form.submit()
  }

  function onKeyDown(event: KeyboardEvent) {
    const { key, target, currentTarget, nativeEvent } = event
    if (nativeEvent.isComposing || !currentTarget.contains(target as Node)) return
    if (key === 'Escape') form.close()
    const title = currentTarget.querySelector('input')
    if (key !== 'Enter' || target !== title || !form.isReady) return
    // The title takes no keys while its action is made, and the next one can begin by then.
    event.preventDefault()
    const next = document.querySelector<HTMLElement>(nextButton)
    if (next) leadFocus(next, { preventScroll: true })
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a field set would draw a box.
    <div
      ref={row}
      className="action-row expanded new-action"
      role="group"
      aria-label={t('New action')}
      onBlur={onBlur}
      onKeyDown={onKeyDown}
    >
      <NewActionForm form={form} />
    </div>
  )
}
