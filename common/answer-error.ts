/** An error that an answer caused, with the answer's HTTP status. */
export class AnswerError extends Error {
  readonly status: number

  constructor(message: string, status: number) {
    super(message)
    this.status = status
  }
}

export function statusOf(error: unknown) {
  return error instanceof Error && 'status' in error && typeof error.status === 'number'
    ? error.status
    : undefined
}

/** Whether the service will refuse the same request again. Everything else may pass by itself later. */
export function isFinalRefusal(error: unknown) {
  const status = statusOf(error)
  return status !== undefined && status >= 400 && status < 500 && ![401, 408, 429].includes(status)
}
