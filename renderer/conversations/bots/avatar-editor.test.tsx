/*
 * Tests how an avatar is made from a file and how the two editors, for wide screens and for the
 * phone, store it or ask for one to be generated. The editors run in a real browser page against
 * the service that `signInPage` provides, which logs requests and can be told to refuse or hold
 * the next one. Such an answer has to be arranged before the action that sends the request. One
 * bot and two mock callbacks are shared by the tests and set up afresh before each.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { Bot } from '#common/records/bot.ts'
import { Toaster } from '#renderer/kit/toaster.tsx'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'
import '#renderer/styles/layers.css'
import { avatarCrop, avatarImage, avatarInputLimit } from './avatar-image.ts'
import { makeBot, storeBots } from './bots.test-support.tsx'

const { service } = await signInPage()
/**
 * Imported dynamically because static imports are hoisted: these modules would otherwise be
 * evaluated before the page is signed in.
 */
const { account } = await import('#renderer/data/account.ts')
const { api } = account()
const { AvatarEditor } = await import('./avatar-editor.tsx')
const { MobileAvatarEditor } = await import('./mobile-avatar-editor.tsx')

const bot = makeBot('Ann')
const onChanged = vi.fn()
const onSent = vi.fn()
/**
 * Asks the service rather than the component, so it proves that the picture was stored and not
 * merely shown.
 */
const storedPicture = async () => (await api<Bot[]>('/bots'))[0]?.avatar

// Several tests count calls, so calls left over from an earlier test would break them.
beforeEach(async () => {
  onChanged.mockReset()
  onSent.mockReset()
  await storeBots(api, [bot])
})

/** A picture whose left third is red, whose middle is green and whose right third is blue. */
async function flag(type = 'image/jpeg') {
  // Each stripe is 100 pixels wide and the picture 100 high, so a centred square crop runs from
  // 100 to 200 and holds green alone. Quality 1 keeps the colours of a JPEG from straying far.
  const canvas = new OffscreenCanvas(300, 100)
  const context = canvas.getContext('2d')
  for (const [index, color] of ['red', 'lime', 'blue'].entries()) {
    if (context) context.fillStyle = color
    context?.fillRect(index * 100, 0, 100, 100)
  }
  return new File([await canvas.convertToBlob({ type, quality: 1 })], 'flag', { type })
}

describe('the picture made of a file', () => {
  // The side is the shorter edge, and half of what is left over is cut off before it: (1000 - 600)
  // / 2 = 200. Odd remainders round down, so 0.5 becomes 0 and 1.5 becomes 1.
  test.each([
    [1000, 600, { left: 200, top: 0, side: 600 }],
    [601, 600, { left: 0, top: 0, side: 600 }],
    [10, 13, { left: 0, top: 1, side: 10 }],
  ])('%i × %i is cropped to its middle', (width, height, crop) => {
    expect(avatarCrop(width, height)).toEqual(crop)
  })

  test('is a small square PNG of the middle', async () => {
    const image = new Image()
    image.src = await avatarImage(await flag())
    await image.decode()
    expect(image.src).toMatch(/^data:image\/png;base64,/)
    expect([image.naturalWidth, image.naturalHeight]).toEqual([256, 256])
    const context = new OffscreenCanvas(256, 256).getContext('2d')
    context?.drawImage(image, 0, 0)
    // Points four pixels inside the left and right edges: a crop that is off centre would bring in
    // red or blue there, while blending at the very edge is left out.
    for (const x of [4, 251]) {
      // The defaults are values that fail the checks below, so a missing canvas context can't pass
      // as green.
      const [red = 255, green = 0, blue = 255] = context?.getImageData(x, 128, 1, 1).data ?? []
      expect(green).toBeGreaterThan(200)
      expect(Math.max(red, blue)).toBeLessThan(60)
    }
  })

  // One byte over the limit is refused for its size. A file of exactly the limit gets past that
  // check and fails later, since zero bytes are no image. The expected reason may be just a part
  // of the message.
  test.each([
    [new File(['<svg/>'], 'a', { type: 'image/svg+xml' }), 'Choose a PNG, JPEG, WebP, or GIF image.'],
    [new File([new Uint8Array(avatarInputLimit + 1)], 'a', { type: 'image/png' }), 'smaller than 10 MB'],
    [new File([new Uint8Array(avatarInputLimit)], 'a', { type: 'image/png' }), 'Could not read this image.'],
    [new File(['no image'], 'a', { type: 'image/png' }), 'Could not read this image.'],
  ])('is refused: %#', async (file, reason) => {
    await expect(avatarImage(file)).rejects.toThrow(reason)
  })
})

