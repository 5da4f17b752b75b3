import { deviceMemory } from '#renderer/data/device-memory.ts'

/** "false" turns the ticks off. */
export const hapticsKey = 'korvel.haptics'
const memory = deviceMemory<boolean>(hapticsKey)

/** The short tick that a phone gives when a gesture takes hold. */
export function mobileFeedback() {
  if (!areHapticsOn() || document.visibilityState !== 'visible') return
  navigator.vibrate?.(10)
}

export const areHapticsOn = () => memory.read() !== false
export const turnHaptics = (on: boolean) => void memory.write(on)
