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

type Outcome<Fields> = {
  /** All of the record, where the service has told it. */
  stored?: Fields | null
  /** Why the change isn't part of it. Not translated yet: the language itself may be what is taken back now. */
  failure?: unknown
}

/**
 * Changes what a record's user has chosen, and what goes along with that, where the service may know better. A choice
 * that the answer doesn't have may not be saved, and what got no answer may have arrived: then the record itself tells.
 */
export async function changeFields<Fields extends object>(
  api: Api,
  path: string,
  choice: Fields,
  along: Partial<Fields> = {},
  method = 'PATCH',
): Promise<Outcome<Fields>> {
  const options = { timeoutMs: timeLimits.setting }
  const fields = { ...choice, ...along }
  let wanted: object = choice
  let failure: unknown = new Error('Something went wrong. Please try again.')
  try {
    const stored = await api<Fields | null>(path, method, fields, options)
    if (hasFields(stored, wanted)) return { stored }
  } catch (error) {
    const status = statusOf(error)
    if (status !== undefined && status < 500) return { failure: error }
    const reason = isLate(error) ? LATE_MESSAGE : BACKEND_CONNECTION_ERROR
    failure = status === undefined ? new Error(reason, { cause: error }) : error
    wanted = fields
  }
  const stored = await api<Fields | null>(path, 'GET', undefined, options).catch(() => null)
  return hasFields(stored, wanted) ? { stored } : { stored, failure }
}

function hasFields(record: object | null, fields: object) {
  if (!record) return false
  const known = new Map<string, unknown>(Object.entries(record))
  return Object.entries(fields).every(([name, value]) => {
    // The record may leave out what follows the system, or is off.
    const leftOut = value === false ? value : 'system'
    return (known.get(name) ?? leftOut) === value
  })
}
