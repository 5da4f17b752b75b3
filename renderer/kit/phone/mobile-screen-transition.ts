import { flushSync } from 'react-dom'
import { isPhoneLayout } from '#renderer/data/platform.ts'
import { reducedMotion } from '../reduced-motion.ts'
import { tryEachFrame } from '../try-each-frame.ts'
import './mobile-screen-transition.css'

type Direction = 'push' | 'pop'
type Scope = 'screen' | 'settings' | 'apps'

const shells = { screen: '.shell', settings: '.settings-modal', apps: '.marketplace' }
const movingParts = { screen: '.shell', settings: '.settings-content', apps: '.marketplace > section' }

/** Where each screen of a shell was scrolled to, by the screen's key. */
const savedPositions = new WeakMap<Element, Map<string, number>>()
let latestTicket = 0
let running: ViewTransition | undefined
let hasMoved = false

/** For a change of screens that its user has seen already. */
export function withoutMotion<Result>(change: () => Result) {
  hasMoved = true
  const result = change()
  hasMoved = false
  return result
}

/**
 * Changes the phone's screen: deeper ("push") or back ("pop"). A screen that is returned to stands where it was
 * left. Of two changes in one frame only the later is made, so `update` must do nothing but navigate.
 */
export function mobileScreenTransition(direction: Direction, update: () => void, scope: Scope = 'screen') {
  if (!isPhoneLayout()) return update()

  const ticket = ++latestTicket
  const { dataset } = document.documentElement
  running?.skipTransition()
  running = undefined
  delete dataset.mobileStackScope

  const shell = document.querySelector(shells[scope])
  const knownKeys = rememberPositions(shell)
  const change = () => {
    if (ticket !== latestTicket) return
    flushSync(update)
    restorePositions(shell, direction, knownKeys)
  }

  const isStill = reducedMotion.matches || hasMoved
  if (isStill || !document.startViewTransition) {
    delete dataset.mobileStack
    change()
    if (!isStill) slideIn(document.querySelector(movingParts[scope]), direction)
    return
  }

  dataset.mobileStackScope = scope
  dataset.mobileStack = direction
  const transition = document.startViewTransition(change)
  running = transition
  const end = () => {
    if (ticket !== latestTicket) return
    delete dataset.mobileStack
    delete dataset.mobileStackScope
    running = undefined
  }
  // A transition that is skipped, or that a hidden page refuses, has still changed the screen.
  transition.ready.catch(() => {})
  transition.updateCallbackDone.catch((error) => console.error('The screen could not change.', error))
  transition.finished.then(end, end)
}

/** Those in sight: a hidden one has forgotten where it was. */
function scrollContainers(shell: Element | null) {
  return [...(shell?.querySelectorAll<HTMLElement>('[data-mobile-stack-scroll]') ?? [])]
    .filter((container) => container.checkVisibility())
    .map((container) => [container.dataset.mobileStackScroll ?? '', container] as const)
}

function rememberPositions(shell: Element | null) {
  if (!shell) return new Set<string>()
  const positions = savedPositions.get(shell) ?? new Map<string, number>()
  savedPositions.set(shell, positions)
  const containers = scrollContainers(shell)
  for (const [key, container] of containers) positions.set(key, container.scrollTop)
  return new Set(containers.map(([key]) => key))
}

function restorePositions(shell: Element | null, direction: Direction, knownKeys: Set<string>) {
  const positions = shell ? savedPositions.get(shell) : undefined
  for (const [key, container] of scrollContainers(shell)) {
    const position = direction === 'pop' ? positions?.get(key) : knownKeys.has(key) ? undefined : 0
    if (position !== undefined) scrollTo(container, position)
  }
}

/** The place where a long list was left may come a moment later. */
function scrollTo(container: HTMLElement, position: number) {
  tryEachFrame(() => {
    container.scrollTop = position
    return container.scrollTop >= Math.floor(position) || !container.isConnected
  })
}

/** For browsers without view transitions. */
function slideIn(part: Element | null, direction: Direction) {
  part?.animate(
    [
      { opacity: 0.8, transform: `translateX(${direction === 'push' ? 24 : -24}px)` },
      { opacity: 1, transform: 'none' },
    ],
    { duration: 200, easing: 'ease-out' },
  )
}
