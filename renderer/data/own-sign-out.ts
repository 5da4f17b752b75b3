import { deviceMemory } from './device-memory.ts'

/**
 * Remembers for all tabs that a user has signed out, until they sign in again. Where it doesn't, the service has ended
 * the session, and its user hasn't finished. What has only begun when the page is closed is left to the next one.
 */
export const ownSignOut = (user: string) => deviceMemory<'begun' | 'done'>(`signed-out:${user}`)
