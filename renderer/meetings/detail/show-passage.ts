import { tryEachFrame } from '#renderer/kit/try-each-frame.ts'
import { scrollToPassage, settlingFrames } from '../playback/visible-band.ts'

/** A transcript of many hours may take long on a busy computer. */
const patience = 60_000

/**
 * Scrolls to a passage once all before it are drawn: a search may only just have ended, and a long transcript comes in
 * portions. The returned function gives up.
 */
export function showPassage(index: number) {
  return tryEachFrame(() => {
    const passage = document.querySelectorAll('.transcript-fragment')[index]
    if (passage?.id !== `utterance-${index}`) return false
    scrollToPassage(passage, settlingFrames)
    return true
  }, patience)
}
