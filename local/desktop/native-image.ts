import { readFileSync } from 'node:fs'
import { asElectron, type MembersOf } from './stand-in.ts'

/** A PNG image, as windows, tray and menus take it. */
class NativeImage implements MembersOf<Electron.NativeImage> {
  readonly #png: Buffer
  /** As the app wants it; the picture itself stays as it was. */
  readonly #size: Electron.Size | undefined
  isMacTemplateImage = false

  constructor(png: Buffer, size?: Electron.Size) {
    this.#png = png
    this.#size = size
  }

  isEmpty() {
    return this.#png.length === 0
  }

  getSize() {
    return this.isEmpty()
      ? { width: 0, height: 0 }
      : (this.#size ?? { width: this.#png.readUInt32BE(16), height: this.#png.readUInt32BE(20) })
  }

  resize({ width = this.getSize().width, height = this.getSize().height }: Electron.ResizeOptions) {
    return asElectron<Electron.NativeImage>(new NativeImage(this.#png, { width, height }))
  }

  toDataURL() {
    return `data:image/png;base64,${this.#png.toString('base64')}`
  }

  setTemplateImage(isTemplate: boolean) {
    this.isMacTemplateImage = isTemplate
  }
}

const create = (png: Buffer) => asElectron<Electron.NativeImage>(new NativeImage(png))

export const nativeImage = {
  createFromDataURL: (url: string) => create(Buffer.from(url.slice(url.indexOf(',') + 1), 'base64')),
  createFromPath(path: string) {
    try {
      return create(readFileSync(path))
    } catch {
      // Electron answers an empty image, too.
      return create(Buffer.alloc(0))
    }
  },
} satisfies MembersOf<typeof Electron.nativeImage>
