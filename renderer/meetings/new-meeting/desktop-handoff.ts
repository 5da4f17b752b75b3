import { toast } from 'sonner'
import { type App, app } from '#renderer/app/app.ts'
import { endWith } from '#renderer/app/watch.ts'
import { chatErrorMessage } from '#renderer/data/error-message.ts'
import { installerAddress } from '#renderer/data/external-links.ts'
import { isWindows } from '#renderer/data/platform.ts'

/** A recording that the page asks the desktop app for. */
export type DesktopHandoff = {
  /** Tells whether the app took the request, as soon as that is certain. Call it once the page's own part is done. */
  confirm: () => Promise<boolean>
  /** The request no longer counts; a confirmed one then wasn't taken. */
  cancel: () => void
}

type Surroundings = {
  app: () => Pick<App, 'account' | 'showError'>
  isWindows: boolean
  /** Hands an address to the system. */
  open: (address: string) => void
  download: (address: string) => void
  tell: (text: string) => void
}

/** How long the system may take to bring the app to the front. */
const takingTime = 2_500

export function createDesktopHandoff({ app, isWindows, open, download, tell }: Surroundings) {
  /** When the installer was offered last. */
  let offeredAt = 0

  /**
   * Asks the desktop app to record: the calendar's event, or without one at once. Call it within the user's click. Who
   * hasn't got the app gets its installer.
   */
  return function handoffDesktopRecording(event?: string): DesktopHandoff {
    const { account, showError } = app()
    const watching = new AbortController()
    const { signal } = watching
    const ended = Promise.withResolvers<boolean>()
    let timer: ReturnType<typeof setTimeout> | undefined
    let isCanceled = false
    const askedAt = Date.now()
    // The link itself gives no answer. Whatever takes it comes in front of the page.
    let isLeft = false
    window.addEventListener('blur', () => (isLeft = true), { signal })
    document.addEventListener('visibilitychange', () => (isLeft ||= document.hidden), { signal })

    function end(isTaken: boolean) {
      clearTimeout(timer)
      watching.abort()
      ended.resolve(isTaken)
    }

    function cancel() {
      isCanceled = true
      end(false)
    }

    async function offerInstaller() {
      try {
        const config = await account.api<{ downloads?: Record<string, unknown> } | null>('/config')
        if (isCanceled) return
        const installer = installerAddress(config?.downloads?.[isWindows ? 'windows' : 'macos'])
        if (!installer) throw new Error('The desktop installer is currently unavailable.')
        download(installer)
        tell('Install the desktop app to record meetings with computer audio.')
      } catch (error) {
        if (!isCanceled) showError(chatErrorMessage(error))
      }
    }

    endWith(account.signal, cancel)
    const query = new URLSearchParams({
      owner: account.id ?? '',
      ...(event && { event }),
      request: crypto.randomUUID(),
      expires: String(Date.now() + 120_000),
    })
    open(`korvel-bots://${event ? 'calendar-recording' : 'record'}?${query}`)

    return {
      confirm() {
        timer = setTimeout(() => {
          end(isLeft)
          // Whoever chose several events in a row needs it once.
          if (isLeft || askedAt < offeredAt) return
          offeredAt = Date.now()
          void offerInstaller()
        }, takingTime)
        return ended.promise
      },
      cancel,
    }
  }
}

function download(address: string) {
  const link = document.createElement('a')
  Object.assign(link, { href: address, download: '', target: '_blank', rel: 'noopener' })
  document.body.append(link)
  link.click()
  link.remove()
}

export const handoffDesktopRecording = createDesktopHandoff({
  app,
  isWindows,
  open: (address) => window.location.assign(address),
  download,
  tell: (text) => void toast(text),
})
