/*
 * Tests the store of attached files without a page, with an upload function that each test can
 * replace. Adding a file starts its upload in the background, so a test polls for 'ready' or
 * 'error' before it goes on.
 */
import { expect, test, vi } from 'vitest'
import { createAttachmentDrafts } from './attachment-drafts.ts'

/**
 * Read from the function's parameters, as the module exports no type for them.
 */
type Options = Parameters<typeof createAttachmentDrafts>[0]

const textFile = (name = 'Plan.txt') => new File(['text'], name, { type: 'text/plain' })

/**
 * An owner is needed, because without one add does nothing.
 */
function setUp(services: Partial<Options> = {}) {
  return createAttachmentDrafts({
    owner: 'ada',
    // The address contains the bot, so a test can see for whom a file was uploaded.
    upload: async (bot, file) => ({ attachment_id: file.id, workspace: `/w/ada/bots/${bot}/${file.name}` }),
    ...services,
  })
}

test('a message takes its files along as they were when they were attached, and copies as files of their own', async () => {
  const { add, filesOf, filesToSend } = setUp()
  const file = textFile()
  add('rosa', [file], 'library')
  await expect.poll(() => filesOf('library')[0]?.status).toBe('ready')
  // For rosa, who has the upload, the file goes as it is. For otto a new draft is made, with
  // another path and no workspace.
  const [own, copy] = ['rosa', 'otto'].map((bot) => filesToSend('library', bot)[0])
  expect(own).toMatchObject({ name: 'Plan.txt', workspace: '/w/ada/bots/rosa/Plan.txt' })
  expect(copy).toMatchObject({ name: 'Plan.txt', workspace: undefined })
  expect(copy?.path).not.toBe(own?.path)
  for (const sent of [own, copy]) {
    expect(sent?.blob).not.toBe(file)
    expect(await sent?.blob?.text()).toBe('text')
  }
})

test('a file that has gone from the disk since it was attached still goes to another bot', async () => {
  const { add, filesOf, readdress } = setUp()
  const file = textFile()
  add('rosa', [file], 'library')
  await expect.poll(() => filesOf('library')[0]?.status).toBe('ready')
  // From here on reading the file fails, so readdress can succeed only with the bytes kept at the
  // first upload.
  file.arrayBuffer = () => Promise.reject(new DOMException('Gone', 'NotFoundError'))
  readdress('library', 'otto')
  await expect
    .poll(() => filesOf('library'))
    .toMatchObject([{ bot: 'otto', status: 'ready', workspace: '/w/ada/bots/otto/Plan.txt' }])
})

test('a file whose upload failed is ready once the queue has brought it to the service', async () => {
  const { add, markStored, filesOf } = setUp({ upload: () => Promise.reject(new Error('Upload failed')) })
  add('rosa', [textFile()])
  await expect.poll(() => filesOf('rosa')[0]?.status).toBe('error')
  // Filed under rosa, the key that add takes when none is given.
  markStored(filesOf('rosa')[0]?.id ?? '', { workspace: '/w/plan' })
  expect(filesOf('rosa')).toMatchObject([{ status: 'ready', error: undefined, workspace: '/w/plan' }])
})

test('a failed upload can be tried again', async () => {
  const upload = vi
    .fn<Options['upload']>()
    .mockRejectedValueOnce(new Error('Upload failed'))
    .mockResolvedValue({})
  const { add, retryFile, filesOf } = setUp({ upload })
  add('rosa', [textFile()])
  await expect.poll(() => filesOf('rosa')[0]).toMatchObject({ status: 'error', error: 'Upload failed' })
  const [failed] = filesOf('rosa')
  // Works because the failed upload has cleared its task; while one is running, a retry does
  // nothing.
  if (failed) retryFile(failed)
  await expect.poll(() => filesOf('rosa')[0]).toMatchObject({ status: 'ready', error: undefined })
})
