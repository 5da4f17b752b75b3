/*
 * Sends touches to a small page that uses the hook and checks three things: whether the composer
 * is still open, whether its field has the focus and whether the touched button got its click. The
 * library and a chat are tested apart, because the hook watches the open composer in the one and
 * the keyboard's class in the other.
 */
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { app } from '#renderer/app/app.ts'
import { conversations } from '#renderer/conversations/conversations.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { showPhone, touch } from '#renderer/phone.test-support.ts'
import { useComposerDismissal } from './use-composer-dismissal.ts'

const openMeeting = vi.fn()
const choose = vi.fn()

/** A list, the composer, an open menu and words, each 200 pixels high. */
function Screen() {
  return (
    <div {...useComposerDismissal()}>
      <button type="button" style={{ display: 'block', width: 300, height: 200 }} onClick={openMeeting} />
      <div className="composer-wrap" style={{ height: 200 }}>
        <input />
      </div>
      <div data-dialog-popover>
        <button type="button" style={{ width: 300, height: 200 }} onClick={choose} />
      </div>
      <p style={{ height: 200 }} />
    </div>
  )
}

/**
 * With the body's margin at 0 the four parts follow each other in bands of about 200 pixels, and
 * each point lies in the middle of its band: y 100, 300, 500 and 700.
 */
const onList: [number, number] = [100, 100]
const onComposer: [number, number] = [100, 300]
const onMenu: [number, number] = [100, 500]
const onWords: [number, number] = [100, 700]
const isOpen = () => conversations().get().mobileComposers.library
const isWriting = () => document.activeElement instanceof HTMLInputElement

beforeAll(showPhone)
// Each test starts in the library with an open composer and the focus in its field, so that a
// dismissal shows in both.
beforeEach(() => {
  document.body.style.margin = '0'
  openMeeting.mockReset()
  app().go({ section: 'meetings' })
  conversations().set({ mobileComposers: { library: true } })
  mount(<Screen />)
    .place.querySelector('input')
    ?.focus()
})

test('a tap beside the library’s composer closes it and does nothing else', async () => {
  await touch.press(onList)
  await touch.lift()
  expect(isOpen()).toBe(false)
  expect(isWriting()).toBe(false)
  expect(openMeeting).not.toHaveBeenCalled()

  // The composer is closed by now, so the same tap is no longer taken and reaches the list. The
  // click comes after the touch, hence the poll.
  await touch.press(onList)
  await touch.lift()
  await expect.poll(() => openMeeting).toHaveBeenCalledOnce()
})

// A swipe must go down more than 20 pixels and more than 1.5 times as far as it goes across. 60
// across and 30 down fails, as 30 is less than 90; 5 across and 30 down passes, as 30 is more than
// 7.5. The drag over the list moves 30 pixels, more than the 10 of a tap, and doesn't start on the
// composer.
test.each([
  ['a drag over the list', onList, [100, 130], true],
  ['a tap on the composer', onComposer, onComposer, true],
  ['a swipe across the composer', onComposer, [160, 330], true],
  ['a swipe down on the composer', onComposer, [105, 330], false],
] as const)('%s', async (_gesture, from, to, staysOpen) => {
  await touch.drag([...from], [...to])
  await touch.lift()
  expect(isOpen()).toBe(staysOpen)
})

test('in a chat a tap closes the keyboard, and still works on a button or in a menu', async () => {
  app().go({ section: 'bots' })
  // In a chat the hook acts only while this class is set. Nothing on this page sets it, so the
  // test does, and takes it away again even if it fails.
  document.documentElement.classList.add('mobile-keyboard-open')
  onTestFinished(() => document.documentElement.classList.remove('mobile-keyboard-open'))
  await touch.press(onMenu)
  await touch.lift()
  await expect.poll(() => choose).toHaveBeenCalledOnce()

  // The field gets the focus again before each of the next taps, or its loss would prove nothing.
  const field = document.querySelector('input')
  field?.focus()
  await touch.press(onWords)
  await touch.lift()
  expect(isWriting()).toBe(false)

  field?.focus()
  await touch.press(onList)
  await touch.lift()
  await expect.poll(() => openMeeting).toHaveBeenCalledOnce()
  expect(isWriting()).toBe(false)
})
