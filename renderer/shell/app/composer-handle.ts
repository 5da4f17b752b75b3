import type { Reference } from '#common/records/references.ts'

export type ComposerHandle = {
  focus: () => void
  addReference: (reference: Reference) => void
  removeReference: (reference: Reference) => void
}

/** The one composer on screen, if any. */
export const composer: { current: ComposerHandle | null } = { current: null }

/** Waits for the next frame: the composer may only be on its way to the screen. */
export function focusComposer() {
  requestAnimationFrame(() => composer.current?.focus())
}

/** The open transcript; its view says how to follow a message that is about to appear. */
export const transcript = { pin() {} }
