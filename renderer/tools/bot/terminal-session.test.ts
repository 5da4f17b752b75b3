/*
 * Runs a terminal session against prepared answers and reads its store after each command. One
 * test follows the transcript, the other what a failure says about the command.
 */
import { expect, test, vi } from 'vitest'
import { AnswerError } from '#common/answer-error.ts'
import { startAccount } from '#renderer/workspace.test-support.ts'
import { createTerminalSession } from './terminal-session.ts'

async function connect() {
  const { account, answers } = startAccount()
  const onError = vi.fn()
  const session = createTerminalSession(account.api, 'b', onError)
  answers['POST /bots/b/terminal/connect'] = { generation: 'one', reused: true, workspace: '/work' }
  await session.connect()
  // Replaces the answer, then types and runs as the form does, and hands back the state after it
  // has settled.
  const run = async (command: string, answer: unknown) => {
    answers['POST /bots/b/terminal/execute'] = answer
    session.type(command)
    await session.run()
    return session.store.getState()
  }
  return { session, answers, onError, run }
}

test('the transcript has what was sent and what came of it, as it came', async () => {
  const { run } = await connect()
  const execute = vi.fn(() => ({ stdout: 'out', stderr: 'err\n', exit_code: 2 }))
  const { output, command } = await run(' ls ', execute)
  expect(execute).toHaveBeenCalledWith({ generation: 'one', command: ' ls ' })
  // The command keeps its spaces, hence two after the dollar sign. The error text's own line break
  // leaves the empty line before the exit code.
  expect(output).toBe('Connected to the active shared sandbox.\nWorkspace: /work\n$  ls \nouterr\n\nExit 2')
  expect(command).toBe('')
  const long = await run('seq', { stdout: 'x'.repeat(30_000), stderr: '', exit_code: 0 })
  // The last line with its break takes 7 characters, so 19,993 of the 30,000 x remain.
  expect(long.output).toHaveLength(20_000)
  expect(long.output).toMatch(/^x+\nExit 0$/)
})

test('a command without an answer may have run; a refused one has not', async () => {
  const { run, onError } = await connect()
  expect(await run('rm a', new Error('The answer was lost'))).toMatchObject({
    isUnclear: true,
    command: 'rm a',
  })
  const refusal = new AnswerError('The terminal has been released.', 409)
  expect(await run('rm a', refusal)).toMatchObject({ isUnclear: false, command: 'rm a', busy: false })
  // Both failures are told, whether or not the command may have run.
  expect(onError).toHaveBeenCalledTimes(2)
})