describe('on a wide screen', () => {
  const open = () => userEvent.click(page.getByRole('button', { name: 'Edit Bot avatar' }))

  test('an image that is pasted or dropped is stored, and reaches nobody else', async () => {
    // Listens on the window, where an event arrives unless something on its way up stops it.
    const outside = vi.fn()
    for (const type of ['paste', 'drop']) window.addEventListener(type, outside)
    mount(<AvatarEditor bot={bot} onChanged={onChanged} onSent={onSent} />)
    await open()
    await userEvent.click(page.getByRole('tab', { name: 'Upload' }))
    const area = page.getByRole('group', { name: 'Upload avatar image' }).element()
    // Serves both kinds of event: a ClipboardEvent takes `clipboardData` and a DragEvent takes
    // `dataTransfer`, each ignoring the other. Without `bubbles` nothing could reach the window,
    // and the test would prove nothing.
    const carry = (fill: (data: DataTransfer) => void) => {
      const data = new DataTransfer()
      fill(data)
      return { bubbles: true, cancelable: true, clipboardData: data, dataTransfer: data }
    }

    area.dispatchEvent(
      new ClipboardEvent(
        'paste',
        carry((data) => data.setData('text/plain', 'words')),
      ),
    )
    // Pasted words are not the editor's business and pass through. This one call also shows that
    // the listener works; the count must still be one after the picture has been pasted and
    // dropped.
    expect(outside).toHaveBeenCalledOnce()
    const picture = await flag('image/png')
    area.dispatchEvent(
      new ClipboardEvent(
        'paste',
        carry((data) => data.items.add(picture)),
      ),
    )
    await expect.poll(() => onChanged).toHaveBeenCalledOnce()
    expect(await storedPicture()).toMatch(/^data:image\/png/)
    // The panel closes by itself after storing, so it has to be opened again for the drop.
    await expect.poll(() => document.querySelector('.panel')).toBeNull()

    await open()
    const drop = carry((data) => data.items.add(picture))
    page
      .getByRole('group', { name: 'Upload avatar image' })
      .element()
      .dispatchEvent(new DragEvent('drop', drop))
    await expect.poll(() => onChanged).toHaveBeenCalledTimes(2)
    expect(outside).toHaveBeenCalledOnce()
    for (const type of ['paste', 'drop']) window.removeEventListener(type, outside)
  })

  test('Escape closes the panel only', async () => {
    const shortcut = vi.fn()
    window.addEventListener('keydown', shortcut)
    mount(<AvatarEditor bot={bot} onChanged={onChanged} onSent={onSent} />)
    await open()
    // Focus starts in the description field and must return to the button that opened the panel,
    // or keyboard users would lose their place.
    expect(document.activeElement).toBe(page.getByLabelText('Describe your avatar').element())
    await userEvent.keyboard('{Escape}')
    expect(document.querySelector('.panel')).toBeNull()
    expect(document.activeElement?.getAttribute('aria-label')).toBe('Edit Bot avatar')
    expect(shortcut).not.toHaveBeenCalled()
    window.removeEventListener('keydown', shortcut)
  })
})

