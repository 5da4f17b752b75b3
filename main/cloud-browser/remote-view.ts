import { allowOnly } from '../page-permissions.ts'
import type { Electron } from '../program.ts'

/** A view for the service's viewer page. It gets neither camera nor microphone, and leads to no other origin. */
export function createRemoteView({ WebContentsView }: Electron, origin: string) {
  const view = new WebContentsView({
    webPreferences: {
      partition: 'korvel-bots-computer',
      nodeIntegration: false,
      contextIsolation: true,
      sandbox: true,
      backgroundThrottling: false,
    },
  })
  view.setBackgroundColor('#101010')
  view.setBorderRadius(8)
  const { webContents: contents } = view
  allowOnly(contents.session, ['clipboard-read', 'clipboard-sanitized-write', 'fullscreen', 'pointerLock'])
  contents.setWindowOpenHandler(() => ({ action: 'deny' }))
  const stay = (event: { url: string; preventDefault: () => void }) => {
    if (URL.parse(event.url)?.origin !== origin) event.preventDefault()
  }
  contents.on('will-navigate', stay)
  contents.on('will-redirect', stay)
  return view
}
