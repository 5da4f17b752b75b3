/** "false" turns the ticks off. The settings' "Haptics" switch writes it. */
export const hapticsKey = 'korvel.haptics'

/** The short tick that a phone gives when a gesture takes hold. */
export function mobileFeedback() {
  if (isTurnedOff() || document.visibilityState !== 'visible') return
  navigator.vibrate?.(10)
}

function isTurnedOff() {
  try {
    return localStorage.getItem(hapticsKey) === 'false'
  } catch {
    // A browser that keeps nothing for the page has no wish of its user's either, and the gesture goes on.
    return false
  }
}
