import { useEffect, useRef } from 'react'
import { dataAddress } from '#renderer/data/data-address.ts'
import { libraryResource } from '#renderer/data/library.ts'
import { useLibraryResource } from '#renderer/data/library-cache.ts'
import { copyPicture, openPicture } from '#renderer/data/picture-copy.ts'
import { t } from '#renderer/data/texts.ts'
import { previewKind } from '#renderer/kit/file-types.ts'
import type { ShownAttachment } from './attachment.ts'
import { fetchFile, viewingAddress } from './file-addresses.ts'
import { localPicture } from './local-pictures.ts'
import { workOnDrawing } from './work-on-drawing.ts'

type Thumbnail = {
  /** A data address, which outlives the signed one it was made from. */
  url: string
  /** Of the photo itself. */
  width: number
  height: number
}

/** The address of a stored picture. Drawings are read first: some would keep the page busy for ever. */
export async function pictureAddress({ path, name, mimeType }: ShownAttachment) {
  const address = await viewingAddress(path)
  if (!/svg/i.test(mimeType || name)) return address
  const answer = await fetchFile(address)
  const drawing = answer?.ok && (await answer.blob())
  if (!drawing || !(await workOnDrawing(path, () => openPicture(drawing))))
    throw new Error(t('Could not load this file.'))
  return address
}

/** Makes a small copy of a stored picture. */
async function loadFileThumbnailWithSize(path: string): Promise<Thumbnail> {
  const answer = await fetchFile(await viewingAddress(path))
  if (!answer?.ok) throw new Error(t('Could not load thumbnail.'))
  const picture = await answer.blob()
  if (!picture.type.startsWith('image/svg')) return makeThumbnail(picture)
  const thumbnail = await workOnDrawing(path, () => makeThumbnail(picture))
  if (!thumbnail) throw new Error(t('Could not create thumbnail.'))
  return thumbnail
}

export async function makeThumbnail(picture: Blob, maxEdge = 1280): Promise<Thumbnail> {
  const small = await copyPicture(picture, { longest: maxEdge, type: 'image/webp', quality: 0.85 })
  if (!small) throw new Error(t('Could not create thumbnail.'))
  const { copy, width, height } = small
  return { url: await dataAddress(copy), width, height }
}

/** What a card shows of a picture: its own bytes while this device has them, else a stored small copy. */
export function usePicture(item: ShownAttachment): Partial<Thumbnail> & { loading: boolean } {
  const local = localPicture(item)
  const isStored = !local && !item.status && previewKind(item) === 'image'
  const { path, size, mimeType } = item
  const { data, error, refresh } = useLibraryResource(
    isStored
      ? libraryResource(`thumbnail:${path}:${size}:${mimeType}`, () => loadFileThumbnailWithSize(path))
      : null,
    true,
  )
  const hasRetried = useRef(false)
  useEffect(() => {
    if (!error || data || hasRetried.current) return
    const retry = setTimeout(() => {
      hasRetried.current = true
      void refresh()
    }, 1000)
    return () => clearTimeout(retry)
  }, [error, data, refresh])

  if (local) return { url: local, loading: false }
  return { ...data, loading: isStored && !data && (!error || !hasRetried.current) }
}
