/** "false" turns the ticks off. */
export const hapticsKey = 'korvel.haptics'

/** The short tick that a phone gives when a gesture takes hold. */
export function mobileFeedback() {
  if (!areHapticsOn() || document.visibilityState !== 'visible') return
  navigator.vibrate?.(10)
}

export function areHapticsOn() {
  try {
    return localStorage.getItem(hapticsKey) !== 'false'
  } catch {
    // A browser that keeps nothing for the page has no wish of its user's either, and the gesture goes on.
    return true
  }
}

export function turnHaptics(on: boolean) {
  try {
    localStorage.setItem(hapticsKey, String(on))
  } catch {
    // There is nowhere else to keep it.
  }
}
