import type { ComputerStatus } from '#renderer/data/cloud-computer.ts'
import { t } from '#renderer/data/texts.ts'

/** Warns of sign-ins that the user's browsers can't share: once, until all is well again. */
export function createLoginWarning(warn: (text: string) => void) {
  let told = ''
  return (sharing: ComputerStatus['login_sync']) => {
    const { conflicts, unavailable } = sharing ?? {}
    const warning = conflicts
      ? t('Login changes conflict. Ask your bot to check the account.')
      : unavailable
        ? t('Login sharing is unavailable. Check the account before continuing.')
        : ''
    if (warning && warning !== told) warn(warning)
    told = warning
  }
}