describe('on the phone', () => {
  // The service's log includes requests that it refused, so a repeated one appears twice.
  const sent = async () =>
    (await service.requests())
      .filter(({ method, path }) => method === 'POST' && path.endsWith('/messages'))
      .map(({ body }) => body as { content: string; request_id: string })

  async function ask() {
    await userEvent.click(page.getByRole('button', { name: 'Edit Bot avatar' }))
    await userEvent.click(page.getByRole('menuitem', { name: 'Generate' }))
    // The spaces around the words are deliberate: the content checked in the next test has none at
    // its end and just one before "a".
    await userEvent.fill(page.getByLabelText('Describe your avatar'), ' a fox ')
    await userEvent.click(page.getByRole('button', { name: 'Generate', exact: true }))
  }

  test('a request that failed goes out again as the same one', async () => {
    mount(<MobileAvatarEditor bot={bot} onChanged={onChanged} onSent={onSent} />)
    await service.next('POST /bots/:bot/messages', { status: 422, body: { detail: 'Try later' } })
    await ask()
    await expect.element(page.getByRole('alert')).toBeVisible()
    await userEvent.click(page.getByRole('button', { name: 'Generate', exact: true }))
    // True is expected here, where the dialog was open until the answer came; the next test leaves
    // it first and expects false.
    await expect.poll(() => onSent).toHaveBeenCalledWith(true)
    const [first, second] = await sent()
    expect(first?.content).toBe('Generate profile picture: a fox')
    expect(second?.request_id).toBe(first?.request_id)
    expect(document.querySelector('[role="dialog"]')).toBeNull()
  })

  test('the dialog can be left while the request waits for a connection', async () => {
    mount(<MobileAvatarEditor bot={bot} onChanged={onChanged} onSent={onSent} />)
    await service.next('POST /bots/:bot/messages', { hold: true })
    // Counted beforehand so that messages already in the log can't satisfy the wait below.
    const before = (await sent()).length
    await ask()
    // Escape must come after the request has gone out, as this is about leaving while it is
    // pending.
    await expect.poll(() => sent()).toHaveLength(before + 1)
    await userEvent.keyboard('{Escape}')
    expect(document.querySelector('[role="dialog"]')).toBeNull()
    await service.release()
    await expect.poll(() => onSent).toHaveBeenCalledWith(false)
  })

  test('a picture that couldn’t be saved is told of, wherever its user has gone', async () => {
    await service.next('PATCH /bots/:id', { hold: true, status: 503, body: { detail: 'Out for a moment.' } })
    const { render } = mount(<MobileAvatarEditor bot={bot} onChanged={onChanged} onSent={onSent} />)
    await userEvent.upload(page.getByLabelText('Select avatar image'), await flag())
    await expect.poll(async () => (await service.requests()).at(-1)?.method).toBe('PATCH')
    // Rendering the toaster in place of the editor takes the editor off the page while the PATCH
    // is still held. The failure is released only then, so its message has to survive without the
    // component that began the upload.
    render(<Toaster />)
    await service.release()
    await expect.element(page.getByText('Out for a moment.')).toBeInTheDocument()
  })

  test('the new picture shows until the bot brings it', async () => {
    const { render } = mount(<MobileAvatarEditor bot={bot} onChanged={onChanged} onSent={onSent} />)
    const shown = () => document.querySelector('.edit-avatar img')?.getAttribute('src')
    await userEvent.upload(page.getByLabelText('Select avatar image'), await flag())
    await expect.poll(() => onChanged).toHaveBeenCalledOnce()
    // The `bot` prop still lacks the new avatar here, because the mocked `onChanged` refreshes
    // nothing. A prop with a different avatar then takes over from the picture that stood in.
    expect(shown()).toBe(await storedPicture())
    render(<MobileAvatarEditor bot={{ ...bot, avatar: 'data:,new' }} onChanged={onChanged} onSent={onSent} />)
    expect(shown()).toBe('data:,new')
  })
})
