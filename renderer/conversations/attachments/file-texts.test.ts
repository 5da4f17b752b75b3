import { expect, test } from 'vitest'
import { ApiRequestError } from '#renderer/data/client.ts'
import { deviceMemory } from '#renderer/data/device-memory.ts'
import { startWorkspace } from '#renderer/workspace.test-support.ts'
import { fileDraftKey, saveLeftFiles } from './file-texts.ts'

const changedElsewhere = new ApiRequestError('', { requestKey: '', attempt: 1, method: 'PATCH', status: 409 })

test('what was being written in files when the page went is saved at the next start, and stands there once', async () => {
  const left = { text: 'Plan soon', base: 'Plan', isLeft: true }
  const leave = (path: string, more = {}) =>
    deviceMemory(`unsaved:${fileDraftKey(path)}`).write({ ...left, ...more })
  leave('ada/kept.md')
  // Only the answer was lost, and a bot has written around it since.
  leave('ada/arrived.md', { sent: left.text })
  // Drafts are picked by the account's id in front of the path, so this one must not be sent.
  leave('bob/kept.md')

  const stored: Record<string, string> = { 'ada/kept.md': 'Plan', 'ada/arrived.md': 'Plan it soon' }
  const { answers, app } = startWorkspace()
  const address = `GET /files/download?preview=true&path=${encodeURIComponent('ada/arrived.md')}`
  answers[address] = () => ({ url: `data:text/markdown,${stored['ada/arrived.md']}` })
  const tried: string[] = []
  type Change = { path: string; content: string; expected_content: string }
  answers['PATCH /files/content'] = ({ path, content, expected_content }: Change) => {
    tried.push(path)
    // A write counts only if its writer knew the current text; otherwise it is refused as a
    // conflict, which leads to a read and a merge.
    if (stored[path] !== expected_content) return changedElsewhere
    stored[path] = content
  }
  saveLeftFiles(app)
  await expect.poll(() => tried).toHaveLength(3)
  expect(stored).toEqual({ 'ada/kept.md': 'Plan soon', 'ada/arrived.md': 'Plan it soon' })
})
