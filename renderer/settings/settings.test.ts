/*
 * Checks where a failed read of the settings is told: nowhere once they have been closed, and in
 * their own error while they are open.
 */
import { expect, onTestFinished, test } from 'vitest'
import { startWorkspace } from '#renderer/workspace.test-support.ts'
import { createSettings } from './settings.ts'

test('what can’t be read of the settings is told only while they are open', async () => {
  const { app, answers, showError } = startWorkspace()
  const settings = createSettings(app)
  const calendars = Promise.withResolvers<Error>()
  answers['GET /calendar-accounts'] = () => calendars.promise
  const close = settings.open()
  const reading = settings.retry()
  // Closed before the answer comes, so the refresh ends with isOpen false.
  close()
  calendars.resolve(new Error('Out of order'))
  await reading
  expect(showError).not.toHaveBeenCalled()

  onTestFinished(settings.open())
  await settings.retry()
  expect(settings.operations.getState().error).toBe('Out of order')
})
