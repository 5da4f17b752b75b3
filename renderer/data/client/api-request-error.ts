type Details = { requestKey: string; attempt: number; method: string; status?: number; cause?: unknown }

/** A request to the application API that failed. Its message may be shown to the user. */
export class ApiRequestError extends Error {
  override name = 'ApiRequestError'
  /** User id, method and path: the same for every try of one request. */
  readonly requestKey: string
  /** Later requests have higher numbers. */
  readonly attempt: number
  readonly method: string
  /** The answer's HTTP status; missing when no sound answer came. */
  declare readonly status?: number

  constructor(message: string, { requestKey, attempt, method, status, cause }: Details) {
    super(message, { cause })
    this.requestKey = requestKey
    this.attempt = attempt
    this.method = method
    if (status !== undefined) this.status = status
  }
}
