/**
 * Opens windows for a page of another origin. Such a page can send what opened it elsewhere, and a window without an
 * opener can't be closed from here: so an empty frame opens it.
 */
export function createWindowOpener() {
  const frame = document.createElement('iframe')
  frame.hidden = true
  document.body.append(frame)
  return {
    /** The window of this name, empty again if there is one. Null when the browser forbids it. */
    open: (name: string) => frame.contentWindow?.open('about:blank', name) ?? null,
    /** Once its windows are closed: afterwards they can't be. */
    end: () => frame.remove(),
  }
}
