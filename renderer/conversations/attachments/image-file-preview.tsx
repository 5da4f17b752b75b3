/*
 * Shows the pictures of a conversation in a dialog, one large and the rest in a strip, with a
 * button to download the large one. The path held in state decides the selection: position, title,
 * download and the pressed strip button are derived from it at each render. Arrow keys, swipes and
 * strip buttons all change it through `select`. The large picture is mounted anew for each path,
 * so its loading and error state never carries over from the one before.
 */
import { Download, X } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { readableFileName } from '#common/readable-file-name.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { Dialog } from '#renderer/kit/dialog.tsx'
import { ErrorLine } from '#renderer/kit/error-line.tsx'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { isZoomedIn } from '#renderer/kit/phone/is-zoomed-in.ts'
import type { ShownAttachment } from './attachment.ts'
import { useDownload } from './file-addresses.ts'
import { FileIcon } from './file-icon.tsx'
import type { FilePreviewProps } from './file-preview.tsx'
import { localPicture } from './local-pictures.ts'
import { MeasuredPicture } from './measured-picture.tsx'
import { pictureAddress, usePicture } from './thumbnails.ts'
import './image-file-preview.css'

/** Leftwards or rightwards, in pixels. */
const leastSwipe = 60

export function ImageFilePreview({ item, gallery = [], onClose }: FilePreviewProps) {
  useLocale()
  // Made once, when the dialog opens. A gallery prop that changes later doesn't shift positions
  // under the user.
  const [entries] = useState(() => withOpened(gallery, item))
  const [path, setPath] = useState(item.path)
  // Finds an entry in practice: `withOpened` puts the opened path into the list, and `select` is
  // given entries of that list.
  const at = entries.findIndex((entry) => entry.path === path)
  const selected = entries[at] ?? item
  const { download, downloading, error, clearError } = useDownload()
  const touch = useRef<number>(null)

  // Stepping past either end passes undefined, as `entries[-1]` and `entries[entries.length]` hold
  // nothing, and the picture stays. A failed download concerns the picture being left, so its
  // message goes too.
  function select(next: ShownAttachment | undefined) {
    if (!next) return
    clearError()
    setPath(next.path)
  }
  // The listener below is added once, and a plain closure would keep the `at` of the first render.
  // The effect event reads the current one.
  const onKey = useEffectEvent(({ key }: KeyboardEvent) => {
    if (key === 'ArrowLeft') select(entries[at - 1])
    if (key === 'ArrowRight') select(entries[at + 1])
  })
  useEffect(() => {
    const listener = (event: KeyboardEvent) => onKey(event)
    addEventListener('keydown', listener)
    return () => removeEventListener('keydown', listener)
  }, [])

  return (
    <Dialog
      title={readableFileName(selected.name)}
      className="image-viewer"
      focusInput={false}
      showClose={false}
      onClose={onClose}
    >
      <header>
        <h2>{readableFileName(selected.name)}</h2>
        <div>
          <IconButton
            title={t('Download file')}
            disabled={downloading}
            onClick={() => void download(selected, localPicture(selected))}
          >
            {downloading ? <LoadingSpinner /> : <Download aria-hidden />}
          </IconButton>
          <IconButton title={t('Close')} onClick={onClose}>
            <X aria-hidden />
          </IconButton>
        </div>
      </header>
      <div
        className="stage"
        onTouchStart={({ touches }) => {
          // A second finger sets this back to null, so a pinch doesn't count as a swipe; nor does
          // a drag on a zoomed page.
          touch.current = touches.length === 1 && !isZoomedIn() ? (touches[0]?.clientX ?? null) : null
        }}
        onTouchEnd={({ changedTouches }) => {
          // From 200 to 130 moved is -70, beyond the 60 needed, so the next entry comes; from 130
          // to 200 the previous one. Exactly 60 does nothing.
          const moved = touch.current === null ? 0 : (changedTouches[0]?.clientX ?? 0) - touch.current
          if (Math.abs(moved) > leastSwipe) select(entries[moved < 0 ? at + 1 : at - 1])
        }}
      >
        <Picture key={path} item={selected} />
        <ErrorLine>{error}</ErrorLine>
      </div>
      {entries.length > 1 && (
        <nav>
          {entries.map((entry) => (
            <StripEntry
              key={entry.path}
              item={entry}
              isSelected={entry.path === path}
              onSelect={() => select(entry)}
            />
          ))}
        </nav>
      )}
    </Dialog>
  )
}

/** One entry for each path; the opened picture takes its own place or comes last. */
function withOpened(gallery: readonly ShownAttachment[], opened: ShownAttachment) {
  // A Map keeps a key where it was first inserted, even when its value is replaced. With a, b, c
  // and b opened, the order stays and the opened object replaces the gallery's b; with d opened, d
  // follows c.
  const entries = new Map(gallery.map((entry) => [entry.path, entry]))
  return [...entries.set(opened.path, opened).values()]
}

/** The small copy stands in until the picture itself is here. */
function Picture({ item }: { item: ShownAttachment }) {
  const local = localPicture(item)
  const { url: small } = usePicture(item)
  // With local bytes the address is there at the first render, and the effect below has nothing to
  // ask for.
  const [address, setAddress] = useState(local)
  const [isLoaded, setLoaded] = useState(false)
  const [error, setError] = useState('')
  useEffect(() => {
    if (local) return
    let isShown = true
    pictureAddress(item).then(
      (url) => isShown && setAddress(url),
      (failure: Error) => isShown && setError(failure.message),
    )
    // An answer that arrives after the user has stepped on must not set the state of a picture
    // that is gone.
    return () => {
      isShown = false
    }
  }, [local, item])

  if (error) {
    return <ErrorLine>{error}</ErrorLine>
  }
  // With local bytes the small copy has the same address as the picture, so it is left out. The
  // picture loads hidden, and its load event removes both the copy and the spinner.
  return (
    <>
      {small && small !== address && !isLoaded && (
        <img className="small-copy" src={small} alt="" draggable={false} />
      )}
      {address && (
        <MeasuredPicture
          address={address}
          longest={4096}
          alt={readableFileName(item.name)}
          hidden={!isLoaded}
          onLoad={() => setLoaded(true)}
          onError={() => setError(t('Could not load this file.'))}
        />
      )}
      {!isLoaded && <LoadingSpinner label={t('Loading preview')} size={24} />}
    </>
  )
}

function StripEntry({
  item,
  isSelected,
  onSelect,
}: {
  item: ShownAttachment
  isSelected: boolean
  onSelect: () => void
}) {
  const { url, loading } = usePicture(item)
  const [isUnreadable, setUnreadable] = useState(false)
  const name = readableFileName(item.name)
  const button = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    // Also runs at mounting, which brings the opened picture into view in a long strip. `nearest`
    // avoids needless vertical scrolling.
    if (isSelected) button.current?.scrollIntoView({ block: 'nearest', inline: 'center' })
  }, [isSelected])
  return (
    <button
      ref={button}
      type="button"
      title={name}
      aria-label={name}
      aria-pressed={isSelected}
      onClick={onSelect}
    >
      {url && !isUnreadable ? (
        <MeasuredPicture address={url} onError={() => setUnreadable(true)} />
      ) : (
        <FileIcon item={item} loading={loading} />
      )}
    </button>
  )
}
