/*
 * Shows notices in a real browser page to check where they appear and what a click on them does
 * first. Both tests mount a field beside the `Toaster`, since the focused field decides the
 * position and has to lose focus before a notice opens anything.
 */
import { toast } from 'sonner'
import { afterEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { Toaster } from '#renderer/kit/toaster.tsx'
import { mount } from '#renderer/mount.test-support.ts'
import '#renderer/styles/layers.css'
import { showNotice } from './show-notice.tsx'

// Toasts live outside the mounted tree, so one left over could turn up in the next test.
afterEach(() => void toast.dismiss())

test.for([
  { width: 390, height: 844 },
  { width: 1024, height: 700 },
])('a notice leaves the upper half of $width × $height to whoever searches there', async (window) => {
  await page.viewport(window.width, window.height)
  mount(
    <>
      <input type="search" />
      <Toaster />
    </>,
  )
  const topOf = (text: string) => page.getByText(text).element().getBoundingClientRect().top
  showNotice({ kind: 'message', title: 'Nora', body: 'Before' })
  await expect.poll(() => topOf('Before')).toBeLessThan(innerHeight / 2)
  // The click puts the focus in a field in the upper half, which sends the next notice to the
  // bottom.
  await userEvent.click(page.getByRole('searchbox'))
  showNotice({ kind: 'message', title: 'Nora', body: 'Meanwhile' })
  await expect.poll(() => topOf('Meanwhile')).toBeGreaterThan(innerHeight / 2)
})

test.for([
  { kind: 'message', name: 'Nora' },
  { kind: 'meeting', name: 'Open' },
] as const)(
  'a field is left, and so saved, before the notice of a $kind leads elsewhere',
  async ({ kind, name }) => {
    const events: string[] = []
    mount(
      <>
        <input style={{ marginTop: 200 }} onBlur={() => events.push('left')} />
        <Toaster />
      </>,
    )
    await page.getByRole('textbox').click()
    showNotice({ kind, title: 'Nora', body: 'News' }, {}, () => events.push('opened'))
    await page.getByRole('button', { name }).click()
    // Focus moves when the mouse button goes down, and the click follows its release, hence this
    // order.
    expect(events).toEqual(['left', 'opened'])
  },
)
