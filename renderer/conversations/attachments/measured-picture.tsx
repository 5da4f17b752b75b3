import { useState } from 'react'
import { isHuge } from '#renderer/data/picture-copy.ts'
import { makeThumbnail } from './thumbnails.ts'

/** Of huge pictures. They are rare. */
const copies = new Map<string, Promise<string>>()

function copyOf(address: string, longest: number) {
  const key = `${longest} ${address}`
  const known = copies.get(key)
  if (known) return known
  const copy = fetch(address)
    .then((answer) => answer.blob())
    .then((picture) => makeThumbnail(picture, longest))
    .then(({ url }) => url)
  copies.set(key, copy)
  // After an outage it is made all the same.
  copy.catch(() => copies.delete(key))
  return copy
}

type MeasuredPictureProps = {
  address: string
  /** The longer side of the copy that is shown of a huge picture, in pixels */
  longest?: number
  alt?: string
  hidden?: boolean
  onLoad?: (image: HTMLImageElement) => void
  onError: () => void
}

/**
 * A browser reads the whole of whatever picture it paints, and a huge one holds up the page and takes gigabytes. So this
 * one is painted when its size is known, and a copy in place of a huge one.
 */
export function MeasuredPicture(props: MeasuredPictureProps) {
  const { address, longest = 1280, alt = '', hidden, onLoad, onError } = props
  const [copy, setCopy] = useState<{ of: string; url: string }>()
  const [painted, setPainted] = useState<string>()
  const shown = copy?.of === address ? copy.url : address

  function measure(image: HTMLImageElement) {
    if (isHuge({ width: image.naturalWidth, height: image.naturalHeight })) {
      copyOf(address, longest).then((url) => setCopy({ of: address, url }), onError)
      return
    }
    setPainted(shown)
    onLoad?.(image)
  }

  return (
    <img
      // One that has been shown before is there at once, and stays in view.
      ref={(image) => {
        if (image?.complete && image.naturalWidth && painted !== shown) measure(image)
      }}
      src={shown}
      alt={alt}
      draggable={false}
      hidden={hidden}
      style={painted === shown ? undefined : { visibility: 'hidden' }}
      onLoad={({ currentTarget }) => measure(currentTarget)}
      onError={onError}
    />
  )
}
