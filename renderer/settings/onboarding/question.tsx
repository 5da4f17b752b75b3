/*
 * Draws a question as a heading and a group of radio cards. It keeps no choice of its own: a click
 * only calls onChoose, and the mark moves once the caller passes the new value as chosen.
 */
import { type ReactNode, useId } from 'react'
import { t } from '#renderer/data/texts.ts'
import type { RecordingOption } from '../recording/recording-presets.ts'

type QuestionProps<Value> = {
  text: string
  options: readonly RecordingOption<Value>[]
  chosen: Value
  isDisabled: boolean
  onChoose: (value: Value) => void
  iconOf: (value: Value) => ReactNode
  badgeOf?: (value: Value) => string | undefined
}

/** One question with its answers. The whole card of an answer is its radio button. */
export function Question<Value extends string | boolean>({
  text,
  options,
  chosen,
  isDisabled,
  onChoose,
  iconOf,
  badgeOf,
}: QuestionProps<Value>) {
  // This id serves twice: it labels the group, and as the shared name it makes the browser treat
  // the radios as one set, apart from those of another question.
  const heading = useId()
  return (
    <>
      <h1 id={heading}>{text}</h1>
      <p className="lead">{t('Choose your default. You can change this later.')}</p>
      <div className="answers" role="radiogroup" aria-labelledby={heading}>
        {options.map(({ value, title, description }) => {
          // Without badgeOf, or when it gives undefined or an empty text, the card has no badge.
          const badge = badgeOf?.(value)
          // A boolean can't be a React key, hence String(value).
          return (
            <label key={String(value)} className="answer">
              {iconOf(value)}
              <span className="title">{t(title)}</span>
              <input
                type="radio"
                name={heading}
                checked={value === chosen}
                disabled={isDisabled}
                onChange={() => onChoose(value)}
              />
              <span className="description">{t(description)}</span>
              {badge && <small className="badge">{badge}</small>}
            </label>
          )
        })}
      </div>
    </>
  )
}
