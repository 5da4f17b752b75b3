import { type IDBPDatabase, openDB } from 'idb'
import { timeLimits, within } from './time-limits.ts'

/**
 * A database of this device, opened by the first operation. Where the browser has closed it, as phones do while nobody
 * looks, or has refused it for a while, the next operation opens it again. One that doesn't open counts as refused
 * until it does.
 */
export function deviceDatabase(name: string, create: (database: IDBPDatabase) => void) {
  let connection: Promise<IDBPDatabase> | undefined
  const forget = () => {
    connection = undefined
  }

  function open() {
    const opening = openDB(name, 1, { upgrade: create, terminated: forget })
    opening.then(() => {
      connection = opening
    }, forget)
    return within(timeLimits.device, opening, () => {
      throw new DOMException(`${name} doesn’t open`, 'UnknownError')
    })
  }

  return function connect() {
    connection ??= open()
    return connection
  }
}
