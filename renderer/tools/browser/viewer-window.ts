import { t } from '#renderer/data/texts.ts'

/**
 * Opens windows for a page of another origin. Such a page can send what opened it elsewhere, and a window without an
 * opener can't be closed from here: so an empty frame opens it.
 */
export function createWindowOpener() {
  const frame = document.createElement('iframe')
  frame.hidden = true
  return {
    /** Before the click that opens the first window: it must reach the frame, too. */
    begin: () => document.body.append(frame),
    /** The window of this name, empty again if there is one. Null when the browser forbids it. */
    open(name: string) {
      const opened = frame.contentWindow?.open('about:blank', name) ?? null
      if (opened) tellOfWaiting(opened)
      return opened
    },
    /** Once its windows are closed: afterwards they can't be. */
    end: () => frame.remove(),
  }
}

/** Starting a browser takes its time. */
function tellOfWaiting(opened: Window) {
  try {
    const { document } = opened
    document.title = t('Connecting…')
    document.body.textContent = t('Connecting…')
    document.documentElement.style.cssText =
      'display: grid; place-content: center; height: 100%; color-scheme: light dark; font: 14px system-ui'
  } catch {
    // It still shows the page of the last time.
  }
}
