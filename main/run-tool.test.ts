/*
 * Runs short scripts in real child processes to check what `runTool` resolves to and how each
 * limit makes it reject.
 */
import { expect, test } from 'vitest'
import { runTool } from './run-tool.ts'

const run = (script: string, limits = {}) =>
  runTool(process.execPath, ['-e', script], { patience: 60_000, ...limits })

test('gives what a program prints, and ends one that fails, hangs or never stops talking', async () => {
  await expect(run('console.log("ü")')).resolves.toBe('ü\n')
  await expect(run('console.log("half"); process.exit(3)')).rejects.toMatchObject({
    code: 3,
    stdout: 'half\n',
  })
  // The interval would keep the process alive for good, so only the 50 ms of patience can end it.
  await expect(run('setInterval(() => {}, 1000)', { patience: 50 })).rejects.toMatchObject({ killed: true })
  // Each line has 99 letters and a line break, 100 bytes: the tenth passes the limit of 999.
  await expect(
    run('setInterval(() => console.log("x".repeat(99)), 1)', { longestOutput: 999 }),
  ).rejects.toThrow('maxBuffer')
  await expect(runTool('/no/such/program', [], { patience: 1_000 })).rejects.toThrow('ENOENT')
})

test('a program that succeeds by its exit code alone has failed', async () => {
  const torn = run('console.error("trailer: No space left")', { failsWith: /No space left/ })
  await expect(torn).rejects.toThrow('trailer: No space left')
})
