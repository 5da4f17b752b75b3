import type { Account } from './world.ts'

/** Fills a new account with what a person would have after a few busy weeks. */
export function furnishLivelyAccount(_account: Account) {}
