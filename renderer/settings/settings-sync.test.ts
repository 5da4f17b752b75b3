import { expect, test } from 'vitest'
import { startWorkspace } from '#renderer/workspace.test-support.ts'
import { createSettingsSync } from './settings-sync.ts'

test('two devices in different places don’t correct each other for ever', async () => {
  const { app, answers, countOf } = startWorkspace()
  const { sync } = createSettingsSync(app)
  const elsewhere = { timezone: 'Pacific/Kiritimati', timezone_mode: 'system' }
  let stored: object = elsewhere
  answers['GET /settings'] = () => stored
  answers['PATCH /settings'] = (correction: object) => {
    // The other device answers at once.
    stored = { ...stored, ...correction, ...elsewhere }
    return {}
  }
  // The language is corrected once, the zone each time that somebody comes to this device.
  await sync()
  await sync()
  expect(countOf('PATCH /settings')).toBe(2)
  await sync({ isAnswerToEvent: true })
  expect(countOf('PATCH /settings')).toBe(2)
})
