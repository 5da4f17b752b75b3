/*
 * Keeps the state of one bot's terminal in a store and sends its commands to the service.
 * Connecting yields a generation, which each command carries along until a release empties it.
 * Connecting and running share one busy flag, so that they never overlap, and failures of all
 * three requests end in onError.
 */
import { createStore } from 'zustand/vanilla'
import { statusOf } from '#common/answer-error.ts'
import { requestPath } from '#common/request-path.ts'
import type { Api } from '#renderer/data/create-api.ts'
import { t } from '#renderer/data/texts.ts'

type TerminalState = {
  /** Names the sandbox that commands go to; empty while there is none. */
  generation: string
  command: string
  output: string
  busy: boolean
  /** Nobody knows whether the command in the field has run already. */
  isUnclear: boolean
}

type Connection = { generation: string; reused: boolean; workspace: string }
type Outcome = { stdout: string; stderr: string; exit_code: number }

const longestOutput = 20_000

/** A bot's terminal: one command after another, in a sandbox that all bots share. */
export function createTerminalSession(api: Api, bot: string, onError: (error: unknown) => void) {
  const store = createStore<TerminalState>(() => ({
    generation: '',
    command: '',
    output: '',
    busy: false,
    isUnclear: false,
  }))
  const { getState: get, setState: set } = store
  const send = <Answer>(action: string, body?: object) =>
    api<Answer>(requestPath('bots', bot, 'terminal', action), 'POST', body)

  async function whileBusy(work: () => Promise<void>) {
    // A second call while one is at work is dropped, not queued. There is no await between the
    // check and the flag, so two calls can't both pass.
    if (get().busy) return
    set({ busy: true })
    try {
      await work()
    } catch (error) {
      onError(error)
    } finally {
      set({ busy: false })
    }
  }

  const connect = () =>
    whileBusy(async () => {
      const { generation, reused, workspace } = await send<Connection>('connect')
      const greeting = reused
        ? t('Connected to the active shared sandbox.')
        : t('Started the shared sandbox.')
      // Starts the transcript afresh, also after a release, which leaves the old one in place.
      set({ generation, output: `${greeting}\nWorkspace: ${workspace}`, isUnclear: false })
    })

  const run = () =>
    whileBusy(async () => {
      const { generation, command } = get()
      if (!command.trim()) return
      set({ isUnclear: false })
      try {
        const { stdout, stderr, exit_code } = await send<Outcome>('execute', { generation, command })
        // Reads the output again after the wait.
        const output = `${get().output}\n$ ${command}\n${stdout}${stderr}\nExit ${exit_code}`
        // Cuts from the front, so the newest result stays. The command goes only on success; after
        // a failure it is still there to be sent again.
        set({ output: output.slice(-longestOutput), command: '' })
      } catch (error) {
        // Only a refusal says for certain that nothing has happened.
        const status = statusOf(error)
        // No status means no answer, and a 500 may come after the command has begun: both are
        // unclear. A 409 gives false.
        set({ isUnclear: status === undefined || status >= 500 })
        throw error
      }
    })

  // Doesn't wait for the busy flag, so a long command can't hold up a release.
  async function release() {
    try {
      await send('release')
      set({ generation: '' })
    } catch (error) {
      onError(error)
    }
  }

  return { store, connect, run, release, type: (command: string) => set({ command }) }
}
