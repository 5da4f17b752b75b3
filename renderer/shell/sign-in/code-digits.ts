/**
 * Cleans and checks sign-in codes: '123 456' becomes '123456', which is whole.
 */
export const onlyDigits = (text: string) => text.replace(/\D/g, '')

export const isWholeCode = (code: string) => /^\d{6}$/.test(code)
