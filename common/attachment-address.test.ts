import { expect, it } from 'vitest'
import {
  attachmentId,
  attachmentManifest,
  attachmentResponse,
  attachmentUploadUrl,
} from './attachment-address.ts'

const id = '0F8FAD5B-d9cb-469f-a165-70867728950e'
const file = { name: 'Plan & budget.pdf', mimeType: '', size: 12, path: `user/${id}-Plan & budget.pdf` }

it('writes the address of a file and of its preview', () => {
  const query = '?name=Plan%20%26%20budget.pdf&size=12&mime=application%2Foctet-stream'
  expect(attachmentUploadUrl('http://up', 'a/b', file)).toBe(
    `http://up/v2/bots/a%2Fb/attachments/${id}${query}`,
  )
  expect(attachmentUploadUrl('http://up', 'b', file, true)).toContain(`${id}/preview?`)
})

it('takes the id from the service, the client or the path, and accepts only UUIDs', () => {
  const other = crypto.randomUUID()
  expect(attachmentId({ attachment_id: id, id: other })).toBe(id)
  expect(attachmentId({ id: other, path: file.path })).toBe(other)
  expect(attachmentId(file)).toBe(id)
  for (const wrong of [{}, { id: '../../settings' }, { path: `${id}/plan.pdf` }]) {
    expect(() => attachmentId(wrong)).toThrow('Invalid attachment ID')
  }
})

it('leaves local fields out of messages, and the upload state of a file the service does not know', () => {
  const local = { ...file, blob: new Blob(), status: 'uploading', upload_status: 'pending' as const }
  expect(attachmentManifest(local)).toEqual(file)
  expect(attachmentManifest({ ...local, attachment_id: id })).toEqual({
    ...file,
    attachment_id: id,
    upload_status: 'pending',
  })
})

it.each([
  [{ detail: 'Too large' }, 'Too large'],
  [{ detail: { reason: 1 } }, 'Upload failed'],
])('reads the refusal %j', async (body, message) => {
  await expect(attachmentResponse(Response.json(body, { status: 413 }))).rejects.toMatchObject({
    message,
    status: 413,
  })
})
