import { dataAddress } from './data-address.ts'
import type { CopyAnswer, CopyTask } from './picture-copy/copy-worker.ts'
import CopyWorker from './picture-copy/copy-worker.ts?worker&inline'
import { isEndlessDrawing } from './picture-copy/endless-drawing.ts'
import { createSlots } from './slots.ts'
import { timeLimits, within } from './time-limits.ts'

/** A file of a few kilobytes can hold more, and takes gigabytes of memory once it is read. */
const hugePixels = 50_000_000

type Size = { width: number; height: number }

type CopyOptions = Pick<CopyTask, 'type' | 'quality'> & {
  /** The longer side in pixels */
  longest: number
}

const inTurn = createSlots(4)
const inTurnAlone = createSlots(1)
let idleWorker: Worker | undefined

export const isHuge = ({ width, height }: Size) => width * height > hugePixels

const isDrawing = ({ type }: Blob) => type.startsWith('image/svg')

/** A picture of which nothing but its size has been read. Null when the browser can't read it. */
export async function openPicture(picture: Blob) {
  if (isDrawing(picture) && isEndlessDrawing(await picture.text())) return null
  const image = new Image()
  // Chromium lets nobody copy a drawing with a text in HTML, as diagrams have them, unless its address holds it.
  const address = isDrawing(picture) ? await dataAddress(picture) : URL.createObjectURL(picture)
  try {
    return await new Promise<HTMLImageElement | null>((resolve) => {
      image.onload = () => resolve(image)
      image.onerror = () => resolve(null)
      image.src = address
    })
  } finally {
    URL.revokeObjectURL(address)
  }
}

/** Makes a small copy while the page goes on. Null when the browser can't read the picture. */
export async function copyPicture(picture: Blob | ImageBitmap, { longest, type, quality }: CopyOptions) {
  const opened = picture instanceof Blob ? await openPicture(picture) : picture
  if (!opened) return null
  const { width, height } = opened
  const scale = Math.min(1, longest / Math.max(width, height))
  const sized = (side: number) => Math.max(1, Math.round(side * scale))
  const size = { width: sized(width), height: sized(height) }
  const wait = isHuge(opened) ? inTurnAlone : inTurn
  const copy = await wait(async () => {
    // Only the page itself can read drawings.
    const source = picture instanceof Blob && isDrawing(picture) ? draw(opened, size) : picture
    return source && askWorker({ picture: source, ...size, type, quality })
  })
  return copy ? { copy, width, height } : null
}

/**
 * On a canvas, because `createImageBitmap` leaves a drawing blank that doesn't say how large it is. Null where the
 * browser lets nobody copy it.
 */
function draw(drawing: CanvasImageSource, { width, height }: Size) {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')
  context?.drawImage(drawing, 0, 0, width, height)
  try {
    context?.getImageData(0, 0, 1, 1)
  } catch {
    return null
  }
  return canvas.transferToImageBitmap()
}

async function askWorker(task: CopyTask) {
  const worker = idleWorker ?? new CopyWorker()
  idleWorker = undefined
  const answer = new Promise<CopyAnswer | undefined>((resolve) => {
    worker.onmessage = ({ data }) => resolve(data)
    worker.onerror = () => resolve(undefined)
  })
  worker.postMessage(task)
  const copy = await within(timeLimits.picture, answer, () => undefined)
  // One that has failed is of no use any more, and of the others one is enough.
  if (copy === undefined || idleWorker) worker.terminate()
  else idleWorker = worker
  if (copy instanceof Error) throw copy
  return copy
}
