/*
 * Mounts the updates section in a browser page with a fake bridge and a pared-down settings
 * object, and reads the result by text and role. One table pairs each state of the update with its
 * status line and button; a last test covers the race between an answer and a push.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { createStore } from 'zustand/vanilla'
import type { UpdateSnapshot } from '#bridge/contract.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { UpdatesSection } from './updates-section.tsx'

const idle: UpdateSnapshot = {
  enabled: true,
  automatic: true,
  checking: false,
  ready: false,
  installing: false,
  availableVersion: '',
  downloading: false,
  percent: null,
  failed: false,
  label: 'Label',
  version: '1.0.0',
  recording: false,
}

/**
 * The bridge has no setAutomaticUpdates, so the toggle stays disabled here. The returned push
 * plays the main process and reaches whoever is listening at that moment.
 */
function openUpdates(updateState: () => Promise<UpdateSnapshot>) {
  const listeners = new Set<(snapshot: UpdateSnapshot) => void>()
  const onUpdateState = (listener: (snapshot: UpdateSnapshot) => void) => {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  }
  const checkUpdate = vi.fn(async () => idle)
  const settings = {
    operations: createStore(() => ({ busy: '', error: '' })),
    // It never sets busy, so only the snapshot decides whether the button is enabled.
    run: (work: () => Promise<unknown>) => work().then(() => {}),
    tell: vi.fn(),
  }
  mount(<UpdatesSection settings={settings} bridge={{ updateState, onUpdateState, checkUpdate }} />)
  return { checkUpdate, push: (snapshot: UpdateSnapshot) => listeners.forEach((tell) => void tell(snapshot)) }
}

const ready = { ready: true, availableVersion: '2.0.0' }

// Rows that combine flags pin down the precedence: installing hides the text about a ready update,
// and recording blocks the restart. 42.7 is rounded down to 42.
test.each<[Partial<UpdateSnapshot>, status: string, button: string, isEnabled: boolean]>([
  [{}, 'Label', 'Check for updates', true],
  [{ enabled: false }, 'Updates are available in installed releases.', 'Check for updates', false],
  [{ checking: true }, 'Label', 'Checking for Updates…', false],
  [{ downloading: true, percent: 42.7 }, 'Label · 42%', 'Downloading Update…', false],
  [ready, 'Tandelo 2.0.0 is ready. Restart to apply.', 'Restart to update', true],
  [{ ...ready, recording: true }, 'Finish recording before updating.', 'Restart to update', false],
  [{ ...ready, installing: true }, 'Label', 'Restarting to Update…', false],
  [{ failed: true }, 'Label', 'Retry', true],
])('%j says “%s” and offers “%s”', async (state, status, name, isEnabled) => {
  openUpdates(async () => ({ ...idle, ...state }))
  await expect.element(page.getByText(status, { exact: true })).toBeVisible()
  const button = page.getByRole('button', { name, exact: true })
  await (isEnabled ? expect.element(button).toBeEnabled() : expect.element(button).toBeDisabled())
})

test('an answer that something newer has overtaken isn’t shown', async () => {
  const answer = Promise.withResolvers<UpdateSnapshot>()
  const { push } = openUpdates(() => answer.promise)
  // Until the section has mounted, push would find no listener.
  await expect.element(page.getByRole('status', { name: 'Loading update status' })).toBeVisible()
  // The push raises the count of what was told from 0 to 1, so the read that began at 0 drops its
  // idle answer.
  push({ ...idle, ...ready })
  answer.resolve(idle)
  await answer.promise
  await expect.element(page.getByRole('button', { name: 'Restart to update' })).toBeEnabled()
})
