/*
 * Drives the real upload over HTTP against a local service, with the credentials and the media
 * preparation mocked. `startUpload` makes one folder and one recording id, and repeated calls of
 * `upload` work on both, so a later call meets what an earlier one left on disk and in the
 * service. `service.next` arranges how a coming request goes wrong; `sent` then counts the
 * transfers and `arrived` downloads the result for comparison.
 */
import { randomBytes, randomUUID } from 'node:crypto'
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { mediaOf } from '#local/service/recording-media.ts'
import { startLocalService } from '#local/service/service.ts'
import { createSyncRecording } from './sync-recording.ts'

/**
 * The expected counts rest on this size: 2 × 8,388,608 + 1 = 16,777,217 bytes make three parts,
 * the last a single byte.
 */
const partSize = 8 * 1024 * 1024
const interrupted = 'Upload interrupted. Open the meeting and retry the upload.'

/** A recording of two parts and one byte, whose media are prepared, and the real upload to a local service. */
async function startUpload({ picture = false } = {}) {
  const service = await startLocalService({ port: 0, botPace: 0, print: () => {} })
  const directory = await mkdtemp(join(tmpdir(), 'upload-'))
  onTestFinished(async () => {
    await service.close()
    await rm(directory, { recursive: true, force: true })
  })
  const { access_token, user } = service.signIn('mira@example.com')
  const id = randomUUID()
  const manifest = { id, owner: user.id, titleSource: 'call', startedAt: new Date().toISOString() }
  const sound = randomBytes(2 * partSize + 1)
  await writeFile(join(directory, 'manifest.json'), JSON.stringify(manifest))
  await writeFile(join(directory, 'audio.m4a'), sound)
  if (picture) await writeFile(join(directory, 'playback.mp4'), 'picture')

  const credentials = vi.fn(async (_owner: string, _refresh: boolean) => access_token)
  const prepare = vi.fn(async () => {})
  const sync = createSyncRecording({ encoder: 'ffmpeg', prepare })
  const upload = (signal = new AbortController().signal) => {
    const recording = { id, title: 'Budget', retry: false }
    return sync(directory, recording, { apiUrl: service.apiUrl, credentials, signal })
  }
  // Asks for the links with the user's token, then fetches the media without it. With no picture,
  // `picture` is whatever empty value the service gave for `video`, so those tests compare
  // `isWhole` alone.
  async function arrived() {
    const headers = { Authorization: `Bearer ${access_token}` }
    const playback = await fetch(`${service.apiUrl}/recordings/${id}/playback`, { headers })
    const { audio, video } = await playback.json()
    const bytes = Buffer.from(await (await fetch(audio)).arrayBuffer())
    return { isWhole: bytes.equals(sound), picture: video && (await (await fetch(video)).text()) }
  }
  const sent = () => service.requests().filter(({ method }) => method === 'PUT').length
  return { service, directory, id, credentials, prepare, upload, arrived, sent }
}

test('a recording arrives whole, with its picture, and once', async () => {
  const { service, upload, arrived, sent, credentials } = await startUpload({ picture: true })
  // The refused token leads to one call with `refresh` set, after which the upload carries on.
  service.next('GET /recording-preferences', { status: 401 })
  await upload()
  expect(await arrived()).toEqual({ isWhole: true, picture: 'picture' })
  expect(credentials.mock.calls.filter(([, refresh]) => refresh)).toHaveLength(1)
  // Three parts of sound and the picture make 4 transfers; a second upload must add none.
  await upload()
  expect(sent()).toBe(4)
})

test('an upload goes on where it was broken off, whichever answer was lost', async () => {
  const { service, upload, arrived, sent } = await startUpload()
  for (const [step, drop] of [
    ['POST /recordings', 'answer'],
    ['POST /recordings/:id/manifest', 'request'],
    ['PUT /storage/v1/object/sign/recordings/:owner/:id/audio/1', 'answer'],
    ['POST /recordings/:id/finalize', 'answer'],
  ] as const) {
    service.next(step, { drop })
    await expect(upload()).rejects.toMatchObject({ message: interrupted, isOutage: true })
  }
  // The fifth call finishes. Three parts and one repeat make 4, so the failed rounds resent
  // nothing else.
  await upload()
  expect(await arrived()).toMatchObject({ isWhole: true })
  // One part came twice, and was refused as known.
  expect(sent()).toBe(4)
})

