import { textEdit } from './text-edit.ts'

export type KeyboardCommand =
  { type: 'text'; text: string } | { type: 'key'; key: number } | { type: 'paste'; text: string }

const keys = { Backspace: 65288, Tab: 65289 }

/** Turns what the phone's keyboard writes into what the remote browser is told. */
export function createRemoteKeyboard(isOpen: () => boolean, send: (command: KeyboardCommand) => void) {
  /** What the phone's text field holds. It is never emptied, so that the keyboard's own corrections work. */
  let typed = ''
  /** As much of it as was sent, or never will be. */
  let settled = ''
  /** Keys wait with the text around them: what follows a Tab belongs into the next field. */
  let waiting: KeyboardCommand[] = []

  function settle() {
    const { backspaces, text } = textEdit(settled, typed)
    for (let count = 0; count < backspaces; count += 1) waiting.push({ type: 'key', key: keys.Backspace })
    if (text) waiting.push({ type: 'text', text })
    settled = typed
  }

  /** Sends what has waited, if the remote browser takes it by now. */
  function flush() {
    if (!isOpen()) return
    settle()
    for (const command of waiting.splice(0)) send(command)
  }

  function add(command: KeyboardCommand) {
    settle()
    waiting.push(command)
    flush()
  }

  return {
    flush,
    /** The text field has changed, by a key or by one of the keyboard's corrections. */
    type(text: string) {
      typed = text
      flush()
    },
    paste: (text: string) => add({ type: 'paste', text }),
    /** For keys that change nothing in the text field. Says whether the remote browser gets the key. */
    press(key: string) {
      const isMissed = key === 'Tab' || (key === 'Backspace' && !typed)
      if (isMissed) add({ type: 'key', key: keys[key] })
      return isMissed
    },
    /** What still waits was meant for a browser that nobody controls any more. */
    forget() {
      waiting = []
      settled = typed
    },
  }
}
