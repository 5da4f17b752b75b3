import type { Api } from '#renderer/data/create-api.ts'
import { installerAddress } from '#renderer/data/external-links.ts'
import { t } from '#renderer/data/texts.ts'
import { timeLimits } from '#renderer/data/time-limits.ts'

type Config = { downloads?: { macos?: string; windows?: string } }

/** The address of the desktop app's newest installer. */
export async function findInstaller(api: Api, isWindows: boolean) {
  const { downloads } = await api<Config>('/config', 'GET', undefined, { timeoutMs: timeLimits.setting })
  const address = isWindows ? downloads?.windows : downloads?.macos
  if (!address) {
    const v0 = isWindows ? 'Windows' : 'macOS'
    throw new Error(
      t(
        'The {{v0}} download isn’t available yet. You can continue in the web app or have Tandelo join your meetings.',
        { v0 },
      ),
    )
  }
  const installer = installerAddress(address)
  if (!installer) throw new Error(t('Download unavailable. Please try again later.'))
  return installer
}

/** In a frame of its own: where nothing answers at the address, the page stays all the same. */
export function startDownload(address: string) {
  const frame = document.createElement('iframe')
  frame.hidden = true
  frame.referrerPolicy = 'no-referrer'
  frame.src = address
  document.body.append(frame)
}
