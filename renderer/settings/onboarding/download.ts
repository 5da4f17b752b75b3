import type { Api } from '#renderer/data/create-api.ts'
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
  const installer = URL.parse(address)
  const isSafe =
    installer?.protocol === 'https:' ||
    (installer?.protocol === 'http:' && installer.hostname === '127.0.0.1')
  if (!installer || !isSafe) throw new Error(t('Download unavailable. Please try again later.'))
  return installer.href
}

/** In a frame of its own: where nothing answers at the address, the page stays all the same. */
export function startDownload(address: string) {
  const frame = document.createElement('iframe')
  frame.hidden = true
  frame.referrerPolicy = 'no-referrer'
  frame.src = address
  document.body.append(frame)
}
