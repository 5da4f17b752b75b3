import { useEffect, useRef } from 'react'
import { libraryResource } from '#renderer/data/library.ts'
import { useLibraryResource } from '#renderer/data/library-cache.ts'
import { t } from '#renderer/data/texts.ts'
import { previewKind } from '#renderer/kit/file-types.ts'
import type { ShownAttachment } from './attachment.ts'
import { viewingAddress } from './file-addresses.ts'
import { localPicture } from './local-pictures.ts'

export type Thumbnail = {
  /** A data address, which outlives the signed one it was made from. */
  url: string
  /** Of the photo itself. */
  width: number
  height: number
}

/** Makes a small copy of a stored picture. */
export async function loadFileThumbnailWithSize(path: string, maxEdge = 1280): Promise<Thumbnail> {
  const answer = await fetch(await viewingAddress(path))
  if (!answer.ok) throw new Error(t('Could not load thumbnail.'))
  const source = URL.createObjectURL(await answer.blob())
  try {
    const image = new Image()
    image.src = source
    await image.decode()
    const { naturalWidth: width, naturalHeight: height } = image
    const scale = Math.min(1, maxEdge / Math.max(width, height))
    const canvas = document.createElement('canvas')
    canvas.width = Math.max(1, Math.round(width * scale))
    canvas.height = Math.max(1, Math.round(height * scale))
    const paper = canvas.getContext('2d')
    if (!paper) throw new Error(t('Could not create thumbnail.'))
    paper.drawImage(image, 0, 0, canvas.width, canvas.height)
    return { url: canvas.toDataURL('image/webp', 0.85), width, height }
  } finally {
    URL.revokeObjectURL(source)
  }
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
