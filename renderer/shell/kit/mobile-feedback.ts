/** "false" turns the ticks off. The settings' "Haptics" switch writes it. */
export const hapticsKey = 'korvel.haptics'

/** The short tick that a phone gives when a gesture takes hold. */
export function mobileFeedback() {
  if (localStorage.getItem(hapticsKey) === 'false' || document.visibilityState !== 'visible') return
  navigator.vibrate?.(10)
}
