/*
 * Imitates a small shell over HTTP that is connected, given commands and released. One sandbox per
 * account holds the files and the current generation, so the bots of an account see the same
 * files. Connecting hands out a generation that each command has to name, and releasing ends the
 * connection but leaves the files. The file commands work on a map from names to texts.
 */
import { randomUUID } from 'node:crypto'
import { Hono } from 'hono'
import type { ServiceContext } from '../context.ts'
import { pause } from '../pause.ts'
import { documentOf, readBody, refuse, requireBot, type SignedIn } from './requests.ts'

type Sandbox = { generation: string; isConnected: boolean; files: Map<string, string> }

/** The sandbox that a user's bots share. Its shell knows a handful of commands and runs nothing on this computer. */
export function terminal(context: ServiceContext) {
  const routes = new Hono<SignedIn>()

  // The bot only has to exist; the sandbox is then found by the account alone.
  routes.use('/bots/:bot/terminal/*', async (request, next) => {
    requireBot(request.var.account, request.req.param('bot'))
    await next()
  })
  const sandboxOf = ({ account }: SignedIn['Variables']) =>
    documentOf<Sandbox>(account, 'sandbox', () => ({
      generation: '',
      isConnected: false,
      files: new Map([['notes.md', '# Notes\nThe pilot starts on Monday.\n']]),
    }))

  routes.post('/bots/:bot/terminal/connect', async (request) => {
    const sandbox = sandboxOf(request.var)
    // Connecting while connected returns the same generation without a wait, so a second terminal
    // does not cut off the first.
    const reused = sandbox.isConnected
    if (!reused) {
      await pause(context, 1200, context.closing)
      Object.assign(sandbox, { isConnected: true, generation: randomUUID() })
    }
    return request.json({ generation: sandbox.generation, reused, workspace: '/workspace' })
  })

  routes.post('/bots/:bot/terminal/execute', async (request) => {
    const sandbox = sandboxOf(request.var)
    const { generation, command } = await readBody(request)
    // The generation is compared as well, since after a release and a new connect the sandbox is
    // connected again, yet a terminal from before must not go on using it.
    if (!sandbox.isConnected || generation !== sandbox.generation)
      refuse(409, 'The terminal has been released. Connect it again.')
    if (typeof command !== 'string') refuse(422, 'command must be a text.')
    await pause(context, 400, context.closing)
    return request.json(execute(command, sandbox.files))
  })

  routes.post('/bots/:bot/terminal/release', (request) => {
    sandboxOf(request.var).isConnected = false
    return request.json({})
  })

  return routes
}

function execute(line: string, files: Map<string, string>) {
  const done = (stdout = '') => ({ stdout, stderr: '', exit_code: 0 })
  const fail = (stderr: string, exit_code = 1) => ({ stdout: '', stderr: `${stderr}\n`, exit_code })
  // `echo hi > a.txt` splits into the words `echo hi` and the target `a.txt`. Only `echo` looks at
  // the target.
  const [words = '', target] = line.split(/\s*>\s*/)
  const [command = '', ...args] = words.trim().split(/\s+/)
  const [name = ''] = args
  switch (command) {
    case 'pwd':
      return done('/workspace\n')
    case 'ls':
      return done([...files.keys()].map((file) => `${file}\n`).join(''))
    case 'date':
      return done(`${new Date().toUTCString()}\n`)
    case 'cat':
      return files.has(name) ? done(files.get(name)) : fail(`cat: ${name}: No such file or directory`)
    case 'echo': {
      // The words were split at white space and are joined by single spaces, so even quoted runs
      // of spaces shrink: `echo "a   b"` gives `a b`. With a target, the text replaces what the
      // file held.
      const text = `${args.join(' ').replaceAll(/["']/g, '')}\n`
      if (!target) return done(text)
      files.set(target, text)
      return done()
    }
    case 'seq':
      // `seq 3` prints 1 to 3. Something that is not a number counts as 0 and prints nothing, and
      // the cap of 5000 bounds the output.
      return done(
        Array.from({ length: Math.min(Number(name) || 0, 5000) }, (_, at) => `${at + 1}\n`).join(''),
      )
    default:
      // 127 is the exit code with which shells report an unknown command.
      return fail(`sh: ${command}: command not found`, 127)
  }
}
