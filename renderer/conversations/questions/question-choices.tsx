import { Check, X } from 'lucide-react'
import { useRef, useState } from 'react'
import type { QuestionOption } from '#common/records/chat-message.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import {
  answerRows,
  type BegunAnswer,
  optionLabel,
  optionLetter,
  optionValue,
  questionAnswer,
} from './question-answer.ts'
import './question-choices.css'

type QuestionChoicesProps = {
  options: readonly QuestionOption[]
  /** What the user answered, as far as the service knows. */
  answer?: string | null
  /** The conversation is sending something. */
  disabled: boolean
  /** Sends the answer; tells whether it was accepted for delivery. */
  onAnswer: (text: string) => Promise<boolean>
  onDismiss?: () => void
  multiSelect?: boolean
  /** With `multiSelect`: the user may add words of their own. */
  allowCustom?: boolean
  /** The user has gone on with something else. */
  movedOn?: boolean
  /** From when the question was shown before. */
  begun?: BegunAnswer
  onBegin?: (answer: BegunAnswer) => void
}

/** What a bot's question offers to choose from, and then what the user chose. */
export function QuestionChoices({
  options,
  answer,
  disabled,
  onAnswer,
  onDismiss,
  multiSelect = false,
  allowCustom = false,
  movedOn = false,
  begun = { picks: [], custom: '' },
  onBegin,
}: QuestionChoicesProps) {
  useLocale()
  const [draft, setDraft] = useState(begun)
  const { picks, custom } = draft
  const [submitted, setSubmitted] = useState<string>()
  const [dismissed, setDismissed] = useState(false)
  /** Set at once, where state would let a second press through. */
  const isSubmitting = useRef(false)

  const [before, setBefore] = useState(answer)
  if (answer !== before) {
    setBefore(answer)
    // It couldn't be sent, and its user has taken it back.
    if (answer === undefined) setSubmitted(undefined)
  }

  const shown = answer ?? submitted
  const isClosed = dismissed || movedOn

  async function submit(text: string) {
    const value = text.trim()
    if (!value || disabled || isClosed || isSubmitting.current || shown !== undefined) return
    isSubmitting.current = true
    setSubmitted(value)
    const accepted = await onAnswer(value).catch(() => false)
    if (!accepted) setSubmitted(undefined)
    isSubmitting.current = false
  }

  if (shown !== undefined) {
    return (
      <div
        className="question-choices"
        role="status"
        // What was answered long ago isn't read out whenever the conversation opens.
        aria-live={submitted === undefined ? 'off' : 'polite'}
        aria-label={t('Selected answer')}
      >
        {answerRows(options, shown, multiSelect).map(({ letter, text }) => (
          <div key={`${letter} ${text}`} className="choice chosen">
            {letter && <span className="letter">{letter}</span>}
            <span className="label">{text}</span>
            <Check className="tick" aria-hidden />
          </div>
        ))}
      </div>
    )
  }

  const result = questionAnswer(options, picks, custom)
  function change(changes: Partial<BegunAnswer>) {
    const answer = { ...draft, ...changes }
    setDraft(answer)
    onBegin?.(answer)
  }
  const toggle = (value: string) =>
    change({ picks: picks.includes(value) ? picks.filter((pick) => pick !== value) : [...picks, value] })

  return (
    <div className={isClosed ? 'question-choices closed' : 'question-choices'}>
      {!isClosed && (
        <IconButton
          className="small dismiss"
          title={t('Dismiss options')}
          onClick={() => {
            setDismissed(true)
            onDismiss?.()
          }}
        >
          <X aria-hidden />
        </IconButton>
      )}
      {options.map((option, index) => {
        const value = optionValue(option)
        // A tick that was never sent must not look like an answer.
        const isPicked = !isClosed && picks.includes(value)
        return (
          <button
            key={value}
            type="button"
            className="choice"
            aria-pressed={multiSelect ? isPicked : undefined}
            disabled={disabled || isClosed}
            onClick={() => (multiSelect ? toggle(value) : submit(value))}
          >
            <span className="letter">{optionLetter(index)}</span>
            <span className="label">
              {optionLabel(option)}
              {typeof option === 'object' && option.description && <small>{option.description}</small>}
            </span>
            {multiSelect && <Check className="tick" aria-hidden />}
          </button>
        )
      })}
      {multiSelect && !isClosed && (
        <form
          onSubmit={(event) => {
            event.preventDefault()
            void submit(result)
          }}
        >
          {allowCustom && (
            <input
              className="text-input"
              aria-label={t('Custom answer')}
              placeholder={t('Type your own answer')}
              value={custom}
              disabled={disabled}
              onChange={({ target }) => change({ custom: target.value })}
              onKeyDown={(event) => {
                // This Enter ends a word of the input method.
                if (event.key === 'Enter' && event.nativeEvent.isComposing) event.preventDefault()
              }}
            />
          )}
          <button type="submit" className="button primary" disabled={disabled || !result}>
            {t('Done')}
          </button>
        </form>
      )}
    </div>
  )
}
