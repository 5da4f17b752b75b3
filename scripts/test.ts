import { spawn, spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { installTestPrograms } from './install-test-programs.ts'
import { countTests } from './test-totals.ts'

/**
 * Proves the whole program: types, lint, build and every test. The tests take turns: they work a real browser in real
 * time, and a computer that can't keep up fails them.
 */

installTestPrograms()

const isWindows = process.platform === 'win32'

// npm test -- composer: only the tests in files with that in their names.
const wanted = process.argv.slice(2)
if (wanted.length > 0) {
  const { status } = spawnSync('vitest', ['run', ...wanted], { stdio: 'inherit', shell: isWindows })
  process.exit(status ?? 1)
}

const reports = mkdtempSync(join(tmpdir(), 'tandelo-tests-'))
process.once('exit', () => rmSync(reports, { recursive: true, force: true }))

/** Each check leads a group of processes, which ends as a whole. */
const groups = new Set<number>()
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
  process.on(signal, () => {
    if (!isWindows) for (const group of groups) process.kill(-group, 'SIGTERM')
    process.exit(1)
  })
}

const failures: { name: string; output: string }[] = []
const totals = { passed: 0, failed: 0 }

await Promise.all([
  check('types', 'npm run --silent types'),
  check('lint', 'npm run --silent lint'),
  check('build', 'node scripts/build.ts'),
])
await checkTests('unit tests', 'node')
await checkTests('page tests', 'page')
await checkTests('whole-program tests', 'whole')
await check('package', 'node scripts/package.ts --check')

for (const { name, output } of failures) console.log(`\n── ${name} ──\n\n${output.trim()}`)
if (failures.length > 0) console.log(`\nFailed: ${failures.map(({ name }) => name).join(', ')}`)
console.log(`\n${totals.passed} passed, ${totals.failed} failed`)
process.exitCode = failures.length > 0 || totals.passed === 0 ? 1 : 0

async function checkTests(name: string, project: string) {
  const report = join(reports, `${project}.json`)
  await check(
    name,
    `vitest run --project ${project} --reporter default --reporter json --outputFile.json "${report}"`,
    () => {
      const { passed, failed } = countTests(readFileSync(report, 'utf8'))
      totals.passed += passed
      totals.failed += failed
      return `, ${passed} passed${failed ? `, ${failed} failed` : ''}`
    },
  )
}

/** Runs a command, tells in a line how it went, and keeps what it printed for the case that it failed. */
async function check(name: string, command: string, describe = () => '') {
  const start = performance.now()
  const { code, output } = await run(command)
  const seconds = ((performance.now() - start) / 1000).toFixed(1)
  let isInOrder = code === 0
  let details = ''
  try {
    details = describe()
  } catch (error) {
    isInOrder = false
    details = `, without a report: ${error instanceof Error ? error.message : error}`
  }
  if (!isInOrder) failures.push({ name, output })
  console.log(`${isInOrder ? '✓' : '✗'} ${name} (${seconds} s${details})`)
}

function run(command: string) {
  return new Promise<{ code: number | null; output: string }>((resolve) => {
    const child = spawn(command, {
      shell: true,
      detached: !isWindows,
      stdio: ['ignore', 'pipe', 'pipe'],
    })
    const { pid } = child
    if (pid) groups.add(pid)
    const printed: string[] = []
    for (const stream of [child.stdout, child.stderr]) {
      stream.setEncoding('utf8').on('data', (text) => printed.push(text))
    }
    child.once('close', (code) => {
      if (pid) groups.delete(pid)
      resolve({ code, output: printed.join('') })
    })
  })
}
