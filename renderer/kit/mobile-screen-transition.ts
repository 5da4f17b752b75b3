import { flushSync } from 'react-dom'
import { isPhoneLayout } from '#renderer/data/platform.ts'
import { reducedMotion } from './reduced-motion.ts'
import './mobile-screen-transition.css'

type Direction = 'push' | 'pop'
type Scope = 'screen' | 'settings' | 'apps'

const shells = { screen: '.shell', settings: '.settings-modal', apps: '.marketplace' }
const movingParts = { screen: '.shell', settings: '.settings-content', apps: '.marketplace > section' }

/** Where each screen of a shell was scrolled to, by the screen's key. */
const savedPositions = new WeakMap<Element, Map<string, number>>()
/** Longer than a list of some thousand rows takes to be whole. */
const growingTime = 3_000
let latestTicket = 0
let running: ViewTransition | undefined
let hasMoved = false

/** For a change of screens that its user has seen already. */
export function withoutMotion(change: () => void) {
  hasMoved = true
  change()
  hasMoved = false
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

function scrollContainers(shell: Element | null) {
  return [...(shell?.querySelectorAll<HTMLElement>('[data-mobile-stack-scroll]') ?? [])].map(
    (container) => [container.dataset.mobileStackScroll ?? '', container] as const,
  )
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

/** A long list draws its first rows first: the place where it was left may come a moment later. */
function scrollTo(container: HTMLElement, position: number) {
  const end = performance.now() + growingTime
  const arrival = new AbortController()
  // Whoever scrolls meanwhile wants to be somewhere else.
  for (const type of ['pointerdown', 'wheel', 'keydown'])
    container.addEventListener(type, () => arrival.abort(), { passive: true, signal: arrival.signal })

  function goOn() {
    if (arrival.signal.aborted) return
    container.scrollTop = position
    const isThere = container.scrollTop >= Math.floor(position)
    if (isThere || !container.isConnected || performance.now() > end) arrival.abort()
    else requestAnimationFrame(goOn)
  }
  goOn()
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
