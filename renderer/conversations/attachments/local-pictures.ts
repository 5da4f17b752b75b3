import { previewKind } from '#renderer/kit/file-types.ts'
import type { ShownAttachment } from './attachment.ts'

/** Together: photos of many megabytes would fill the memory of a page that stays open for weeks. */
const mostBytes = 100_000_000

/** Pictures that this page has sent, by path, the latest used last: theirs need not be loaded back. */
const remembered = new Map<string, Blob>()
const addresses = new WeakMap<Blob, string>()
/** An address lives as long as somebody holds the bytes; the page's end takes the rest. */
const forgotten = new FinalizationRegistry<string>((address) => URL.revokeObjectURL(address))

/** An address of the picture's own bytes, if this device has them. It stays the same from draft to sent message. */
export function localPicture(item: ShownAttachment) {
  if (previewKind(item) !== 'image') return undefined
  const bytes = item.blob ?? item.file ?? remembered.get(item.path)
  if (!bytes) return undefined
  remembered.delete(item.path)
  remembered.set(item.path, bytes)
  let held = 0
  for (const [path, { size }] of [...remembered].reverse()) {
    held += size
    if (held > mostBytes) remembered.delete(path)
  }
  return addressOf(bytes)
}

function addressOf(bytes: Blob) {
  const known = addresses.get(bytes)
  if (known) return known
  const address = URL.createObjectURL(bytes)
  addresses.set(bytes, address)
  forgotten.register(bytes, address)
  return address
}
