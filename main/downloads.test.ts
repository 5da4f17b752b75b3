/*
 * Runs real downloads from an HTTP server on the loopback address into a temporary folder, with
 * the Electron app, the save dialog, the clock and the marking step replaced by doubles.
 * startDownload builds that setup from the service's answer and the user's choice, and hands back
 * save together with the doubles. The tests then judge by what save returns or throws and by which
 * files lie in the folder. Server and folder go away by themselves when a test finishes.
 */
import { EventEmitter } from 'node:events'
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { createServer, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createDownloads, markAsDownloaded } from './downloads.ts'
import { createPlayedClock } from './played-clock.test-support.ts'

/** A download from a service that answers as told; the user takes what the dialog proposes, or another name. */
async function startDownload(answer: RequestListener, chosen?: string | null) {
  const folder = mkdtempSync(join(tmpdir(), 'downloads-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const asked = vi.fn(answer)
  const server = createServer(asked)
  // Port 0 lets the system pick a free one, which the address below reads back once the server
  // listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    // close() alone waits for open connections, and some tests leave a response unfinished on
    // purpose.
    server.closeAllConnections()
    server.close()
  })
  // Null cancels, a name lands in the temporary folder, and undefined accepts the proposed path,
  // which lies there too because getPath returns that folder.
  const showSaveDialog = vi.fn(async ({ defaultPath }: { defaultPath: string }) =>
    chosen === null
      ? { canceled: true, filePath: '' }
      : { canceled: false, filePath: chosen ? join(folder, chosen) : defaultPath },
  )
  const app = Object.assign(new EventEmitter(), { getPath: () => folder })
  const clock = createPlayedClock()
  // Reads the file at the moment of marking, so the recorded result shows how much had arrived by
  // then.
  const mark = vi.fn(async (path: string) => readFileSync(path, 'utf8'))
  const { saveDownload } = createDownloads({ app, dialog: { showSaveDialog } } as never, clock, mark)
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/file`
  // No window is passed, so the dialog gets its options as the first argument, where the double
  // expects them.
  const save = (name = 'Plan.pdf', url = address) => saveDownload(url, name, undefined)
  return { save, folder, asked, app, clock, mark, showSaveDialog, files: () => readdirSync(folder) }
}

// In the second case backslashes count as separators, which leaves "Who: me?.txt "; the colon and
// the question mark turn into underscores and the outer space is trimmed.
test.each([
  ['Plan.pdf', 'Plan.pdf'],
  ['../..\\a/b\\Who: me?.txt ', 'Who_ me_.txt'],
  // It would show as "Billexe.pdf".
  ['Bill\u202efdp.exe', 'Bill_fdp.exe'],
])('%j is saved as %j', async (name, saved) => {
  const { save, folder, files } = await startDownload((_, response) => response.end('the plan'))
  expect(await save(name)).toEqual({ name: saved })
  expect(files()).toEqual([saved])
  expect(readFileSync(join(folder, saved), 'utf8')).toBe('the plan')
})

test('the system learns that a file comes from the internet before anybody can open it', async () => {
  const { save, folder, mark } = await startDownload((_, response) => response.end('the plan'))
  await save()
  // The mark is set under the temporary name, so the file is marked before the rename gives it its
  // own.
  expect(mark).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/\.partial$/))
  await expect(mark.mock.results[0]?.value).resolves.toBe('the plan')

  const file = join(folder, 'Plan.pdf')
  // The platform is an argument, so both branches run on whichever system runs the tests.
  await markAsDownloaded(file, 'win32')
  expect(readFileSync(`${file}:Zone.Identifier`, 'utf8')).toBe('[ZoneTransfer]\r\nZoneId=3\r\n')
  const run = vi.fn(async () => '')
  // The tool is replaced here: what counts is the command line, whose time is in hexadecimal
  // seconds.
  await markAsDownloaded(file, 'darwin', run)
  const [program, args] = run.mock.calls[0] as unknown as [string, string[]]
  expect([program, ...args].join(' ')).toMatch(
    /^\/usr\/bin\/xattr -w com\.apple\.quarantine 0081;[\da-f]+;Tandelo; \/.*Plan\.pdf$/,
  )
})

test('the user chooses another name, or nothing at all', async () => {
  const renamed = await startDownload((_, response) => response.end('x'), 'Other.pdf')
  expect(await renamed.save()).toEqual({ name: 'Other.pdf' })
  const cancelled = await startDownload((_, response) => response.end('x'), null)
  expect(await cancelled.save()).toBeNull()
  // The dialog comes before the request, so cancelling costs the service nothing.
  expect(cancelled.asked).not.toHaveBeenCalled()
})

// An undefined address falls back to the local server, so those rows fail for their name alone.
// Plain http is accepted for local hosts only.
test.each([
  ['  ', undefined, 'Invalid file name'],
  ['..', undefined, 'Invalid file name'],
  ['a', 'http://example.com/a', 'Unsupported download URL'],
  ['a', 'file:///etc/passwd', 'Unsupported download URL'],
])('%j from %s opens no dialog', async (name, url, problem) => {
  const { save, showSaveDialog } = await startDownload(() => {})
  await expect(save(name, url)).rejects.toThrow(problem)
  expect(showSaveDialog).not.toHaveBeenCalled()
})

test.each<[string, RequestListener]>([
  ['a refusal', (_, response) => response.writeHead(404).end('Not here')],
  [
    'a connection that breaks',
    (_, response) => {
      // Breaking off in the callback lets "half" go out first, so the failure comes while the body
      // is read, when the partial file may already exist.
      response.write('half', () => response.destroy())
    },
  ],
])('%s leaves nothing behind', async (_, answer) => {
  const { save, files } = await startDownload(answer)
  await expect(save()).rejects.toThrow('Could not download this file. Please try again.')
  expect(files()).toEqual([])
})

test('a download may take its time as long as something comes', async () => {
  // Set once the request arrives; from then on the test decides when the service sends another
  // piece.
  let more = (_text: string) => {}
  const { save, clock, files, folder } = await startDownload((_, response) => {
    more = (text) => void response.write(text)
    more('1')
  })
  // The expectation is attached before the download fails, so the rejection has a handler from the
  // start.
  const saved = expect(save()).rejects.toThrow('Could not download this file.')
  const arrived = () => {
    const [partial] = files()
    return partial && readFileSync(join(folder, partial), 'utf8')
  }
  for (const text of ['1', '12', '123']) {
    // A piece restarts the wait before it is written, so once its text is in the file, time counts
    // from that piece. Three steps of 100,000 ms exceed the limit of 120,000 in total, but no
    // single pause does.
    await expect.poll(arrived).toBe(text)
    clock.pass(100_000)
    more(`${text.length + 1}`)
  }
  await expect.poll(arrived).toBe('1234')
  clock.pass(120_000)
  await saved
  expect(files()).toEqual([])
})

test('what is incomplete goes with the app', async () => {
  const { save, app, files } = await startDownload((_, response) => void response.write('half'))
  // The response stays open until the server is torn down, and the rejection that follows must not
  // count as unhandled.
  const saved = save().catch(() => {})
  await expect.poll(files).toEqual([expect.stringContaining('.partial')])
  // The handler deletes synchronously, so the folder can be checked on the next line.
  app.emit('will-quit')
  expect(files()).toEqual([])
  void saved
})
