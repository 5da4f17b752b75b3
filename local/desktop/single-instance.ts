import { randomUUID } from 'node:crypto'
import {
  existsSync,
  linkSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  watch,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'

type Launch = { argv: string[]; workingDirectory: string; additionalData: unknown }

/**
 * Lets one process per folder run. A later one hands over how it was launched and learns that it isn't the
 * first. Everything is synchronous, as the app needs the answer before it goes on.
 */
export function takeInstanceLock(
  folder: string,
  launch: Launch,
  onLaunch: (launch: Launch) => void,
): (() => void) | undefined {
  const lock = join(folder, 'SingleInstance.lock')
  const inbox = join(folder, 'SingleInstance')
  mkdirSync(inbox, { recursive: true })

  while (!createLock(lock)) {
    if (isRunning(readOwner(lock)) && handOver(inbox, launch)) return undefined
    // Its owner has crashed, and perhaps another program got its process number.
    rmSync(lock, { force: true })
  }

  const receive = () => {
    for (const name of readdirSync(inbox).filter((name) => name.endsWith('.json'))) {
      const file = join(inbox, name)
      const received = JSON.parse(readFileSync(file, 'utf8')) as Launch
      rmSync(file)
      onLaunch(received)
    }
  }
  const watcher = watch(inbox, receive)
  // Another launch may have come between the lock and the watch.
  receive()
  return () => {
    watcher.close()
    rmSync(lock, { force: true })
  }
}

function createLock(lock: string) {
  const own = `${lock}.${process.pid}`
  writeFileSync(own, String(process.pid))
  try {
    // The lock appears with its content, so that nobody takes it for an abandoned one.
    linkSync(own, lock)
    return true
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false
    throw error
  } finally {
    rmSync(own)
  }
}

function readOwner(lock: string) {
  try {
    return Number(readFileSync(lock, 'utf8'))
  } catch {
    // Released a moment ago.
    return 0
  }
}

function isRunning(processId: number) {
  try {
    return processId > 0 && process.kill(processId, 0)
  } catch {
    return false
  }
}

/** The first instance takes the file away when it has read it. */
function handOver(inbox: string, launch: Launch) {
  const file = join(inbox, `${Date.now()}-${randomUUID()}.json`)
  writeFileSync(`${file}.part`, JSON.stringify(launch))
  renameSync(`${file}.part`, file)
  for (let wait = 0; wait < 15_000; wait += 20) {
    if (!existsSync(file)) return true
    pause(20)
  }
  rmSync(file, { force: true })
  return false
}

function pause(milliseconds: number) {
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, milliseconds)
}
