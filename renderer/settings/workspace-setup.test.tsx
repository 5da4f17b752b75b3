/*
 * Plays the service's answers to the set-up screen: a failure, a refused retry, a running state
 * and the end. Since each answer is looked up by route, replacing an entry changes what the next
 * read or retry gets.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { AnswerError } from '#common/answer-error.ts'
import { publishEvent } from '#renderer/data/events/event-bus.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { startAccount } from '#renderer/workspace.test-support.ts'
import { WorkspaceSetup } from './workspace-setup.tsx'

/**
 * The first answer is in place before mounting, because the screen reads as soon as it follows.
 */
function openSetup(answer: unknown) {
  const { account, answers, countOf } = startAccount()
  answers['GET /account/provisioning'] = answer
  const onReady = vi.fn()
  mount(<WorkspaceSetup onReady={onReady} api={account.api} />)
  return { answers, countOf, onReady }
}

const tryAgain = page.getByRole('button', { name: 'Try again' })

test('a set-up that fails can be tried again, and its end opens the workspace once', async () => {
  const { answers, countOf, onReady } = openSetup({ status: 'failed' })
  const alert = page.getByRole('alert')
  await expect.element(alert).toHaveTextContent('Workspace setup could not finish. Please try again.')
  answers['POST /account/provisioning/retry'] = new AnswerError('Not now.', 503)
  await tryAgain.click()
  await expect.element(alert).toHaveTextContent('Not now.')

  // An accepted retry clears the error by itself, before any event.
  answers['POST /account/provisioning/retry'] = {}
  answers['GET /account/provisioning'] = { status: 'running' }
  await tryAgain.click()
  await expect.element(alert).not.toBeInTheDocument()
  const reads = countOf('GET /account/provisioning')
  answers['GET /account/provisioning'] = { status: 'ready', bot_id: 'tandelo' }
  // Both events can find the workspace ready, yet onReady may be called only once: the first
  // finish sets isOver.
  publishEvent(null)
  publishEvent(null)
  await expect.poll(() => onReady.mock.calls).toEqual([['tandelo']])
  expect(countOf('GET /account/provisioning')).toBeGreaterThan(reads)
})

test('when only the reading failed, trying again finds out that the workspace is ready', async () => {
  const { answers, onReady } = openSetup(new AnswerError('Bad gateway', 502))
  await expect.element(tryAgain).toBeVisible()
  answers['GET /account/provisioning'] = { status: 'ready' }
  await tryAgain.click()
  // No event is published here: the read after the retry finds the workspace ready. Without a
  // bot_id, onReady gets undefined.
  await expect.poll(() => onReady.mock.calls).toEqual([[undefined]])
})
