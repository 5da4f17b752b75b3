/*
 * Runs copyPicture in a real browser, from the opening of a picture through the worker to the
 * finished copy. The pictures that are compared are black on the left and white or empty on the
 * right, so two pixels tell whether a copy is turned or blank. The other tests bring drawings that
 * repeat their parts, a canvas that refuses to be read and a worker that never answers, where null
 * is expected in place of a copy. Timers stand still, so a time limit passes when a test runs
 * them.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { stopTimers } from '#renderer/stop-timers.test-support.ts'
import { copyPicture } from './picture-copy.ts'

// A busy computer may need longer for a picture than a page waits.
beforeEach(() => stopTimers())

/** A photo whose left half is black, taken with the phone on its side. */
async function turnedPhoto() {
  const canvas = new OffscreenCanvas(400, 200)
  const context = canvas.getContext('2d')
  if (!context) throw new Error('This browser cannot draw')
  context.fillStyle = 'white'
  // The left half stays transparent, which JPEG can't hold, so it comes out black.
  context.fillRect(200, 0, 200, 200)
  const jpeg = await canvas.convertToBlob({ type: 'image/jpeg' })
  // "Turn it a quarter to the right" as the only entry of the photo's notes.
  const notes = 'ffe1002245786966000049492a00080000000100120103000100000006000000 00000000'
  const bytes = Uint8Array.from(notes.replace(' ', '').match(/../g) ?? [], (byte) =>
    Number.parseInt(byte, 16),
  )
  // The notes have to follow the two bytes that open a JPEG, ahead of the picture's own segments.
  return new Blob([jpeg.slice(0, 2), bytes, jpeg.slice(2)], { type: 'image/jpeg' })
}

const drawing =
  (size: string, more = '') =>
  async () => {
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" ${size}><path d="M0 0h200v200H0z"/>${more}</svg>`
    return new Blob([svg], { type: 'image/svg+xml' })
  }

const diagram = drawing(
  'width="400" height="200"',
  '<foreignObject width="9" height="9"><p xmlns="http://www.w3.org/1999/xhtml">Start</p></foreignObject>',
)

// The last column points to the corner that must be white. A quarter turn to the right takes the
// photo's black left half to the top, which leaves white at the bottom: [0, 1].
test.each([
  ['a photo upright', turnedPhoto, { width: 200, height: 400 }, [0, 1]],
  ['a drawing', drawing('width="400" height="200"'), { width: 400, height: 200 }, [1, 0]],
  ['a drawing that names no size', drawing('viewBox="0 0 400 200"'), { width: 300, height: 150 }, [1, 0]],
  ['a diagram with texts', diagram, { width: 400, height: 200 }, [1, 0]],
])('copies %s', async (_, make, size, white) => {
  // Gives a scale of 0.5: a drawing of 300 x 150 becomes a copy of 150 x 75, while the answer
  // still names the full size.
  const longest = Math.max(size.width, size.height) / 2
  const small = await copyPicture(await make(), { longest, type: 'image/jpeg', quality: 0.9 })
  expect(small).toMatchObject(size)
  const copy = await createImageBitmap(small?.copy ?? new Blob())
  expect([copy.width, copy.height]).toEqual([size.width / 2, size.height / 2])
  const context = new OffscreenCanvas(200, 200).getContext('2d')
  context?.drawImage(copy, 0, 0)
  const [x = 0, y = 0] = white
  const brightness = (left: number, top: number) => context?.getImageData(left, top, 1, 1).data[0]
  expect(brightness(5, 5)).toBeLessThan(20)
  // Five pixels inside the edge: for [1, 0] and a copy 200 wide that is 195, 5. JPEG blurs a
  // little, hence limits instead of exact values.
  expect(brightness(5 + x * (copy.width - 10), 5 + y * (copy.height - 10))).toBeGreaterThan(235)
})

test.each([
  ['that shows its parts a hundred thousand times', '<use href="#a0"/>'.repeat(10), true],
  ['that an animation would lead there', '<use><set attributeName="href" to="#a0"/></use>'.repeat(10), true],
  ['that shows them a few times', '<use href="#dot"/><text fill="#fff">100%</text>', false],
])('a drawing %s is read only if that ends soon', async (_, content, isEndless) => {
  // Each of a0 to a3 shows the next one ten times, so one a0 leads to 10,000 times a4. The
  // definitions alone count 35,797, still below the limit of 50,000; each further use of a0 adds
  // 32,222.
  const parts = [0, 1, 2, 3].map((id) => `<g id="a${id}">${`<use href="#a${id + 1}"/>`.repeat(10)}</g>`)
  const defs = `<defs>${parts.join('')}<g id="a4"><path id="dot" d="M0 0h9v9z"/></g></defs>`
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9">${defs}${content}</svg>`
  const picture = new Blob([svg], { type: 'image/svg+xml' })
  const copy = await copyPicture(picture, { longest: 9, type: 'image/webp', quality: 0.9 })
  expect(copy === null).toBe(isEndless)
})

test('a diagram that the browser lets nobody copy is left as it is', async () => {
  vi.spyOn(OffscreenCanvasRenderingContext2D.prototype, 'getImageData').mockImplementationOnce(() => {
    throw new DOMException('The canvas has been tainted', 'SecurityError')
  })
  expect(await copyPicture(await diagram(), { longest: 9, type: 'image/jpeg' })).toBeNull()
})

test('a worker that dies over a picture holds up neither that one nor the next', async () => {
  const picture = await turnedPhoto()
  const copy = () => copyPicture(picture, { longest: 9, type: 'image/webp', quality: 0.9 })
  // The task never reaches the worker, so neither an answer nor an error comes and the time limit
  // alone can end the wait.
  vi.spyOn(Worker.prototype, 'postMessage').mockImplementationOnce(function (this: Worker) {
    this.terminate()
  })
  const first = copy()
  // The timer is set only after the photo has been opened; run earlier, there would be nothing to
  // run.
  await expect.poll(() => vi.getTimerCount()).toBe(1)
  vi.runAllTimers()
  expect(await first).toBeNull()
  // The dead worker must not have been kept as the idle one, or this copy would wait in vain too.
  expect(await copy()).toMatchObject({ width: 200 })
})
