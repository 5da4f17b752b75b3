import { useSyncExternalStore } from 'react'
import { desktop } from './desktop.ts'

/** What the page runs on. The desktop app's own word counts before the browser's description of itself. */
export function detectPlatform(bridge: { platform?: string } | undefined, userAgent: string) {
  const platform = bridge?.platform
  const isMac = platform ? platform === 'darwin' : /macintosh|mac os x/i.test(userAgent)
  return {
    isMac,
    isWindows: platform ? platform === 'win32' : /windows/i.test(userAgent),
    /** Stands directly before the key: "⌘K", "Ctrl+K". */
    shortcutModifier: isMac ? '⌘' : 'Ctrl+',
    /** A phone's browser, also in landscape; how a screen is laid out is `isPhoneLayout`. */
    isMobileBrowser: !bridge && /iphone|mobile/i.test(userAgent),
  }
}

export const { isMac, isWindows, shortcutModifier, isMobileBrowser } = detectPlatform(
  desktop,
  navigator.userAgent,
)

const phoneWidth = matchMedia('(width <= 760px)')

/** One screen at a time, with dock, sheets and gestures: a narrow browser window, never the desktop app. */
export function isPhoneLayout() {
  return !desktop && phoneWidth.matches
}

const layoutListeners = new Set<() => void>()
if (!desktop)
  phoneWidth.addEventListener('change', () => {
    for (const listener of [...layoutListeners]) listener()
  })

/** Tells of every change between phone layout and wide layout; the desktop app has none. */
export function subscribePhoneLayout(listener: () => void) {
  // Each row of a long list listens, and the browser's own listeners take their time.
  layoutListeners.add(listener)
  return () => {
    layoutListeners.delete(listener)
  }
}

export function usePhoneLayout() {
  return useSyncExternalStore(subscribePhoneLayout, isPhoneLayout)
}
