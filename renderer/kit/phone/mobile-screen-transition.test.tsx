/*
 * Checks what a phone's user sees when screens change: where each one is scrolled to, which of two
 * changes wins, and what happens without motion. A small shell takes the app's place and hands out
 * its state setter, so that the tests can navigate from outside React. A transition goes on after
 * the call has returned, so the tests wait for its attribute on the root element to go, except
 * where the change is due at once.
 */
import { useState } from 'react'
import { flushSync } from 'react-dom'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { mount } from '#renderer/mount.test-support.ts'
import { preferReducedMotion } from '#renderer/phone.test-support.ts'
import '#renderer/styles/layers.css'
import { mobileScreenTransition } from './mobile-screen-transition.ts'

const root = document.documentElement
let show: (screen: string) => void

/** One scrollable screen at a time beside one that is always there. The list is hidden meanwhile, the others go. */
function Shell() {
  const [screen, setScreen] = useState('list')
  show = setScreen
  return (
    <div className="shell">
      {[...new Set(['always', 'list', screen])].map((key) => (
        <div
          key={key}
          hidden={key === 'list' && screen !== key}
          data-mobile-stack-scroll={key}
          style={{ height: 100, overflow: 'auto' }}
        >
          <div style={{ height: 'var(--rows, 1000px)' }}>{key}</div>
        </div>
      ))}
    </div>
  )
}

function scroller(key: string) {
  const found = document.querySelector(`[data-mobile-stack-scroll="${key}"]`)
  if (!found) throw new Error(`No screen “${key}”`)
  return found
}

/**
 * `mobileStack` is set before `mobileScreenTransition` returns, so this can't pass before the
 * transition has begun.
 */
const settled = () => expect.poll(() => root.dataset.mobileStack).toBeUndefined()

beforeEach(async () => {
  await page.viewport(390, 844)
  mount(<Shell />)
})

test('a screen that is returned to stands where it was left; a new one starts at its top', async () => {
  scroller('list').scrollTop = 300
  scroller('always').scrollTop = 50
  mobileScreenTransition('push', () => show('meeting-1'))
  expect(root.dataset).toMatchObject({ mobileStack: 'push', mobileStackScope: 'screen' })
  await settled()
  expect(root.dataset.mobileStackScope).toBeUndefined()
  expect(scroller('meeting-1').scrollTop).toBe(0)
  expect(scroller('always').scrollTop).toBe(50)

  scroller('meeting-1').scrollTop = 200
  // The list is hidden now and its `scrollTop` reads 0, so the 300 must have been noted earlier.
  mobileScreenTransition('pop', () => show('list'))
  await settled()
  expect(scroller('list').scrollTop).toBe(300)

  // It was left at 200, but going deeper opens a screen at its top instead of where it was.
  mobileScreenTransition('push', () => show('meeting-1'))
  await settled()
  expect(scroller('meeting-1').scrollTop).toBe(0)
})

test('a list whose rows come one after another is followed to where it was left', async () => {
  scroller('list').scrollTop = 300
  mobileScreenTransition('push', () => show('meeting-1'))
  await settled()
  // Rows of 150 pixels in a box of 100 can scroll by 50 at most, so 300 is out of reach until they
  // are back at 1000.
  root.style.setProperty('--rows', '150px')
  onTestFinished(() => void root.style.removeProperty('--rows'))
  mobileScreenTransition('pop', () => show('list'))
  await expect.poll(() => scroller('list').scrollTop).toBe(50)
  root.style.removeProperty('--rows')
  await expect.poll(() => scroller('list').scrollTop).toBe(300)
})

test('of two changes in one frame the later counts, and its end cleans up', async () => {
  const first = vi.fn()
  mobileScreenTransition('push', first)
  mobileScreenTransition('pop', () => show('second'))
  await expect.poll(() => scroller('second')).toBeTruthy()
  // The new screen is there while its transition still runs: the end of the first change must not
  // have removed the attribute of the second.
  expect(root.dataset.mobileStack).toBe('pop')
  await settled()
  expect(first).not.toHaveBeenCalled()
})

test('in a wide window the change is there at once', async () => {
  await page.viewport(761, 844)
  // `flushSync` makes React draw before the next line looks; a bare setter call would only
  // schedule it.
  mobileScreenTransition('push', () => flushSync(() => show('next')))
  expect(scroller('next')).toBeTruthy()
  expect(root.dataset.mobileStack).toBeUndefined()
})

test('with reduced motion the change is there at once and scrolls as usual', async () => {
  await preferReducedMotion()
  scroller('list').scrollTop = 300
  mobileScreenTransition('push', () => show('next'))
  expect(scroller('next').scrollTop).toBe(0)
  mobileScreenTransition('pop', () => show('list'))
  expect(scroller('list').scrollTop).toBe(300)
  expect(document.getAnimations()).toEqual([])
})

test('a browser without view transitions slides the new screen in', () => {
  // An own property hides the method that `document` inherits. It has to be configurable, or it
  // couldn't be deleted afterwards to uncover the method again.
  Object.defineProperty(document, 'startViewTransition', { value: undefined, configurable: true })
  onTestFinished(() => void Reflect.deleteProperty(document, 'startViewTransition'))
  mobileScreenTransition('push', () => show('next'))
  expect(scroller('next').scrollTop).toBe(0)
  const [slide] = document.querySelector('.shell')?.getAnimations() ?? []
  expect(slide?.effect?.getComputedTiming().duration).toBe(200)
})
