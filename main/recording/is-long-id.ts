/** Whether a page has sent an id of the usual form, and no address or path. */
export const isLongId = (value: unknown): value is string =>
  typeof value === 'string' && /^[\da-f-]{36}$/i.test(value)
