import type { WebContents } from 'electron'
import type { Clock } from '../clock.ts'
import { t } from '../texts.ts'

const patience = 45_000

/** Resolves once the viewer says by its title that it shows the remote screen. `onLost` is told whenever it no longer does. */
export function connectViewer(
  contents: Pick<WebContents, 'on' | 'once'>,
  clock: Clock,
  onLost: () => void,
): Promise<void> {
  const { promise, resolve, reject } = Promise.withResolvers<void>()
  const stopWaiting = clock.after(patience, () =>
    reject(new Error(t('Browser connection timed out. Please retry.'))),
  )
  contents.on('page-title-updated', (_event, title) => {
    if (title === 'Bots browser connected') resolve()
    if (title !== 'Bots browser disconnected') return
    reject(new Error(t('Browser disconnected. Please retry.')))
    onLost()
  })
  contents.once('destroyed', () => reject(new Error(t('Browser closed'))))
  const connection = promise.finally(stopWaiting)
  // It may fail while the page is still being loaded, when nobody waits for it yet.
  connection.catch(() => {})
  return connection
}
