import axe from 'axe-core'
import { describe, expect, test } from 'vitest'
import '#renderer/styles/layers.css'
import { mount } from '#renderer/mount.test-support.ts'
import { Gallery } from './gallery.tsx'
import { screens } from './screens.tsx'

const shown = Object.entries({ gallery: <Gallery />, ...screens })

/** Tells how many there were. */
function endPassingAnimations() {
  const passing = document
    .getAnimations()
    .filter(
      ({ effect, timeline, playState }) =>
        timeline === document.timeline && effect?.getTiming().iterations === 1 && playState !== 'finished',
    )
  for (const animation of passing) animation.finish()
  return passing.length
}

describe.each(['light', 'dark'])('in the %s theme', (theme) => {
  test.each(shown)('everyone can use: %s', async (name, screen) => {
    document.documentElement.dataset.theme = theme
    mount(screen)
    // What a screen reads arrives a moment later.
    const isWaiting = () => document.querySelector('.no-content > .loading-spinner') !== null
    if (!name.endsWith('loading')) await expect.poll(isWaiting, { timeout: 10_000 }).toBe(false)
    // What is still fading in would count as too faint, also what has only just come in place of a spinner.
    await expect.poll(endPassingAnimations, { interval: 5, timeout: 10_000 }).toBe(0)
    // What floats stands beside the screen. Only whole pages have landmarks.
    const { violations } = await axe.run(document.body, { rules: { region: { enabled: false } } })
    expect(violations.flatMap(({ help, nodes }) => nodes.map(({ html }) => `${help}: ${html}`))).toEqual([])
  })
})
