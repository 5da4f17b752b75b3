import { useEffect, useEffectEvent } from 'react'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { withoutMotion } from './phone/mobile-screen-transition.ts'

/** The way out of each screen and sheet that the user has gone into, the last one at the end. */
const exits: (() => unknown)[] = []

/** Longer than a screen takes to leave. */
const leavingTime = 1000

/** Longer than a page that was loaded anew takes to lead back to where its user was. */
const returningTime = 10_000

/** The page itself goes back, because its user has left a screen by the screen's own button. */
let isReturning = false
let timer: ReturnType<typeof setTimeout> | undefined

const entered = () => Number(history.state?.screens ?? 0)

/** Gives the browser one entry of history for each screen, so that Back finds them. */
function follow() {
  if (isReturning) return
  const surplus = entered() - exits.length
  if (surplus > 0) {
    isReturning = true
    history.go(-surplus)
  }
  while (entered() < exits.length) history.pushState({ screens: entered() + 1 }, '')
}

/** Once all that comes and goes together has done so, and before its user can go back: a busy phone lets timers wait. */
function followAtOnce() {
  clearTimeout(timer)
  queueMicrotask(follow)
}

addEventListener('popstate', ({ hasUAVisualTransition }) => {
  const exit = isReturning ? undefined : exits[entered()]
  isReturning = false
  // A press on the screen's own button leaves the field first, and many a field saves itself then.
  if (exit && document.activeElement instanceof HTMLInputElement) document.activeElement.blur()
  // After a swipe from the edge the browser has moved the screen itself.
  const leaving = exit && hasUAVisualTransition ? withoutMotion(exit) : exit?.()
  // What doesn't let its user go gets its entry back; what must wait for an answer may not, and has it meanwhile.
  clearTimeout(timer)
  if (leaving instanceof Promise) follow()
  else timer = setTimeout(follow, exit ? leavingTime : 0)
})

// A reload leaves the entries of all screens behind. Those that are found again need theirs: Safari's Back passes over
// new ones that a page makes before its user does anything, and would leave the app.
if (entered() > 0) timer = setTimeout(follow, returningTime)

export type BackProps = { leave: () => unknown }

/** While it is on the page, the browser's Back, a swipe or a key, does this instead of leaving the app. */
export function BrowserBack({ leave }: BackProps) {
  const exit = useEffectEvent(leave)
  const isPhone = usePhoneLayout()
  // biome-ignore lint/correctness/useExhaustiveDependencies: a turned phone has other screens below this one, which line up first.
  useEffect(() => {
    const own = () => exit()
    exits.push(own)
    // One screen often takes another's place.
    followAtOnce()
    return () => {
      exits.splice(exits.indexOf(own), 1)
      followAtOnce()
    }
  }, [isPhone])
  return null
}
