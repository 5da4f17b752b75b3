/*
 * Checks which bot pictures become data addresses that a notification can show, and that initials
 * are really painted. `fetch` is replaced by a prepared answer for each row, so no request leaves
 * the page, while the drawing is decoded and its pixels read back.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { notificationAvatarData, notificationInitials } from './notification-avatar.ts'

const address = 'https://files.example/avatars/a.png'
/**
 * The bytes are all zero, so three of them encode to `AAAA` in base64.
 */
const png = (size: number, type = 'image/png') =>
  new Response(new Uint8Array(size), { headers: { 'Content-Type': type } })

// Each row holds its name, the avatar, the answer and the expected result. 270,001 bytes is one
// more than the limit.
it.each<[string, string | undefined, Response, string | undefined]>([
  ['a picture from the service', address, png(3), 'data:image/png;base64,AAAA'],
  ['a picture in the record', 'data:image/png;base64,AA==', png(3), 'data:image/png;base64,AA=='],
  ['no picture', undefined, png(3), undefined],
  ['a picture from elsewhere', 'https://files.example/other/a.png', png(3), undefined],
  ['a picture on an open line', 'http://files.example/avatars/a.png', png(3), undefined],
  ['half an address', '/avatars/a.png', png(3), undefined],
  ['another kind of file', address, png(3, 'image/png; charset=utf-8'), undefined],
  ['a picture that is too large', address, png(270_001), undefined],
  ['a missing picture', address, new Response('', { status: 404 }), undefined],
])('turns %s into what a notification can show', async (_, avatar, answer, data) => {
  const fetch = vi.spyOn(globalThis, 'fetch').mockResolvedValue(answer)
  onTestFinished(() => fetch.mockRestore())
  expect(await notificationAvatarData(avatar)).toBe(data)
  // Rows that are turned down before any request leave no calls here, so this checks just those
  // that did fetch.
  for (const [, init] of fetch.mock.calls)
    expect(init).toMatchObject({ credentials: 'omit', redirect: 'error' })
})

it('draws initials in the bot’s colour, on the ground of the theme', async () => {
  const image = new Image()
  image.src = notificationInitials('night Shift Agent', '#60a886', 'dark') ?? ''
  await image.decode()
  const canvas = new OffscreenCanvas(256, 256)
  const drawing = canvas.getContext('2d')
  drawing?.drawImage(image, 0, 0)
  const pixels = drawing?.getImageData(0, 0, 256, 256).data ?? []
  const colours = new Set<string>()
  // Four values make a pixel, and the alpha is dropped. A set keeps the order of insertion, so its
  // first colour is the top left corner: the ground, with red 0.2 × 96 + 0.8 × 18 = 33.6, rounded
  // to 34.
  for (let at = 0; at < pixels.length; at += 4) colours.add(pixels.slice(at, at + 3).join())
  // A fifth of #60a886 over #121212, and the letters in the colour itself.
  expect([...colours][0]).toBe('34,48,41')
  expect(colours).toContain('96,168,134')
  expect(notificationInitials('  ', undefined)).not.toBe(notificationInitials('N', undefined))
})
