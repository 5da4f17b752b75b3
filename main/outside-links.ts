import type { Shell } from 'electron'
import { t } from './texts.ts'

/** Opens web addresses in the system's browser. Other schemes could start any program. */
export function createOutsideLinks({ shell }: { shell: Pick<Shell, 'openExternal'> }) {
  async function open(address: string) {
    const url = new URL(address)
    if (url.protocol !== 'https:' && url.protocol !== 'http:') throw new Error(t('Unsupported URL'))
    await shell.openExternal(url.href)
  }

  return {
    open,
    /** For links that were clicked: nobody waits for an answer, and what can't be opened is dropped. */
    follow(address: string) {
      open(address).catch(() => {})
    },
  }
}

export type OutsideLinks = ReturnType<typeof createOutsideLinks>
