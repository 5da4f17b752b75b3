/*
 * Drives the mounted sign-in screen in a browser page with a real Supabase client whose fetch goes
 * to a mock, so that each request is checked by its path and body and answered with whatever the
 * mock returns at that moment. Before each test the date and the intervals are stopped at a fixed
 * time and the backend answers with an empty object; afterwards the mocks are reset, so that
 * counts of calls start at zero. Tests of the code step hand a pending code to open, which skips
 * the request that sends one.
 */
import { createClient } from '@supabase/supabase-js'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import '#renderer/styles/layers.css'
import { mount } from '#renderer/mount.test-support.ts'
import { stopTimers } from '#renderer/stop-timers.test-support.ts'
import { EmailCode } from './email-code.tsx'
import type { PendingSignInCode } from './pending-code.ts'

const now = Date.UTC(2026, 4, 12, 9)
const session = {
  access_token: 'access',
  refresh_token: 'refresh',
  token_type: 'bearer',
  expires_in: 3600,
  user: { id: 'mira' },
}

/** What the hosted backend is asked, and what it answers next. */
const backend = vi.fn<(path: string, body: Record<string, unknown>) => Response>()
const onSignedIn = vi.fn()
const onCodeChange = vi.fn()

const client = createClient('http://backend.invalid', 'key', {
  auth: { persistSession: false, autoRefreshToken: false },
  global: {
    // Every request has to carry a JSON body: without one, JSON.parse would get the text
    // "undefined" and throw.
    fetch: async (address, init) =>
      backend(new URL(String(address)).pathname, JSON.parse(String(init?.body))),
  },
})

function open(initialCode?: PendingSignInCode) {
  mount(<EmailCode {...{ client, initialCode, onSignedIn, onCodeChange }} />)
}

const emailField = page.getByLabelText('Email address')
const codeField = page.getByLabelText('Code', { exact: true })
const button = (name: string) => page.getByRole('button', { name, exact: true })

/**
 * A paste event made by script puts no text into a field by itself, so the digits arrive only if
 * the code field handles the event. It has to bubble to reach React, which listens at the root,
 * and be cancelable for preventDefault to have an effect.
 */
function paste(text: string) {
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', text)
  codeField
    .element()
    .dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
}

beforeEach(() => {
  // Only what the screen counts with; the browser's own waiting goes on.
  stopTimers({ toFake: ['Date', 'setInterval', 'clearInterval'], now })
  // Makes a new Response for each call, because the body of one can be read only once.
  backend.mockImplementation(() => Response.json({}))
})
afterEach(() => void vi.resetAllMocks())

test('sends a code to the tidied address and signs in with the sixth digit', async () => {
  open()
  await expect.element(emailField).toHaveFocus()
  await userEvent.keyboard('  Mira@Example.COM{Enter}')
  await expect.element(page.getByText('mira@example.com')).toBeVisible()
  expect(backend).toHaveBeenCalledWith(
    '/auth/v1/otp',
    expect.objectContaining({ email: 'mira@example.com', create_user: true }),
  )
  expect(onCodeChange).toHaveBeenLastCalledWith({ email: 'mira@example.com', sentAt: expect.any(Number) })

  // The answer has to be changed before typing, since the sixth digit sends the request without
  // Enter.
  backend.mockImplementation(() => Response.json(session))
  await expect.element(codeField).toHaveFocus()
  // The letter is dropped on the way, so "12a3456" becomes 123456, and the code is complete only
  // with the 6.
  await userEvent.keyboard('12a3456')
  await expect
    .poll(() => onSignedIn)
    .toHaveBeenCalledWith(expect.objectContaining({ access_token: 'access' }))
  expect(backend).toHaveBeenLastCalledWith(
    '/auth/v1/verify',
    expect.objectContaining({ email: 'mira@example.com', token: '123456', type: 'email' }),
  )
  // One request for the code and one to verify it: completing the code must not verify it twice.
  expect(backend).toHaveBeenCalledTimes(2)
})