test('a recording leaves a disk that is too full to note what has arrived', async () => {
  const { directory, upload, arrived } = await startUpload()
  // A directory under the name of the temporary file makes writing that file fail, much as a full
  // disk would.
  await mkdir(join(directory, 'cloud-upload-device.json.tmp'))
  await upload()
  expect(await arrived()).toMatchObject({ isWhole: true })
})

test('what the service has lost is sent anew, although it was noted as arrived', async () => {
  const { service, upload, arrived, sent } = await startUpload()
  service.next('POST /recordings/:id/finalize', { status: 503, body: {} })
  // It may pass by itself, as when nobody answers.
  await expect(upload()).rejects.toMatchObject({ isOutage: true })
  // Wipes the service's media while the folder still notes them as arrived. The next call
  // therefore sends no part and is told that some are missing; the one after sends all three
  // again, 3 + 3 = 6.
  for (const recordings of service.world.accounts.values()) mediaOf(recordings).clear()
  await expect(upload()).rejects.toThrow('Parts of this recording are missing.')
  await upload()
  expect(await arrived()).toMatchObject({ isWhole: true })
  expect(sent()).toBe(6)
})

test.each([
  ['{"slides":2}', { slides: 2 }],
  ['{"slid', undefined],
])('what was seen on the screen goes along unless it is torn: %s', async (evidence, told) => {
  const { service, directory, upload } = await startUpload()
  await writeFile(join(directory, 'screen-evidence.json'), evidence)
  await upload()
  const { screen_evidence } = Object(service.requests()[0]?.body)
  expect(screen_evidence).toEqual(told)
})

test('nothing more is sent of a recording that its user throws away', async () => {
  const { service, upload, prepare } = await startUpload()
  const unwanted = new AbortController()
  // Aborts in the midst of the preparation, when two requests have gone out; the count shows that
  // none follows.
  prepare.mockImplementation(async () => unwanted.abort())
  await expect(upload(unwanted.signal)).rejects.toThrow('aborted')
  expect(service.requests()).toHaveLength(2)
})

test('a transfer that hangs ends with the wish for its recording', async () => {
  const { service, upload, sent } = await startUpload()
  service.next('PUT /storage/v1/object/sign/recordings/:owner/:id/audio/0', { silence: 'request' })
  const unwanted = new AbortController()
  const uploaded = upload(unwanted.signal)
  // Waiting for the transfer to begin matters: an earlier abort could end the upload before the
  // part hangs.
  await expect.poll(sent).toBe(1)
  unwanted.abort()
  await expect(uploaded).rejects.toThrow(interrupted)
})

// Words from the service are passed on when `detail` is a string or a failed recording brings an
// `error`. A list of field errors gives the general sentence, and unreadable answers or a refused
// part count as interruptions.
test.each([
  ['a refused session', 'POST /recordings', { status: 401 }, 'Sign in to continue'],
  [
    'a refusal in words',
    'POST /recordings',
    { status: 422, body: { detail: 'No room left.' } },
    'No room left.',
  ],
  [
    'a refusal without words',
    'POST /recordings',
    { status: 422, body: { detail: [{ msg: 'Field required' }] } },
    'Recording upload failed. Local files retained.',
  ],
  ['an empty answer', 'POST /recordings', { body: {} }, interrupted],
  ['a web page', 'POST /recordings', { body: '<html>' }, interrupted],
  [
    'a refused part',
    'PUT /storage/v1/object/sign/recordings/:owner/:id/audio/0',
    { status: 500 },
    interrupted,
  ],
  ['a failed recording', 'POST /recordings', { body: { status: 'failed', error: 'No sound.' } }, 'No sound.'],
  [
    'a meeting that the service records itself',
    'POST /recordings',
    { body: { status: 'capturing' } },
    'Recording needs attention. Local files retained.',
  ],
])('%s is told in words', async (_, step, answer, message) => {
  const { service, upload } = await startUpload()
  // A single 401 would be healed by a refreshed token, as in the first test, so the answer has to
  // hold for a second try.
  service.next(step, answer, 2)
  await expect(upload()).rejects.toThrow(message)
})
