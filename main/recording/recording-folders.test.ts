import { mkdir, mkdtemp, readdir, rm, stat, utimes, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createRecordingFolders } from './recording-folders.ts'

const disk = vi.hoisted(() => ({ isFull: false, held: '', refusals: 0 }))

/** A full disk takes no file until one is deleted. A held file stays when its folder is to go, and only that one. */
vi.mock('node:fs/promises', async (importOriginal) => {
  const real = await importOriginal<typeof import('node:fs/promises')>()
  return {
    ...real,
    async writeFile(...args: Parameters<typeof real.writeFile>) {
      if (disk.isFull) throw Object.assign(new Error('No space left on device'), { code: 'ENOSPC' })
      await real.writeFile(...args)
    },
    async rm(...args: Parameters<typeof real.rm>) {
      if (disk.held) {
        const path = String(args[0])
        const names = path.endsWith(disk.held) ? [] : await real.readdir(path)
        for (const name of names) if (name !== disk.held) await real.rm(join(path, name))
        disk.refusals += 1
        throw Object.assign(new Error('Another program has it open'), { code: 'EBUSY' })
      }
      await real.rm(...args)
      disk.isFull = false
    },
  }
})

const now = Date.parse('2026-05-04T09:00:00Z')
const id = '0b6e7a52-0000-4000-8000-000000000001'
const manifest = {
  id,
  owner: 'mira',
  title: 'Budget',
  titleSource: 'call',
  startedAt: '2026-05-04T08:00:00.000Z',
}
const listed = { id, title: 'Budget', started_at: manifest.startedAt }

async function createStore({ forget = async () => {} }: { forget?: () => Promise<void> } = {}) {
  const root = join(await mkdtemp(join(tmpdir(), 'recordings-')), 'recordings')
  onTestFinished(() => rm(join(root, '..'), { recursive: true, force: true }))
  const folders = createRecordingFolders({ root, now: () => now, sync: async () => {}, forget })
  return { root, folders }
}

test.each([
  ['waits for its upload', { 'system.m4a': 'sound' }, [listed], true],
  [
    'has no title',
    { 'manifest.json': { ...manifest, title: '' } },
    [{ ...listed, title: 'Meeting recording' }],
    true,
  ],
  [
    'belongs to somebody else',
    { 'manifest.json': { ...manifest, owner: 'ben' }, 'countdown.json': {} },
    [],
    true,
  ],
  ['was never confirmed', { 'countdown.json': {} }, [], false],
  ['was uploaded', { 'uploaded.json': { id }, 'failure.json': { error: 'No network' } }, [], true],
  [
    'was half thrown away',
    { 'canceled.json': {}, 'manifest.json': undefined, 'system.m4a': 'sound' },
    [],
    false,
  ],
  ['has a damaged mark', { 'failure.json': '{"error":' }, [listed], true],
  ['has a damaged manifest', { 'manifest.json': '{"id":' }, [], true],
])('a recording that %s, found on this computer', async (_, files, pending, stays) => {
  const { root, folders } = await createStore()
  await mkdir(join(root, id), { recursive: true })
  await mkdir(join(root, 'not a recording'))
  for (const [name, content] of Object.entries({ 'manifest.json': manifest, ...files }))
    if (content)
      await writeFile(join(root, id, name), typeof content === 'string' ? content : JSON.stringify(content))
  expect(await folders.pending('mira')).toEqual(pending)
  expect((await readdir(root)).includes(id)).toBe(stays)
})

test('a recording is for its user alone, and counts once it is confirmed', async () => {
  const { root, folders } = await createStore()
  expect(await folders.pending('mira')).toEqual([])
  await folders.prepareCountdown(id, true)
  await folders.writeManifest({ ...manifest, titleSource: 'call' })
  await expect(folders.writeManifest({ ...manifest, titleSource: 'call', title: 'Other' })).rejects.toThrow(
    'EEXIST',
  )
  const mode = async (path: string) => ((await stat(join(root, path))).mode & 0o777).toString(8)
  expect([await mode(id), await mode(join(id, 'manifest.json'))]).toEqual(['700', '600'])

  expect(await folders.pending('mira')).toEqual([])
  const upload = { id, title: 'Budget', retry: false }
  await expect(folders.upload(upload, async () => {})).rejects.toThrow('Countdown recording is not confirmed')
  await folders.confirmCountdown(id)
  await folders.failed(id, 'Sign in to continue', { authRequired: true })
  expect(await folders.pending('mira')).toEqual([
    {
      ...listed,
      error: 'Sign in to continue',
      authRequired: true,
      isOutage: false,
      failureAt: new Date(now).toISOString(),
    },
  ])
  folders.captureEnded()
  await expect(folders.confirmCountdown(id)).rejects.toThrow('Recording changed')
  await folders.cancel(id)
  await folders.cancel(id)
  await expect.poll(() => readdir(root)).toEqual([])
  expect(() => folders.directory(`../${id}`)).toThrow('Invalid meeting ID')
})

