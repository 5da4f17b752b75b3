// Every command of package.json begins here, on whatever Node the machine has: `node scripts/run.mjs start`
// sees to the packages and then runs `scripts/start.ts` with the project's own Node.
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { constants } from 'node:os'
import { delimiter, dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = dirname(dirname(fileURLToPath(import.meta.url)))
const isWindows = process.platform === 'win32'
const node = join(root, 'node_modules/node/bin', isWindows ? 'node.exe' : 'node')
/** What npm has installed. */
const record = 'node_modules/.package-lock.json'
const [command, ...args] = process.argv.slice(2)

/** What becomes of a signal to this program: that depends on what it is doing. */
let pass = () => {}
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => pass(signal))
if (process.env.npm_lifecycle_event) {
  // npm passes a signal only to the shell between us, which dies of it in silence.
  const shell = process.ppid
  setInterval(() => {
    if (process.ppid !== shell) pass('SIGTERM')
  }, 200)
}

await installPackages()
process.env.PATH = [dirname(node), join(root, 'node_modules/.bin'), process.env.PATH].join(delimiter)
const child = spawn(node, [join(root, 'scripts', `${command}.ts`), ...args], { cwd: root, stdio: 'inherit' })
child.once('error', (error) => stop(`The project's own Node could not start: ${error.message}`))
child.once('exit', (code, signal) => process.exit(code ?? 128 + constants.signals[signal]))
pass = (signal) => {
  // Ctrl+C in a terminal reaches the command by itself, and some take a second one as impatience.
  if (signal !== 'SIGINT' || !process.stdin.isTTY) child.kill(signal)
}

async function installPackages() {
  const wanted = readPackages('package-lock.json')
  const installed = readPackages(record)
  if (installed && existsSync(node) && matches(installed, wanted)) return
  const [major, minor] = process.versions.node.split('.').map(Number)
  if (!(major > 22 || (major === 22 && minor >= 12) || (major === 20 && minor >= 19))) {
    // npm would leave out, without a word, the parts of packages that this Node couldn't run.
    stop(
      `This computer has Node ${process.versions.node}; Tandelo needs 22.12 or later, or 20.19. Get it from https://nodejs.org.`,
    )
  }
  console.log(installed ? 'Updating packages …' : 'Installing packages: only the first start needs this …')
  // What stands is changed in place, because other commands may be running on it.
  const how = installed && existsSync(node) ? 'install --no-save' : 'ci'
  const npm = spawn(
    `npm ${how} --include=dev --no-audit --no-fund --loglevel=error --fetch-retry-mintimeout=1000 --fetch-retry-maxtimeout=5000`,
    {
      cwd: root,
      shell: true,
      detached: !isWindows,
      stdio: ['ignore', 'ignore', 'inherit'],
    },
  )
  pass = () => {
    // Asked to end, npm would go on for half a minute, in the way of the next start. That begins anew.
    // It ends with all that it started: an install script runs an npm of its own.
    if (isWindows) spawnSync('taskkill', ['/pid', `${npm.pid}`, '/t', '/f'])
    else process.kill(-npm.pid, 'SIGKILL')
    rmSync(join(root, record), { force: true })
    process.exit(1)
  }
  const [status] = await once(npm, 'exit')
  if (status !== 0) {
    stop("The packages could not be installed; npm's reason stands above. This step needs the internet.")
  }
  if (!existsSync(node)) {
    stop(
      'npm left out install scripts, and one brings the Node that Tandelo runs on. Allow it with: npm rebuild node --ignore-scripts=false',
    )
  }
}

/** npm keeps a record of what it installed, in the form of the lock file. */
function readPackages(file) {
  try {
    return JSON.parse(readFileSync(join(root, file), 'utf8')).packages
  } catch {
    return undefined
  }
}

function matches(installed, wanted) {
  return Object.entries(wanted).every(([path, { version, optional }]) => {
    if (path === '') return true
    // Optional packages are mostly programs for other systems.
    if (!installed[path]) return optional
    // The record may have come without its packages, as in a copy that broke off.
    return installed[path].version === version && existsSync(join(root, path))
  })
}

function stop(sentence) {
  console.error(sentence)
  process.exit(1)
}
