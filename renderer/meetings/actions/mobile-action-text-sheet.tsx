import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { t, useLocale } from '#renderer/data/texts.ts'
import { FormSheet } from '#renderer/kit/phone/form-sheet.tsx'
import './action-form.css'

type SheetProps = {
  text: string
  /** Otherwise the text is one that couldn't be saved. */
  isSaved: boolean
  onConfirm: (text: string) => void
  onClose: () => void
  /** Left without a decision: by Back, a drag or a press beside the sheet. */
  onLeave: (text: string) => void
  /** The sheet went by itself: a phone that is turned has another place for details. */
  onInterrupted: (text: string) => void
}

/** The phone's place for an action's details. */
export function MobileActionTextSheet({
  text: value,
  isSaved,
  onConfirm,
  onClose,
  onLeave,
  onInterrupted,
}: SheetProps) {
  useLocale()
  // The details may change elsewhere while somebody writes here.
  const [first] = useState({ value, isSaved })
  const [text, setText] = useState(value)
  const isChanged = text !== first.value
  const isDecided = useRef(false)
  const leave = useEffectEvent(() => {
    if (isChanged && !isDecided.current) onInterrupted(text)
  })
  useEffect(() => () => leave(), [])

  const decide = (act: () => void) => () => {
    isDecided.current = true
    act()
  }
  // Within the list it would lie below the phone's bars.
  return createPortal(
    <FormSheet
      title={t('Action details')}
      className="action-sheet"
      confirmLabel={t('Save')}
      onClose={decide(onClose)}
      onLeave={decide(() => onLeave(text))}
      onConfirm={decide(() => onConfirm(text))}
      disabled={!isChanged && first.isSaved}
    >
      <textarea
        className="text-input"
        rows={5}
        maxLength={4000}
        aria-label={t('Details')}
        placeholder={t('Details')}
        value={text}
        onChange={({ currentTarget }) => setText(currentTarget.value)}
      />
    </FormSheet>,
    document.body,
  )
}
