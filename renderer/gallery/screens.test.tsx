import axe from 'axe-core'
import { describe, expect, test } from 'vitest'
import '../styles/layers.css'
import { mount } from '../mount.test-support.ts'
import { Gallery } from './gallery.tsx'
import { screens } from './screens.tsx'

const shown = Object.entries({ gallery: <Gallery />, ...screens })

describe.each(['light', 'dark'])('in the %s theme', (theme) => {
  test.each(shown)('everyone can use: %s', async (_, screen) => {
    document.documentElement.dataset.theme = theme
    mount(screen)
    // What is still fading in would count as too faint.
    const passing = document
      .getAnimations()
      .filter(
        ({ effect, timeline }) => timeline === document.timeline && effect?.getTiming().iterations === 1,
      )
    // Those that are called off have ended, too.
    await Promise.allSettled(passing.map(({ finished }) => finished))
    // What floats stands beside the screen. Only whole pages have landmarks.
    const { violations } = await axe.run(document.body, { rules: { region: { enabled: false } } })
    expect(violations.flatMap(({ help, nodes }) => nodes.map(({ html }) => `${help}: ${html}`))).toEqual([])
  })
})
