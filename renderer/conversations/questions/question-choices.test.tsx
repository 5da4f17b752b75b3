/*
 * Drives the question's choices in a real browser page, from a press to the text given to
 * `onAnswer` and on to the rows that show the answer. Rerendering with other props plays the
 * conversation's part: an answer arrives, is taken back, or the user moves on. What needs no
 * component, the wording of an answer and the check for moving on, is called directly.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { mount } from '#renderer/mount.test-support.ts'
import { type BegunAnswer, questionAnswer } from './question-answer.ts'
import { QuestionChoices } from './question-choices.tsx'
import { questionMovedOn } from './question-moved-on.ts'

/**
 * The three forms of an option: a value apart from its label, a label alone, and a bare string. By
 * position they get the letters A, B and C.
 */
const options = [{ label: 'Early', value: 'The 9:06', description: 'Cheap' }, { label: 'Late' }, 'Never']

const row = (name: RegExp) => page.getByRole('button', { name })
/**
 * Letter and label run together in a row's text, so the first option reads `AEarly`.
 */
const answered = () =>
  [...page.getByRole('status', { name: 'Selected answer' }).element().children].map(
    (each) => each.textContent,
  )

test.each([
  ['in the options’ order', ['Never', 'The 9:06'], '', 'The 9:06\nNever'],
  ['own words on one line of their own', ['Late'], ' maybe \n\n  tomorrow ', 'Late\nmaybe tomorrow'],
  ['nothing from nothing', [], ' \n ', ''],
])('an answer is written %s', (_, selected, custom, expected) => {
  expect(questionAnswer(options, selected, custom)).toBe(expected)
})

test('one press answers, a second is ignored, and a refused answer leaves the question open', async () => {
  const settle: ((accepted: boolean) => void)[] = []
  const onAnswer = vi.fn(() => new Promise<boolean>((resolve) => settle.push(resolve)))
  mount(<QuestionChoices options={options} disabled={false} onAnswer={onAnswer} allowCustom />)
  expect(page.getByRole('textbox').elements()).toEqual([])
  // Both rows are taken before the first press and clicked with nothing awaited between, so the
  // second press can come before a render. The `isSubmitting` ref has to stop it.
  const [early, late] = [row(/Early/).element(), row(/Late/).element()] as HTMLElement[]
  early?.click()
  late?.click()
  expect(onAnswer).toHaveBeenCalledExactlyOnceWith('The 9:06')
  await expect.poll(answered).toEqual(['AEarly'])
  settle[0]?.(false)
  await userEvent.click(row(/Never/))
  expect(onAnswer).toHaveBeenLastCalledWith('Never')
})

test('an answer that its user takes back leaves the question open', async () => {
  const shared = { options, disabled: false, onAnswer: async () => true }
  const { render } = mount(<QuestionChoices {...shared} />)
  await userEvent.click(row(/Late/))
  // The accepted press left `submitted` set. Only the change of `answer` from 'Late' back to
  // undefined clears it, so the answer has to be rendered once before it is taken away.
  render(<QuestionChoices {...shared} answer="Late" />)
  expect(answered()).toEqual(['BLate'])
  render(<QuestionChoices {...shared} />)
  await expect.element(row(/Early/)).toBeEnabled()
})

test('several choices and own words go out together, and show with their letters', async () => {
  const onAnswer = vi.fn(async () => true)
  mount(<QuestionChoices options={options} disabled={false} onAnswer={onAnswer} multiSelect allowCustom />)
  await expect.element(row(/^Done$/)).toBeDisabled()
  await userEvent.click(row(/Never/))
  // Ticked last but sent first, as the message follows the order of the options.
  await userEvent.click(row(/Early/))
  await userEvent.fill(page.getByRole('textbox', { name: 'Custom answer' }), 'Or walk')
  await userEvent.keyboard('{Enter}')
  expect(onAnswer).toHaveBeenCalledExactlyOnceWith('The 9:06\nNever\nOr walk')
  await expect.poll(answered).toEqual(['AEarly', 'CNever', 'Or walk'])
})

test('a question closes when it is dismissed or the user goes on with something else', async () => {
  const shared = { options, disabled: false, onAnswer: async () => true, multiSelect: true }
  const { render } = mount(<QuestionChoices {...shared} />)
  await userEvent.click(row(/Late/))
  // Moving on hides the tick but keeps it in the draft, so it is back once `movedOn` is gone.
  render(<QuestionChoices {...shared} movedOn />)
  await expect.element(row(/Late/)).toHaveAttribute('aria-pressed', 'false')
  render(<QuestionChoices {...shared} />)
  await expect.element(row(/Late/)).toHaveAttribute('aria-pressed', 'true')
  await userEvent.click(page.getByRole('button', { name: 'Dismiss options' }))
  await expect.element(row(/Late/)).toBeDisabled()
  // A new key mounts a fresh component without the dismissal, so `movedOn` alone must close this
  // one.
  render(<QuestionChoices {...shared} key="anew" movedOn />)
  await expect.element(row(/Late/)).toBeDisabled()
  expect(page.getByRole('button', { name: 'Dismiss options' }).elements()).toEqual([])

  const messages = [
    { id: 'q', role: 'assistant' },
    { id: 'a', role: 'user', reply_to: 'q' },
    { id: 'b', role: 'assistant' },
  ] as const
  // A reply to the question itself doesn't count as moving on, and neither does anything when the
  // question isn't among the messages.
  expect(questionMovedOn(messages, 'q')).toBe(false)
  expect(questionMovedOn([...messages, { id: 'c', role: 'user' }], 'q')).toBe(true)
  expect(questionMovedOn([{ id: 'c', role: 'user' }], 'q')).toBe(false)
})

test('what was ticked and written, but not sent, is there again when the question is', async () => {
  let begun: BegunAnswer | undefined
  const show = () =>
    mount(
      <QuestionChoices
        options={options}
        disabled={false}
        onAnswer={async () => true}
        multiSelect
        allowCustom
        begun={begun}
        onBegin={(answer) => {
          // Kept outside the component, whose own state is lost on unmounting; the second `show()`
          // passes it back in.
          begun = answer
        }}
      />,
    )
  const { unmount } = show()
  await userEvent.click(row(/Never/))
  await userEvent.fill(page.getByRole('textbox'), 'Or walk')
  unmount()
  show()
  await expect.element(row(/Never/)).toHaveAttribute('aria-pressed', 'true')
  await expect.element(page.getByRole('textbox')).toHaveValue('Or walk')
})
