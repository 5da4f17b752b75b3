import { t } from './texts.ts'

/** How long each kind of wait may last, in milliseconds: a service that never answers must hold nothing up. */
export const timeLimits = {
  start: 15_000,
  session: 10_000,
  read: 30_000,
  change: 120_000,
  setting: 15_000,
  /** What a bot's cloud browser is asked while it runs; starting one takes longer. */
  browser: 20_000,
  browserStart: 150_000,
  message: 30_000,
  preview: 60_000,
  file: 120_000,
  /** The copy of a picture: some of a few kilobytes are larger than the memory. */
  picture: 30_000,
  /** The opening of what this device keeps. Some browsers never answer. */
  device: 10_000,
}

/** What `work` comes to, or `late` when that takes longer than `limit`: a failure, unless the caller knows better. */
export function within<Result>(
  limit: number,
  work: Promise<Result>,
  late: () => Result = () => {
    throw lateError()
  },
) {
  return new Promise<Result>((resolve, reject) => {
    const timer = setTimeout(() => {
      try {
        resolve(late())
      } catch (error) {
        reject(error)
      }
    }, limit)
    work.then(resolve, reject).finally(() => clearTimeout(timer))
  })
}

/** The platform's own error for an elapsed limit has no words for people. */
export const isLate = (error: unknown) => error instanceof Error && error.name === 'TimeoutError'

export const LATE_MESSAGE = 'The backend took too long to respond.'

export function lateError(cause?: unknown) {
  const error = new Error(t(LATE_MESSAGE), { cause })
  return Object.assign(error, { name: 'TimeoutError' })
}
