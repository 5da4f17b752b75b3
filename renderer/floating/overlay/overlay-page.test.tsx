/*
 * Browser tests that mount the overlay page over a faked bridge and use it by pointer and
 * keyboard. openOverlay builds the bridge, both stores and the page, and hands back the stores
 * with the mocks. The fake pushes no state by itself: a test plays the main process by calling
 * overlay.show for the bar and chat.show for the chat, each with a whole state, or by swapping a
 * mock's answer for a failure or for silence. Results are read from the rendered elements and from
 * the calls the mocks took.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { LiveQuestionRequest, OverlayState, RecorderBridge, WidgetCommand } from '#bridge/contract.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { createLiveChat } from './live-chat.ts'
import { createOverlay } from './overlay.ts'
import { OverlayPage } from './overlay-page.tsx'
import '#renderer/styles/layers.css'

const recording: OverlayState = {
  locale: 'en',
  isShown: true,
  opens: { up: true, left: false },
  permissionRequired: false,
  phase: 'recording',
  retryingId: null,
  sending: [],
  notesGenerating: false,
  endPrompt: false,
  endPromptId: null,
  endDeadline: null,
  theme: 'light',
  title: 'Budget',
  calendar: false,
  microphone: true,
  microphoneName: 'Headset',
  systemAudio: true,
  countdownPausedAt: null,
  error: '',
  pending: [],
  deadline: null,
  video: false,
  screenCaptureAllowed: true,
  sourceKind: 'window',
}

const live: NonNullable<OverlayState['live']> = {
  id: 'budget',
  enabled: true,
  status: 'live',
  botName: 'Wren',
  transcript: '',
  error: '',
  replies: [],
}

/** The overlay's page, over a main process that does what the test says. */
function openOverlay(change: Partial<OverlayState> = {}) {
  // The change replaces whole top-level fields, so a nested one such as opens must be given
  // complete.
  const state = { ...recording, ...change }
  // Each command is answered with the opening state, so a finished command puts the page back to
  // that state.
  const command = vi.fn(async (_action: WidgetCommand) => state)
  const silent = async () => {}
  const hover = vi.fn(silent)
  const chatFocus = vi.fn(async (_isFocused: boolean) => {})
  const question = vi.fn(async (_question: LiveQuestionRequest): Promise<unknown> => undefined)
  const bridge: RecorderBridge = {
    state: async () => state,
    onState() {},
    onLevel() {},
    command,
    question,
    upload: () => new Promise(() => {}),
    endPromptReady: silent,
    hover,
    expand: silent,
    chatFocus,
    chatLayout() {},
    size() {},
    drag() {},
  }
  const overlay = createOverlay(bridge)
  const chat = createLiveChat({ bridge })
  // The page renders nothing until the store has a recording, so the state goes in before
  // mounting. The chat gets none here; tests that need it call chat.show.
  overlay.show(state)
  mount(<OverlayPage overlay={overlay} chat={chat} bridge={bridge} />)
  return { overlay, chat, command, question, hover, chatFocus }
}

const say = (id: string, content: string) => ({
  id,
  role: 'assistant' as const,
  content,
  attachments: [],
  created_at: '2026-05-04T09:00:00Z',
})
const button = (name: string) => page.getByRole('button', { name })
const entry = (name: string) => page.getByRole('menuitemradio', { name })

test('who is still choosing a window can mute, pause and stop', async () => {
  const { command, overlay } = openOverlay()
  // No command finishes from here on, so each one stays in the overlay's running list and blocks
  // its rivals. 'microphone-off' has none and runs beside the pending 'video-on'.
  command.mockReturnValue(new Promise(() => {}))
  await userEvent.click(button('Recording screen'))
  await userEvent.click(page.getByRole('menuitem', { name: 'Select another window' }))
  await expect.element(button('Recording screen')).toBeDisabled()
  await userEvent.click(button('Recording audio'))
  await userEvent.click(entry('None'))
  await userEvent.hover(button('Recording audio'))
  await userEvent.click(button('Pause'))
  await expect.element(button('Pause')).toBeDisabled()
  // The pending 'pause' can't bring this state itself. 'stop' belongs to another group of rivals
  // than 'pause', so it still runs.
  overlay.show({ ...recording, phase: 'paused' })
  await userEvent.click(button('Finish'))
  expect(command.mock.calls.flat()).toEqual(['video-on', 'microphone-off', 'pause', 'stop'])
})

