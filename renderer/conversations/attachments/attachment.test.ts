/*
 * Checks how loose file records become attachments, how those are titled, typed and measured for
 * display, and how a link in a message finds its way back to one of them. Nothing is rendered or
 * fetched: each case passes plain values to a function and compares the result. The link cases
 * share one list of attachments whose names hold characters that addresses treat specially.
 */
import { describe, expect, test } from 'vitest'
import { attachmentSubtitle, attachmentTitle, attachmentType, previewKind } from '#renderer/kit/file-types.ts'
import { attachmentForLink, attachmentFrom, attachmentUploading } from './attachment.ts'
import { chatImageSize } from './chat-image-size.ts'

const id = '0b9f2c1e-6a3d-4e55-9f0a-2f7f3f6f4d11'

test('reads every record of a file that the service writes', () => {
  // The record has no name, so the part after the last slash is taken, and the 36 characters of
  // the id go together with the hyphen behind them.
  const stored = attachmentFrom({ path: `ada/${id}-Plan.pdf`, bytes: 12, mime_type: 'application/pdf' })
  expect(stored).toMatchObject({ name: 'Plan.pdf', size: 12, mimeType: 'application/pdf' })
  // An empty path leaves no name at all, which is when the translated fallback steps in.
  expect(attachmentFrom({ path: '' })).toMatchObject({ name: 'File', size: 0, mimeType: '' })
})

test.each([
  ['clip.webm', '', 'video', 'Video'],
  ['voice', 'audio/webm', 'audio', 'Audio'],
  ['drawing.svg', 'image/svg+xml', 'image', 'Image'],
  ['notes.md', '', 'markdown', 'Markdown'],
  ['data.json', 'application/json', 'text', 'JSON'],
  ['report.docx', '', 'office', 'Document'],
  ['page.html', 'text/html', 'html', 'HTML / XML'],
  ['README', 'text/plain', 'text', 'Text'],
  ['disk.img', '', 'unknown', 'File'],
])('%s with the type "%s" is previewed as %s and called %s', (name, mimeType, kind, label) => {
  expect([previewKind({ name, mimeType }), attachmentType({ name, mimeType }).label]).toEqual([kind, label])
})

// Zero bytes still read as 1 KB, while an undefined size drops that part altogether.
test.each([
  ['a.txt', 0, 'TXT · 1 KB'],
  ['a.txt', 1536, 'TXT · 1.5 KB'],
  ['a.txt', 1_048_576, 'TXT · 1.0 MB'],
  ['README', undefined, 'File'],
  ['archive.', 2048, 'File · 2 KB'],
])('%s of %s bytes is described as "%s"', (name, size, subtitle) => {
  expect(attachmentSubtitle({ name, size })).toBe(subtitle)
})

test('a title leaves out the extension, unless it is all there is', () => {
  const titles = ['Plan v1.2.pdf', '.env', 'archive.', 'README'].map(attachmentTitle)
  expect(titles).toEqual(['Plan v1.2', '.env', 'archive.', 'README'])
})

describe('a link in a message', () => {
  const storage = 'https://files.example.com/storage/v1/object/sign/attachments'
  const names = ['report.pdf', 'Invoice #12.pdf', 'what?.pdf', '50% off.pdf']
  const items = names.map((name) => ({ ...attachmentFrom({ path: `ada/${name}` }), workspace: `/w/${name}` }))

  test.each(names)('finds %s by its signed address, its path and its workspace', (name) => {
    // "Invoice #12.pdf" becomes "Invoice%20%2312.pdf" here. The token after the question mark
    // holds an escape too, and must play no part in the match.
    const encoded = encodeURIComponent(name)
    const links = [`${storage}/ada/${encoded}?token=a%2Fb`, `ada/${encoded}`, `/w/${encoded}`]
    expect(links.map((link) => attachmentForLink(link, items)?.name)).toEqual([name, name, name])
  })

  // In order: an address outside the storage path, an escape that breaks off, a bare "%" that
  // can't be decoded, and no link at all.
  test.each(['https://example.com/ada/report.pdf', `${storage}/ada/%E0%A4%A`, 'ada/50% off.pdf', ''])(
    'finds nothing by %s',
    (link) => {
      expect(attachmentForLink(link, items)).toBeUndefined()
    },
  )
})

test('a photo counts as sent once its bot can see it', () => {
  const photo = { ...attachmentFrom({ path: 'ada/a.jpg' }), upload_status: 'pending' as const }
  expect(attachmentUploading(photo)).toBe(true)
  expect(attachmentUploading({ ...photo, vision_ready: true, client_prepared: true })).toBe(false)
})

// 4000 × 1000 is first cut to 2000 × 1000, twice as wide as high, then scaled by 0.16 to 320 ×
// 160. Small photos are not enlarged, and unusable measures get the box for unknown ones.
test.each([
  [4000, 1000, 320, 160],
  [1000, 4000, 280, 380],
  [100, 80, 100, 80],
  [0, Number.NaN, 240, 300],
])('a photo of %s × %s is shown at %s × %s', (width, height, shownWidth, shownHeight) => {
  const shown = chatImageSize(width, height)
  expect([Math.round(shown.width), Math.round(shown.height)]).toEqual([shownWidth, shownHeight])
})
