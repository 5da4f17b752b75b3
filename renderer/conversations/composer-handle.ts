import type { ComposerInputHandle } from './composer/composer-input.tsx'

/** The one composer on screen, if any. */
export const composer: { current: ComposerInputHandle | null } = { current: null }

/** How the next conversation comes: its composer mustn't take the focus from somebody who is typing. */
export const arrival = {
  /** Nobody asked for it: the focus is left alone. */
  isUnasked: false,
  /** It is the first since the sign-in: whoever is elsewhere by the time it shows keeps the focus. */
  isFirst: false,
}

let nextFocus = 0

/** Waits for the next frame: the composer may only be on its way to the screen. */
export function focusComposer() {
  cancelAnimationFrame(nextFocus)
  const focus = () => composer.current?.focus()
  nextFocus = requestAnimationFrame(() => {
    focus()
    // A phone's screen that lies over it leaves only after this frame.
    if (!isWriting()) nextFocus = requestAnimationFrame(focus)
  })
}

/** Whoever writes by now, wherever that is, goes on there when something that took a while has ended. */
export const isWriting = () => document.activeElement?.matches('input, textarea, [contenteditable]')

/** Takes the focus, and with it the phone's keyboard, from whatever is being typed in or is about to be. */
export function blur() {
  cancelAnimationFrame(nextFocus)
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
}

/** The open transcript; its view says how to follow a message that is about to appear. */
export const transcript = { pin() {} }
