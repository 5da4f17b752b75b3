import { expect, it, onTestFinished, vi } from 'vitest'
import { createDownload } from './download-file.ts'

/** The links that a download clicks; the test's browser follows none of them. */
function watchClicks() {
  const links: Record<string, unknown>[] = []
  const listening = new AbortController()
  onTestFinished(() => listening.abort())
  document.addEventListener(
    'click',
    (event) => {
      event.preventDefault()
      const { href, download, target, rel } = event.target as HTMLAnchorElement
      links.push({ href, download, target, rel })
    },
    listening,
  )
  return links
}

const localFile = URL.createObjectURL(new Blob(['notes']))
const remoteFile = 'https://files.example.com/notes.md'

it.each([
  ['in a browser', undefined, remoteFile, '_blank'],
  ['of the page itself', undefined, localFile, ''],
  ['of the page itself, in the desktop app', vi.fn(), localFile, ''],
])('lets the browser save a file %s', async (_, saveFile, address, target) => {
  const links = watchClicks()
  await createDownload(saveFile && { downloadFile: saveFile })(address, 'notes.md')
  expect(links).toEqual([{ href: address, download: 'notes.md', target, rel: 'noopener noreferrer' }])
  expect(document.querySelector('a')).toBeNull()
})

it('leaves all other files to the desktop app', async () => {
  const links = watchClicks()
  const saveFile = vi.fn(async () => null)
  expect(await createDownload({ downloadFile: saveFile })(remoteFile, 'notes.md')).toBeNull()
  expect(saveFile).toHaveBeenCalledWith(remoteFile, 'notes.md')
  expect(links).toEqual([])
})

it.each(['javascript:alert(1)', 'file:///etc/hosts', 'blob:https://example.com/1'])(
  'refuses %s',
  async (address) => {
    const links = watchClicks()
    await expect(createDownload(undefined)(address, 'notes.md')).rejects.toThrow('Invalid download URL.')
    expect(links).toEqual([])
  },
)
