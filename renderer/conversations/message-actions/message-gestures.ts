import { isPhoneLayout } from '#renderer/data/platform.ts'
import { mobileFeedback } from '#renderer/kit/phone/mobile-feedback.ts'

/** What a press on a message takes hold of. */
const bubbles = '.bubble, .attachment-card'

const holdTime = 350
const replyTravel = 48
const longestTravel = 76

type Gestures = {
  /** The user's messages are drawn to the left, the bot's to the right: towards the middle. */
  isUser: boolean
  onHold: (bubble: HTMLElement) => void
  onReply: () => void
}

/** The part of a message that an event happened on, if it was one that the menu is for. */
export function bubbleOf({ target }: Event) {
  return target instanceof Element ? target.closest<HTMLElement>(bubbles) : null
}

/**
 * What a finger does on a message: holds its bubble for the menu, or draws it inwards to reply. The message shows it by
 * `data-pressing`, `data-swiping`, `--swipe-offset`, `--reply-cue` and, as high as the finger, `--reply-cue-top`.
 */
export function watchMessageGestures(message: HTMLElement, { isUser, onHold, onReply }: Gestures) {
  let endGesture: (() => void) | undefined

  function begin(event: PointerEvent) {
    const bubble = bubbleOf(event)
    if (!bubble || !isPhoneLayout() || event.pointerType === 'mouse' || !event.isPrimary) return
    // What opens a card fills it: a tap is for that, a hold still for the menu.
    if ((event.target as Element).closest('button:not(.attachment-card > .open), input, textarea, a')) return
    endGesture?.()
    endGesture = follow(event, bubble)
  }

  function follow({ pointerId, clientX, clientY }: PointerEvent, bubble: HTMLElement) {
    const listening = new AbortController()
    let distance: number | undefined
    let isHeld = false
    message.dataset.pressing = ''

    const hold = setTimeout(() => {
      isHeld = true
      // The finger lifts from the message, whatever covers it by then.
      message.setPointerCapture(pointerId)
      swallowNextClick()
      mobileFeedback()
      delete message.dataset.pressing
      onHold(bubble)
    }, holdTime)

    function move(event: PointerEvent) {
      if (event.pointerId !== pointerId || isHeld) return
      const aside = event.clientX - clientX
      const along = Math.abs(event.clientY - clientY)
      const inwards = isUser ? -aside : aside
      if (Math.max(Math.abs(aside), along) > 10) {
        clearTimeout(hold)
        delete message.dataset.pressing
      }
      if (distance === undefined) {
        if (along > 10 && along > Math.abs(aside)) return end()
        if (inwards <= 12 || inwards <= 1.4 * along) return
        message.setPointerCapture(pointerId)
        message.dataset.swiping = ''
        message.style.setProperty('--reply-cue-top', `${clientY - message.getBoundingClientRect().top}px`)
        swallowNextClick()
      }
      distance = Math.max(0, Math.min(longestTravel, inwards))
      message.style.setProperty('--swipe-offset', `${isUser ? -distance : distance}px`)
      message.style.setProperty('--reply-cue', `${Math.min(distance / replyTravel, 1)}`)
    }

    function lift(event: PointerEvent) {
      if (event.pointerId !== pointerId) return
      const isReply = distance !== undefined && distance >= replyTravel
      end()
      if (!isReply) return
      mobileFeedback()
      onReply()
    }

    function end() {
      clearTimeout(hold)
      listening.abort()
      endGesture = undefined
      delete message.dataset.pressing
      delete message.dataset.swiping
      message.style.removeProperty('--swipe-offset')
      message.style.removeProperty('--reply-cue')
    }

    const options = { capture: true, signal: listening.signal }
    const cancel = (event: PointerEvent) => event.pointerId === pointerId && end()
    addEventListener('pointermove', move, options)
    addEventListener('pointerup', lift, options)
    addEventListener('pointercancel', cancel, options)
    // A finger belongs to what it touched until the message takes it from there.
    message.addEventListener(
      'lostpointercapture',
      (event) => event.target === message && cancel(event),
      options,
    )
    return end
  }

  message.addEventListener('pointerdown', begin)
  return () => {
    endGesture?.()
    message.removeEventListener('pointerdown', begin)
  }
}

/** The lift that ends a gesture activates nothing; the next press is one of its own. */
function swallowNextClick() {
  const listening = new AbortController()
  const options = { capture: true, signal: listening.signal }
  const swallow = (event: MouseEvent) => {
    // A keyboard's click belongs to no finger.
    if (event.detail === 0) return
    event.preventDefault()
    event.stopPropagation()
    listening.abort()
  }
  addEventListener('click', swallow, options)
  addEventListener('pointerdown', () => listening.abort(), options)
}
