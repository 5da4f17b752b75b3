/*
 * Fakes an on-screen keyboard by shrinking the visual viewport and checks that the line with the
 * caret is scrolled above it. The caret has to be placed first, because the hook looks for it only
 * at the moment when the keyboard opens.
 */
import { expect, onTestFinished, test } from 'vitest'
import '#renderer/styles/layers.css'
import { mount } from '#renderer/mount.test-support.ts'
import { showPhone } from '#renderer/phone.test-support.ts'
import { useKeyboardMark } from './use-keyboard-mark.ts'

/**
 * Enough lines to overflow the box, so that there is something to scroll.
 */
const lines = Array.from({ length: 100 }, (_, index) => `Line ${index}`)

/**
 * The box shrinks by the height that the hook publishes; without that, it would still reach behind
 * the keyboard.
 */
function Page() {
  useKeyboardMark()
  return (
    <div style={{ height: 'calc(100vh - var(--keyboard-height, 0px))', overflow: 'auto' }}>
      <div contentEditable suppressContentEditableWarning>
        {lines.map((line) => (
          <p key={line}>{line}</p>
        ))}
      </div>
    </div>
  )
}

function openKeyboard(height: number) {
  // An own property hides the viewport's real getter, and deleting it later brings that back. It
  // must be set before the event, whose listener reads it.
  Object.defineProperty(visualViewport, 'height', { configurable: true, value: innerHeight - height })
  onTestFinished(() => void Reflect.deleteProperty(visualViewport ?? {}, 'height'))
  visualViewport?.dispatchEvent(new Event('resize'))
}

test('the keyboard leaves the line in sight that somebody is about to write in', async () => {
  await showPhone()
  const { place } = mount(<Page />)
  // The last line that is wholly in sight now, and so one that the keyboard will cover.
  const line = [...place.querySelectorAll('p')].findLast(
    (each) => each.getBoundingClientRect().bottom < innerHeight,
  )
  place.querySelector<HTMLElement>('[contenteditable]')?.focus()
  getSelection()?.collapse(line?.firstChild ?? null, 1)
  openKeyboard(336)
  expect(line?.getBoundingClientRect().bottom).toBeLessThanOrEqual(innerHeight - 336)
})