test('the newest answer is in view, a long one from its beginning', async () => {
  const { chat } = openOverlay()
  // long('Old') gives 40 paragraphs, 'Old 0' to 'Old 39', so that the beginning and the end of one
  // answer are far apart.
  const long = (word: string) => Array.from({ length: 40 }, (_, i) => `${word} ${i}`).join('\n\n')
  const show = (...messages: ReturnType<typeof say>[]) =>
    chat.show({ ...recording, live: { ...live, messages } })
  show(say('1', long('Old')))
  chat.toggle(true)
  await expect.element(page.getByText('Old 0')).toBeInViewport()
  show(say('1', long('Old')), say('2', long('New')))
  await expect.element(page.getByText('New 0')).toBeInViewport()
  await expect.element(page.getByText('Old 39')).not.toBeInViewport()
  show(say('1', long('Old')), say('2', long('New')), say('3', 'Short'))
  await expect.element(page.getByText('Short')).toBeInViewport({ ratio: 1 })
})

test.for([{ next: '' }, { next: 'And who tells Ada?' }])(
  'a question whose answer got lost turns out to have arrived, and “$next” is left to be sent',
  async ({ next }) => {
    const { chat, question } = openOverlay()
    chat.show({ ...recording, live })
    chat.toggle(true)
    const field = page.getByLabelText('Ask your main bot')
    question.mockRejectedValue(new Error('Connection lost. Please try again.'))
    await userEvent.fill(field, 'What is left to do?')
    await userEvent.keyboard('{Enter}')
    await expect.element(page.getByText('Connection lost. Please try again.')).toBeVisible()
    await expect.element(field).toHaveValue('What is left to do?')
    // With an empty next the field still holds the failed question, and the arrival must clear it;
    // with 'And who tells Ada?' it must leave the new text alone.
    if (next) await userEvent.fill(field, next)

    // The arrived message carries the request's own id after 'user:', which ties it to the
    // question that seemed lost.
    const id = `user:${question.mock.lastCall?.[0].request_id}`
    const arrived = { ...say(id, 'What is left to do?'), role: 'user' as const }
    chat.show({ ...recording, live: { ...live, messages: [arrived] } })
    await expect.element(field).toHaveValue(next)
    await expect.element(page.getByText('Connection lost. Please try again.')).not.toBeInTheDocument()
  },
)

test('a chat that opens by itself takes the keyboard only when its field is pressed', async () => {
  const { chat, chatFocus } = openOverlay()
  chat.show({ ...recording, live })
  chatFocus.mockClear()
  // Nothing calls toggle here: the change from 'live' to 'retrying' with an error is what opens
  // the chat.
  chat.show({ ...recording, live: { ...live, status: 'retrying', error: 'Retrying in 1 seconds.' } })
  const field = page.getByLabelText('Ask your main bot')
  await expect.element(field).toBeVisible()
  expect(chatFocus).not.toHaveBeenCalled()
  await userEvent.click(field)
  expect(chatFocus.mock.calls).toEqual([[true]])
})

test('who closes the chat in the middle of a question goes on at its end', async () => {
  const { chat } = openOverlay()
  chat.show({ ...recording, live })
  const field = page.getByLabelText('Ask your main bot')
  await userEvent.click(button('Meeting chat'))
  // Twenty full lines and a started one, so that the field has to scroll for its end to be seen.
  const half = `${'They said:\n'.repeat(20)}What is left`
  await userEvent.fill(field, half)
  await userEvent.keyboard('{Escape}')
  await expect.element(field).not.toBeInTheDocument()
  await userEvent.click(button('Meeting chat'))
  await expect.element(field).toHaveFocus()
  await expect.poll(() => field.element().scrollTop).toBeGreaterThan(0)
  // Keys go in at the caret, so the value ends in 'What is left to do?' only if the caret was put
  // back at the end.
  await userEvent.keyboard(' to do?')
  await expect.element(field).toHaveValue(`${half} to do?`)
})

