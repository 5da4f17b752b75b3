import type { App, Event } from 'electron'
import type { RecordingController } from './recording-controller.ts'

/**
 * Holds the app's end back until the recording that runs is safe, and a bot's browser given back. Whoever starts the
 * app again meanwhile, or follows one of its links, reaches this process: the app is then started anew for them.
 */
export function holdQuit({
  app,
  controller,
  leaveBrowser = () => undefined,
  tell,
  end,
}: {
  app: Pick<App, 'on' | 'quit' | 'relaunch'>
  controller: Pick<RecordingController, 'phase' | 'active' | 'shutdown'>
  /** Undefined when the user controls no bot's browser. */
  leaveBrowser?: () => Promise<void> | undefined
  /** Says why the app is still there. Each time that somebody wants it to end, for an upload may take long. */
  tell: () => void
  /** Nothing holds the app back any more. */
  end: () => void
}) {
  let phase: 'running' | 'held' | 'quitting' = 'running'
  let nextLaunch: string[] | undefined

  function letGo() {
    phase = 'quitting'
    try {
      end()
    } catch (error) {
      // Not even this may keep the app from ending.
      console.error('Recording did not end cleanly.', error)
    }
  }

  async function finish(isSafe: boolean, browser?: Promise<void>) {
    const finished = controller
      .shutdown()
      .catch((error) => console.error('A recording could not be finished.', error))
    // One that is only sent again stays on this computer, and could hold the app for long.
    if (!isSafe) await finished
    await browser
    letGo()
    if (nextLaunch) app.relaunch({ args: nextLaunch })
    app.quit()
  }

  const isRecordingSafe = () => controller.phase === 'idle' && !controller.active

  app.on('before-quit', (event: Event) => {
    // The updater keeps the app open when its installer couldn't start.
    if (phase === 'quitting' || event.defaultPrevented) return
    const isSafe = isRecordingSafe()
    if (phase === 'running') {
      const browser = leaveBrowser()
      if (isSafe && !browser) return letGo()
      phase = 'held'
      void finish(isSafe, browser)
    }
    event.preventDefault()
    if (!isSafe) tell()
  })

  // When Windows shuts down or signs the user out, it asks windows alone.
  app.on('browser-window-created', (_event, window) => {
    window.on('query-session-end', (event) => {
      if (phase === 'quitting' || (phase === 'running' && isRecordingSafe())) return
      event.preventDefault()
      app.quit()
    })
  })

  const rememberLaunch = (args: string[]) => {
    if (phase !== 'running') nextLaunch = args
  }
  const ownArguments = process.argv.slice(1).filter((argument) => !argument.includes('://'))
  app.on('second-instance', (_event, [, ...args]) => rememberLaunch(args))
  app.on('open-url', (_event, address) => rememberLaunch([...ownArguments, address]))
  app.on('activate', () => rememberLaunch(nextLaunch ?? ownArguments))

  return { isQuitting: () => phase === 'quitting' }
}
