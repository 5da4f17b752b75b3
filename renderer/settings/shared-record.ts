import { statusOf } from '#common/answer-error.ts'
import { BACKEND_CONNECTION_ERROR } from '#renderer/data/client.ts'
import type { Api } from '#renderer/data/create-api.ts'
import { isLate, LATE_MESSAGE, timeLimits } from '#renderer/data/time-limits.ts'

/** Reads what this device and others change. What a change here has overtaken meanwhile is out of date, and read again. */
export function createReader<Value>(read: () => Promise<Value>, show: (value: Value) => void) {
  let change: Promise<unknown> | undefined
  let changes = 0

  async function refresh(): Promise<Value> {
    await change
    const before = changes
    const value = await read()
    if (changes !== before) return refresh()
    show(value)
    return value
  }

  /** Reads wait until the change has come to its end, whichever that is. */
  function during<Result>(work: () => Promise<Result>) {
    changes += 1
    const working = work()
    change = working.catch(() => {})
    return working
  }

  return { refresh, during }
}

/**
 * Changes some fields of a record, and resolves with all of it where the service says so. A change that got no answer
 * may have arrived: then the record itself tells.
 */
export async function changeFields<Fields extends object>(api: Api, path: string, fields: Fields) {
  const options = { timeoutMs: timeLimits.setting }
  try {
    return await api<Fields>(path, 'PATCH', fields, options)
  } catch (error) {
    const status = statusOf(error)
    if (status !== undefined && status < 500) throw error
    const stored = await api<Fields>(path, 'GET', undefined, options).catch(() => null)
    if (stored && hasFields(stored, fields)) return stored
    if (status !== undefined) throw error
    // Not translated yet: the language itself may be what is taken back now.
    throw new Error(isLate(error) ? LATE_MESSAGE : BACKEND_CONNECTION_ERROR, { cause: error })
  }
}

function hasFields(record: object, fields: object) {
  const known = new Map<string, unknown>(Object.entries(record))
  return Object.entries(fields).every(([name, value]) => known.get(name) === value)
}
