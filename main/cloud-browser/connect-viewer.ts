import type { WebContents } from 'electron'
import { systemClock } from '../clock.ts'
import { t } from '../texts.ts'

const patience = 45_000

/** Resolves once the viewer says by its title that it shows the remote screen. `onLost` is told whenever it no longer does. */
export function connectViewer(contents: Pick<WebContents, 'on' | 'once'>, onLost: () => void): Promise<void> {
  const { promise, resolve, reject } = Promise.withResolvers<void>()
  const stopWaiting = systemClock.after(patience, () =>
    reject(new Error(t('Browser connection timed out. Please retry.'))),
  )
  const refuse = () => reject(new Error(t('Browser disconnected. Please retry.')))
  // An address that has expired, for one: no title would ever come.
  contents.on('did-navigate', (_event, _address, status) => {
    if (status >= 400) refuse()
  })
  contents.on('page-title-updated', (_event, title) => {
    if (title === 'Bots browser connected') resolve()
    if (title !== 'Bots browser disconnected') return
    refuse()
    onLost()
  })
  contents.once('destroyed', () => reject(new Error(t('Browser closed'))))
  const connection = promise.finally(stopWaiting)
  // It may fail while the page is still being loaded, when nobody waits for it yet.
  connection.catch(() => {})
  return connection
}
