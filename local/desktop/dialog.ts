import { options } from './options.ts'
import type { MembersOf } from './stand-in.ts'

type Kind = 'showMessageBox' | 'showSaveDialog'
type Shown = { kind: Kind; details: object; answer: (answer: object) => void }

/** The dialogs that wait for an answer, oldest first. */
export const dialogs: Shown[] = []

/** Waits for a test's answer. Without a test the dialog is printed and takes its harmless answer. */
function ask<Answer extends object>(kind: Kind, args: object[], harmless: (details: never) => Answer) {
  // The window comes first, where one is given.
  const details = args.at(-1) ?? {}
  if (!options.driven) {
    console.log('Dialog:', JSON.stringify(details))
    return Promise.resolve(harmless(details as never))
  }
  return new Promise<Answer>((resolve) => {
    const shown: Shown = {
      kind,
      details,
      answer(answer) {
        dialogs.splice(dialogs.indexOf(shown), 1)
        resolve({ ...harmless(details as never), ...answer })
      },
    }
    dialogs.push(shown)
    const { signal } = details as { signal?: AbortSignal }
    signal?.addEventListener('abort', () => dialogs.includes(shown) && shown.answer({}))
  })
}

export const dialog = {
  showMessageBox: (...args: object[]) =>
    ask('showMessageBox', args, ({ cancelId = 0 }: Electron.MessageBoxOptions) => ({
      response: cancelId,
      checkboxChecked: false,
    })),
  showSaveDialog: (...args: object[]) =>
    ask('showSaveDialog', args, () => ({ canceled: true, filePath: '' })),
} satisfies MembersOf<Electron.Dialog>
