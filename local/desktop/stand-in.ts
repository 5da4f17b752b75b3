import type { EventEmitter } from 'node:events'

/** The members of an Electron object that a stand-in may have; those it has must fit Electron's own types. */
export type MembersOf<Real> = Omit<Partial<Real>, keyof EventEmitter | 'prototype'>

/** Hands a stand-in to code that expects Electron's whole object. What it lacks fails loudly when called. */
export function asElectron<Real>(standIn: MembersOf<Real>): Real {
  return standIn as Real
}

/** An event whose default action a listener can prevent. */
export function createEvent<Details extends object>(details: Details = {} as Details) {
  const event = {
    ...details,
    defaultPrevented: false,
    preventDefault() {
      event.defaultPrevented = true
    },
  }
  return event
}

/** After this, using any method or getter of the object fails as it does in Electron. */
export function markDestroyed(destroyed: object) {
  const members = Object.getOwnPropertyNames(Object.getPrototypeOf(destroyed))
  for (const name of members.filter((name) => name !== 'constructor' && name !== 'isDestroyed')) {
    Object.defineProperty(destroyed, name, {
      get() {
        throw new TypeError('Object has been destroyed')
      },
    })
  }
}