test('why a question failed stays in view while the transcript is behind', async () => {
  const { chat, question } = openOverlay()
  const state = { ...recording, live: { ...live, error: 'The live transcript is 3 minutes behind.' } }
  chat.show(state)
  chat.toggle(true)
  question.mockRejectedValue(new Error('Busy. Try again.'))
  await userEvent.fill(page.getByLabelText('Ask your main bot'), 'What is left to do?')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('Busy. Try again.')).toBeVisible()
  // A new object with the same content, as when the main process repeats itself: it must not wipe
  // the question's failure.
  chat.show({ ...state })
  await expect.element(page.getByText('Busy. Try again.')).toBeVisible()
  chat.show({ ...recording, live })
  await expect.element(page.getByText('Busy. Try again.')).toBeVisible()
})

test('of a picture to be sent along only a small copy is shown', async () => {
  const { chat } = openOverlay()
  chat.show({ ...recording, live })
  chat.toggle(true)
  const canvas = new OffscreenCanvas(400, 200)
  // Nothing is drawn, but a canvas that never got a context may refuse to become a blob.
  canvas.getContext('2d')
  chat.addFiles([new File([await canvas.convertToBlob()], 'Map.png', { type: 'image/png' })])
  await expect.element(page.getByText('Map.png')).toBeVisible()
  // Looked up anew on each poll, because the image may not be there yet. naturalWidth is the size
  // of the decoded picture, so an original of 400 pixels made small by styles alone would not give
  // 128.
  const preview = () => document.querySelector<HTMLImageElement>('.live-file img')
  await expect.poll(() => preview()?.naturalWidth).toBe(128)
})

test('an error moves nothing that could be pressed, and an open chat doesn’t cover it', async () => {
  const { overlay, chat } = openOverlay()
  const place = () => button('Recording audio').element().getBoundingClientRect().x
  await userEvent.hover(button('Recording audio'))
  const before = place()
  const state = { ...recording, live, error: 'Screen access unavailable — recording audio only.' }
  overlay.show(state)
  const message = page.getByText(state.error)
  await expect.element(message).toBeVisible()
  expect(place()).toBe(before)

  chat.show(state)
  chat.toggle(true)
  await expect.element(page.getByLabelText('Live meeting chat')).toBeVisible()
  // The hover is itself the check: the pointer has to get to the message while the chat is open.
  await userEvent.hover(message)
})

test.each([true, false])('an error stands beside the bar, above it: %s', async (up) => {
  const error = 'Screen access unavailable — recording audio only.'
  openOverlay({ opens: { up, left: false }, error })
  const message = page.getByText(error)
  await expect.element(message).toBeVisible()
  const bar = page.getByRole('main').element().getBoundingClientRect()
  const { top, bottom } = message.element().getBoundingClientRect()
  // Opening up, the message must end at or above the bar's top edge; opening down, it must start
  // at or below its bottom edge.
  expect(up ? bottom <= bar.top : top >= bar.bottom).toBe(true)
})

test('a card that takes the bar’s place keeps its own width', async () => {
  const { overlay } = openOverlay()
  const card = page.getByRole('main').element() as HTMLElement
  // The bar is measured in the first frame and takes its width in the second.
  for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame)
  // faceOf now gives 'notes' instead of 'bar'. The width written for the bar is an inline style,
  // which would override the card's own if it stayed.
  overlay.show({ ...recording, notesGenerating: true })
  await new Promise(requestAnimationFrame)
  expect(card.style.width).toBe('')
})

test('an overlay that went under the pointer can be clicked when it is back', async () => {
  const { overlay, hover } = openOverlay()
  await userEvent.hover(button('Recording audio'))
  expect(hover.mock.calls).toEqual([[true]])
  overlay.show({ ...recording, phase: 'idle', isShown: false })
  // Waiting for this makes sure the hidden state was rendered. Two states shown in one go could be
  // rendered as one, and isShown would never have changed for the page.
  await expect.element(button('Recording audio')).toBeDisabled()
  overlay.show({ ...recording, deadline: Date.now() + 6_000 })
  await userEvent.hover(button('Keep recording'))
  // No false is told when the window goes. The second true comes because usePointer starts afresh
  // with each appearance; had it remembered the first, it would stay silent.
  expect(hover.mock.calls).toEqual([[true], [true]])
})