test('a recording that is thrown away during an outage is gone here, and on the service later', async () => {
  const forget = vi.fn().mockRejectedValueOnce(new Error('No network')).mockResolvedValue(undefined)
  const { root, folders } = await createStore({ forget })
  await folders.prepareCountdown(id, false)
  await folders.writeManifest({ ...manifest, titleSource: 'call' })
  await writeFile(join(root, id, 'system.m4a'), 'sound')
  await folders.cancel(id)
  await expect.poll(() => forget.mock.settledResults[0]?.type).toBe('rejected')
  expect((await readdir(join(root, id))).toSorted()).toEqual(['canceled.json', 'manifest.json'])
  expect(await folders.pending('ben')).toEqual([])
  expect(forget).toHaveBeenCalledTimes(1)
  expect(await folders.pending('mira')).toEqual([])
  await expect.poll(() => readdir(root)).toEqual([])
  expect(forget.mock.calls).toEqual([
    [id, 'mira'],
    [id, 'mira'],
  ])
})

test('a full disk keeps nobody from throwing recordings away', async () => {
  const forget = vi.fn().mockRejectedValueOnce(new Error('No network'))
  const { root, folders } = await createStore({ forget })
  await folders.prepareCountdown(id, false)
  await folders.writeManifest({ ...manifest, titleSource: 'call' })
  await writeFile(join(root, id, 'system.m4a'), 'sound')
  disk.isFull = true
  await folders.unwanted(id)
  await folders.cancel(id)
  await expect.poll(() => forget.mock.settledResults[0]?.type).toBe('rejected')
  // The sound has made room for the mark.
  expect((await readdir(join(root, id))).toSorted()).toEqual(['canceled.json', 'manifest.json'])
  expect(await folders.pending('mira')).toEqual([])
  await expect.poll(() => readdir(root)).toEqual([])
})

test('what was thrown away doesn’t come back when another program has one of its files open', async () => {
  const { root, folders } = await createStore()
  await folders.prepareCountdown(id, false)
  await folders.writeManifest({ ...manifest, titleSource: 'call' })
  disk.held = 'manifest.json'
  onTestFinished(() => {
    disk.held = ''
  })
  await folders.cancel(id)
  await expect.poll(() => disk.refusals).toBe(1)
  expect(await folders.pending('mira')).toEqual([])
  disk.held = ''
  await folders.pending('mira')
  await expect.poll(() => readdir(root)).toEqual([])
})

test('what is thrown away while it is captured or sent stays until that has ended', async () => {
  const forget = vi.fn(async () => {})
  const { root, folders } = await createStore({ forget })
  await folders.prepareCountdown(id, false)
  await folders.writeManifest({ ...manifest, titleSource: 'call' })
  await folders.discard(id)
  expect(await folders.pending('mira')).toEqual([])
  await folders.cancel(id)
  await expect.poll(() => readdir(root)).toEqual([])
  expect(forget).toHaveBeenCalledTimes(1)
})

test('what live transcription kept goes after a week', async () => {
  const { root, folders } = await createStore()
  await folders.prepareCountdown(id, false)
  await folders.writeManifest({ ...manifest, titleSource: 'call' })
  const files = ['live-transcript.jsonl', 'live-sources.bin', 'live.pcm']
  for (const name of files) await writeFile(join(root, id, name), '')
  async function left() {
    await folders.pending('mira')
    return (await readdir(join(root, id))).filter((name) => files.includes(name))
  }
  const age = (name: string, days: number) => utimes(join(root, id, name), 0, now / 1000 - days * 86_400)
  await age('live-transcript.jsonl', 6)
  await age('live-sources.bin', 6)
  expect(await left()).toHaveLength(3)
  await age('live-transcript.jsonl', 8)
  expect(await left()).toEqual(['live.pcm'])
})
