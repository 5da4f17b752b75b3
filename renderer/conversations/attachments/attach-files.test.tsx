/// <reference types="@vitest/browser-playwright" />
import { beforeEach, expect, test, vi } from 'vitest'
import { cdp, page, server, userEvent } from 'vitest/browser'
import '#renderer/styles/layers.css'
import { mount } from '#renderer/mount.test-support.ts'
import { AppFileDrop } from './app-file-drop.tsx'
import { ComposerAttachments } from './composer-attachments.tsx'

const onFiles = vi.fn<(files: File[]) => void>()
const received = () => onFiles.mock.calls.map(([files]) => files.map(({ name }) => name))

beforeEach(async () => {
  onFiles.mockClear()
  await page.viewport(1000, 700)
})

/** Drags this computer's own files over the page, as its file manager would. */
async function drag(
  type: 'dragEnter' | 'dragOver' | 'drop' | 'dragCancel',
  x = 300,
  y = 300,
  names = ['package.json'],
) {
  const frame = window.frameElement?.getBoundingClientRect()
  const files = names.map((name) => `${server.config.root}/${name}`)
  const items = names.length ? [] : [{ mimeType: 'text/plain', data: 'words' }]
  await cdp().send('Input.dispatchDragEvent', {
    type,
    x: x + (frame?.x ?? 0),
    y: y + (frame?.y ?? 0),
    data: { items, files, dragOperationsMask: 1 },
  })
}

const overlay = page.getByText('Drop files here to add to chat')

test('files can be dropped anywhere while a conversation is open', async () => {
  const { render } = mount(<AppFileDrop target="rosa" onFiles={onFiles} />)
  const nested = document.body.appendChild(document.createElement('div'))
  nested.innerHTML = '<p>One</p><p>Two</p>'
  await drag('dragEnter', 20, 10)
  await drag('dragOver', 20, 30)
  await drag('dragOver', 300, 300)
  await expect.element(overlay).toBeVisible()
  await drag('drop')
  await expect.poll(received).toEqual([['package.json']])
  await expect.element(overlay).not.toBeInTheDocument()

  await drag('dragEnter', 20, 10, [])
  await drag('dragOver', 20, 30, [])
  await expect.element(overlay).not.toBeInTheDocument()
  await drag('dragCancel')

  nested.addEventListener('drop', (event) => event.preventDefault())
  await drag('dragEnter', 20, 20)
  await drag('dragOver', 20, 20)
  await drag('drop', 20, 20)
  render(<AppFileDrop target={null} onFiles={onFiles} />)
  await drag('dragEnter')
  await drag('dragOver')
  await expect.element(overlay).not.toBeInTheDocument()
  await drag('drop')
  nested.remove()
  expect(received()).toHaveLength(1)
})

test('the same file can be attached twice in a row', async () => {
  mount(<ComposerAttachments onFiles={onFiles} />)
  const file = new File(['text'], 'Plan.txt')
  for (let times = 0; times < 2; times += 1) {
    await userEvent.upload(page.getByLabelText('Choose attachment files'), file)
  }
  expect(received()).toEqual([['Plan.txt'], ['Plan.txt']])
})

test('a phone asks where the files come from', async () => {
  await page.viewport(390, 700)
  const { place } = mount(<ComposerAttachments onFiles={onFiles} />)
  place.style.cssText = 'position: fixed; right: 0; bottom: 0'
  const opened = vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(() => {})
  const button = page.getByRole('button', { name: 'Attach files' })
  await button.click()
  const { offsetLeft, offsetWidth } = page.getByRole('menu').element() as HTMLElement
  expect([offsetLeft, offsetWidth]).toEqual([128, 250])
  page.getByRole('menuitem', { name: 'Attach Image' }).element().focus()
  await userEvent.keyboard('{ArrowUp}{ArrowUp}{Enter}')
  expect(opened.mock.contexts).toEqual([page.getByLabelText('Take attachment photo').element()])
  opened.mockRestore()

  await button.click()
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
  expect(document.activeElement).toBe(button.element())
})