test('each address waits a minute for its next code, another one does not', async () => {
  // 20 of the 60 seconds are over, which leaves the 40 on the button.
  open({ email: 'mira@example.com', sentAt: now - 20_000 })
  await expect.element(button('Resend code (40s)')).toBeDisabled()
  await button('Use a different email').click()
  // Called without a code, which tells the owner that none is pending any more.
  expect(onCodeChange).toHaveBeenLastCalledWith()
  await expect.element(emailField).toHaveValue('mira@example.com')
  // Going back keeps both the address and its wait, so leaving the code step is no way around the
  // minute.
  await expect.element(button('Continue')).toBeDisabled()
  await emailField.fill('jon@example.com')
  await expect.element(button('Continue')).toBeEnabled()
  await emailField.fill('mira@example.com')
  // The 20 seconds from before and these 40 make up the minute. Continue then sends a code again,
  // and a full 60 seconds begin.
  vi.advanceTimersByTime(40_000)
  await button('Continue').click()
  await expect.element(button('Resend code (60s)')).toBeVisible()

  vi.advanceTimersByTime(60_000)
  await button('Resend code').click()
  await expect
    .element(page.getByRole('status'))
    .toHaveTextContent('A new code is on its way. Use the latest email.')
  await expect.element(codeField).toHaveFocus()

  // A clock that is put right must not make anybody wait for an hour.
  vi.setSystemTime(now - 3_600_000)
  // Setting the time fires no interval, so one more second has to pass before the screen counts
  // again. The last code was asked for about 100 seconds after the start, which now lies more than
  // an hour ahead of the clock.
  vi.advanceTimersByTime(1_000)
  await expect.element(button('Resend code')).toBeEnabled()
})

test('the browser’s Back leads from the code to the address, not out of the app', async () => {
  // The screens of other tests take their entries along only after a moment.
  const entries = () => history.state?.screens ?? 0
  await expect.poll(entries).toBe(0)
  open({ email: 'mira@example.com', sentAt: now })
  // The code step adds an entry of its own to the history. Going back before it is there would
  // leave the test page itself.
  await expect.poll(entries).toBe(1)
  history.back()
  await expect.element(emailField).toHaveValue('mira@example.com')
})

test('a pasted code is taken whole, also over digits that stand there already', async () => {
  open({ email: 'mira@example.com', sentAt: now })
  // A refusal keeps the screen at the code step, so that a second code can be pasted over the
  // first.
  backend.mockImplementation(() => Response.json({ msg: 'expired' }, { status: 403 }))
  // Two digits are no whole code and send nothing, which is why two requests are expected at the
  // end, one for each paste.
  await codeField.fill('98')
  for (const [pasted, token] of [
    ['123 456', '123456'],
    ['654-321', '654321'],
  ] as const) {
    paste(pasted)
    await expect
      .poll(() => backend)
      .toHaveBeenLastCalledWith('/auth/v1/verify', expect.objectContaining({ token }))
    await expect.element(page.getByRole('alert')).toBeVisible()
    // The field is disabled while the request runs, so focus has to come back before the next
    // paste or key.
    await expect.element(codeField).toHaveFocus()
  }
  expect(backend).toHaveBeenCalledTimes(2)
  // The refused digits are selected, so that one key replaces all six of them.
  await userEvent.keyboard('7')
  await expect.element(codeField).toHaveValue('7')
})

test.each([
  [
    'refused',
    () => Response.json({ msg: 'x' }, { status: 403 }),
    'That code is invalid or expired. Please try again.',
  ],
  [
    'held back',
    () => Response.json({ msg: 'x' }, { status: 429 }),
    'Too many attempts. Please wait a minute and try again.',
  ],
  [
    'offline',
    () => Promise.reject(new TypeError('Failed to fetch')) as never,
    'Could not verify your code. Check your connection and try again.',
  ],
])('says why a code was not taken: %s', async (_, answer, message) => {
  open({ email: 'mira@example.com', sentAt: now })
  // Has to be in place before the field is filled, because six digits are verified at once.
  backend.mockImplementation(answer)
  await codeField.fill('123456')
  await expect.element(page.getByRole('alert')).toHaveTextContent(message)
})

test('a code that could not be sent may be asked for again at once', async () => {
  open()
  backend.mockImplementation(() => Response.json({ msg: 'x' }, { status: 500 }))
  await emailField.fill('mira@example.com')
  await button('Continue').click()
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent('Could not send a code. Please wait a minute and try again.')
  await expect.element(button('Continue')).toBeEnabled()
})

test('moves up while an on-screen keyboard takes its part of the window', async () => {
  const viewport = window.visualViewport
  if (!viewport) throw new Error('No visual viewport')
  open()
  await expect.element(page.getByRole('main')).toHaveAttribute('data-keyboard', 'false')
  // The 300 pixels taken away are well over the 120 from which the screen counts a keyboard as
  // open. The mocked height tells nobody that it has changed, so the resize event is sent by hand.
  const height = vi.spyOn(viewport, 'height', 'get').mockReturnValue(window.innerHeight - 300)
  viewport.dispatchEvent(new Event('resize'))
  await expect.element(page.getByRole('main')).toHaveAttribute('data-keyboard', 'true')
  const main = page.getByRole('main').element() as HTMLElement
  expect(main.style.getPropertyValue('--auth-height')).toBe(`${window.innerHeight - 300}px`)
  height.mockRestore()
})
