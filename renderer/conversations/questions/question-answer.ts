import type { QuestionOption } from '#common/records/chat-message.ts'

/** What a question's user has ticked and written, and not sent yet. */
export type BegunAnswer = { picks: readonly string[]; custom: string }

/** What choosing the option answers. */
export function optionValue(option: QuestionOption) {
  return typeof option === 'string' ? option : (option.value ?? option.label)
}

export function optionLabel(option: QuestionOption) {
  return typeof option === 'string' ? option : option.label
}

/** The answer as a message: one line for each chosen value, in the options' order, then the user's own words. */
export function questionAnswer(
  options: readonly QuestionOption[],
  selected: readonly string[],
  custom: string,
) {
  const chosen = options.map(optionValue).filter((value) => selected.includes(value))
  return [...chosen, custom].map(onOneLine).filter(Boolean).join('\n')
}

/** An answer's lines, each with the option that it stands for; the user's own words have none. */
export function answerRows(options: readonly QuestionOption[], answer: string, multiSelect: boolean) {
  const lines = multiSelect ? answer.split('\n').filter((line) => line.trim()) : [answer]
  return lines.map((line) => {
    const index = options.findIndex((option) => onOneLine(optionValue(option)) === onOneLine(line))
    const option = options[index]
    return option ? { text: optionLabel(option), letter: optionLetter(index) } : { text: line }
  })
}

export function optionLetter(index: number) {
  return String.fromCharCode(65 + index)
}

function onOneLine(text: string) {
  return text.replace(/\s*[\r\n]+\s*/g, ' ').trim()
}
