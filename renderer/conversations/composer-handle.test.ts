/*
 * Checks that a focus request made while the composer's screen is still inert reaches the field
 * after the transition.
 */
import { expect, onTestFinished, test } from 'vitest'
import { mobileScreenTransition } from '#renderer/kit/phone/mobile-screen-transition.ts'
import { showPhone } from '#renderer/phone.test-support.ts'
import type { ComposerInputHandle } from './composer/composer-input.tsx'
import { composer, focusComposer } from './composer-handle.ts'

test('on a phone the composer has the focus after the screen over it has left', async () => {
  await showPhone()
  const covered = document.createElement('main')
  // Nothing inside an inert element can take the focus, so a call that came too early would be
  // lost.
  covered.inert = true
  const field = covered.appendChild(document.createElement('textarea'))
  document.body.append(covered)
  composer.current = { focus: () => field.focus() } as ComposerInputHandle
  onTestFinished(() => {
    composer.current = null
    covered.remove()
  })
  mobileScreenTransition('pop', () => {
    covered.inert = false
  })
  focusComposer()
  // The focus comes an animation frame or two later, hence the polling.
  await expect.poll(() => document.activeElement).toBe(field)
})
