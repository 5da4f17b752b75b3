/*
 * Drives the browser's real history and checks that it keeps one entry for each open screen and
 * that Back leaves the topmost. Screens stacks up to two ways out, open mounts it at phone size,
 * and the returned shows waits for both the heading and the number of entries. History moves
 * asynchronously, so nearly everything is polled.
 */
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { mount } from '#renderer/mount.test-support.ts'
import { BrowserBack } from './browser-back.tsx'
import { PhoneBack } from './phone/phone-back.tsx'

const screens = ['list', 'meeting', 'people']
/**
 * Reads the count that the code under test writes into each entry; an entry it never wrote counts
 * as 0.
 */
const entries = () => history.state?.screens ?? 0

/** Each screen lies over the one before it, and has a button that leads back. */
function Screens({ isBusy = false }) {
  const [depth, setDepth] = useState(0)
  // While busy it stays where it is, like a screen that refuses to close.
  const leaveFor = (next: number) => () => isBusy || setDepth(next)
  return (
    <>
      {depth > 0 && <PhoneBack leave={leaveFor(0)} />}
      {depth > 1 && <PhoneBack leave={leaveFor(1)} />}
      <h1>{screens[depth]}</h1>
      <button type="button" onClick={() => setDepth(depth + 1)}>
        Deeper
      </button>
      <button type="button" onClick={() => setDepth(0)}>
        To the list
      </button>
    </>
  )
}

async function open(view = <Screens />) {
  await page.viewport(390, 844)
  const { place, render } = mount(view)
  const shows = async (screen: string, entered: number) => {
    await expect.poll(() => place.querySelector('h1')?.textContent).toBe(screen)
    // The history may follow a second after the screen, and a poll gives up after one second by
    // default, hence the longer wait.
    await expect.poll(entries, { timeout: 10_000 }).toBe(entered)
  }
  const press = (name: string) => page.getByRole('button', { name }).click()
  return { render, shows, press }
}

test('a phone’s Back leads out of one screen after the other', async () => {
  const { shows, press } = await open()
  await press('Deeper')
  await shows('meeting', 1)
  await press('Deeper')
  await shows('people', 2)
  history.back()
  await shows('meeting', 1)
  await press('Deeper')
  await shows('people', 2)
  // Skips an entry: the page lands on count 0, so the way out of the first screen runs and leads
  // straight to the list.
  history.go(-2)
  await shows('list', 0)
  // Arrives at an entry with count 1 while no screen is open, so the page has to walk back by
  // itself.
  history.forward()
  await shows('list', 0)
})

test('Back leaves the field first, as a press on a button does', async () => {
  const left = vi.fn()
  await open(
    <>
      <PhoneBack leave={() => {}} />
      <input aria-label="Name" onBlur={left} />
    </>,
  )
  await page.getByLabelText('Name').click()
  await expect.poll(entries).toBe(1)
  history.back()
  await expect.poll(() => left.mock.calls.length).toBe(1)
})

test('whoever leaves by a button of the screen doesn’t find it again by Back', async () => {
  const { shows, press } = await open()
  await press('Deeper')
  await press('Deeper')
  await shows('people', 2)
  // Both ways out vanish together, which leaves a surplus of two entries to be taken back.
  await press('To the list')
  await shows('list', 0)
})

test('a screen that doesn’t let its user go hears of the next Back as well', async () => {
  const { render, shows, press } = await open(<Screens isBusy />)
  await press('Deeper')
  await shows('meeting', 1)
  history.back()
  // Back has used up the entry although the screen stayed. It is given back about a second later,
  // which the next line waits for.
  await expect.poll(entries).toBe(0)
  await shows('meeting', 1)
  render(<Screens />)
  history.back()
  await shows('list', 0)
})

test('a screen that waits before it lets its user go hears of an impatient Back, too', async () => {
  const left = vi.fn()
  await open(
    <>
      <PhoneBack leave={() => left('conversation')} />
      <PhoneBack leave={async () => left('browser')} />
    </>,
  )
  await expect.poll(entries).toBe(2)
  history.back()
  await expect.poll(() => left.mock.calls).toEqual([['browser']])
  history.back()
  await expect.poll(() => left.mock.calls).toEqual([['browser'], ['browser']])
})

test('a wide window’s Back is the browser’s own', async () => {
  const { shows, press } = await open()
  await page.viewport(1280, 840)
  await press('Deeper')
  await shows('meeting', 0)
})

test('what covers a wide window is left first, also after a phone was turned', async () => {
  const left = vi.fn()
  await open(
    <>
      <PhoneBack leave={() => left('conversation')} />
      <BrowserBack leave={() => left('dialog')} />
    </>,
  )
  await expect.poll(entries).toBe(2)
  await page.viewport(844, 390)
  await expect.poll(entries).toBe(1)
  await page.viewport(390, 844)
  // After the turn both are entered anew. The dialog has to end up last again, or Back would leave
  // the conversation under it.
  await expect.poll(entries).toBe(2)
  history.back()
  await expect.poll(() => left.mock.calls).toEqual([['dialog']])
})
