import { type IDBPDatabase, openDB } from 'idb'

/**
 * A database of this device, opened by the first operation. Where the browser has closed it, as phones do while nobody
 * looks, or has refused it for a while, the next operation opens it again.
 */
export function deviceDatabase(name: string, create: (database: IDBPDatabase) => void) {
  let connection: Promise<IDBPDatabase> | undefined
  const forget = () => {
    connection = undefined
  }
  return function connect() {
    connection ??= openDB(name, 1, { upgrade: create, terminated: forget }).catch((error: unknown) => {
      forget()
      throw error
    })
    return connection
  }
}
