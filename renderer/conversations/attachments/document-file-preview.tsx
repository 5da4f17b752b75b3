/*
 * Loads a file in the form its kind calls for and shows it in a dialog with a download button. The
 * kind, worked out once from the item, steers both halves: whether the address or the bytes are
 * fetched, and which element then displays the result. Loading moves through three phases, and an
 * element that can't display its file sends a ready preview back to the failed one. Retrying
 * starts the whole load again.
 */
import { Download } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { buildSettings } from '#common/build-settings.ts'
import { readableFileName } from '#common/readable-file-name.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { Dialog } from '#renderer/kit/dialog.tsx'
import { attachmentSubtitle, type PreviewKind, previewKind } from '#renderer/kit/file-types.ts'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { codeOnDemand, OnDemand } from '#renderer/kit/on-demand.tsx'
import type { ShownAttachment } from './attachment.ts'
import { readFile, useDownload, viewingAddress } from './file-addresses.ts'
import { FileIcon } from './file-icon.tsx'
import './document-file-preview.css'

/**
 * The address and text exist only in the ready phase, so the phase has to be checked before they
 * can be read.
 */
type Preview = { phase: 'loading' } | { phase: 'failed'; error: string } | ({ phase: 'ready' } & Loaded)

type Loaded = {
  /** Signed and expiring; of a PDF, a copy in this page. Texts need none. */
  address: string
  /**
   * Empty for kinds that are shown by their address.
   */
  text: string
  isEditable?: boolean
}

const editor = codeOnDemand(() => import('./markdown-file.tsx'))

/** Shows a document as well as the browser can. Markdown can be edited in place. */
export function DocumentFilePreview({ item, onClose }: { item: ShownAttachment; onClose: () => void }) {
  useLocale()
  const kind = previewKind(item)
  const name = readableFileName(item.name)
  const { preview, fail, retry } = usePreview(item.path, kind)
  const { download, downloading, error, clearError } = useDownload()
  // A failed download also takes the place of a preview that is already showing, until the user
  // retries.
  const failure = error || (preview.phase === 'failed' && preview.error)

  return (
    <Dialog title={name} className={`document-viewer ${kind}`} focusInput={false} onClose={onClose}>
      <header>
        <FileIcon item={item} />
        <div>
          <h2>{name}</h2>
          <small>{attachmentSubtitle(item)}</small>
        </div>
        <IconButton
          title={t('Download file')}
          // What can't be shown can still be downloaded.
          disabled={preview.phase === 'loading' || downloading}
          onClick={() => void download(item)}
        >
          {downloading ? <LoadingSpinner /> : <Download aria-hidden />}
        </IconButton>
      </header>
      <div className="content">
        {failure ? (
          <div className="message" role="alert">
            <p>{failure}</p>
            <button
              type="button"
              className="button"
              onClick={() => {
                // The message may come from the download or from the preview, so both are reset;
                // otherwise the old download error would keep covering the new preview.
                clearError()
                retry()
              }}
            >
              {t('Retry preview')}
            </button>
          </div>
        ) : preview.phase === 'ready' ? (
          <Content
            item={item}
            kind={kind}
            {...preview}
            onError={() => fail(t('Could not display this file. Try again or download it.'))}
          />
        ) : (
          <Loading />
        )}
      </div>
    </Dialog>
  )
}

const Loading = () => (
  <div className="message">
    <LoadingSpinner label={t('Loading preview')} size={24} />
  </div>
)

/** Reads the file's address and, of a text, the text itself. */
function usePreview(path: string, kind: PreviewKind) {
  // Counts retries only to make the effect below run again while path and kind stay the same.
  const [attempt, setAttempt] = useState(0)
  const [preview, setPreview] = useState<Preview>({ phase: 'loading' })
  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt loads anew.
  useEffect(() => {
    // One controller for each run: its cleanup aborts the reading of bytes. Asking for the signed
    // address takes no signal, so the handlers check for the abort too; without that, a slow
    // answer for the previous file could replace the current one.
    const loading = new AbortController()
    setPreview({ phase: 'loading' })
    loadPreview(path, kind, loading.signal).then(
      (loaded) => !loading.signal.aborted && setPreview({ phase: 'ready', ...loaded }),
      (error: Error) => !loading.signal.aborted && setPreview({ phase: 'failed', error: error.message }),
    )
    return () => loading.abort()
  }, [path, kind, attempt])
  // Only addresses made in this page start with "blob:". They hold the PDF's bytes in memory until
  // revoked, which happens when another preview replaces this one or the dialog goes. Signed
  // addresses need no such release.
  const copy = preview.phase === 'ready' && preview.address.startsWith('blob:') ? preview.address : undefined
  useEffect(() => (copy ? () => URL.revokeObjectURL(copy) : undefined), [copy])
  return {
    preview,
    fail: (error: string) => setPreview({ phase: 'failed', error }),
    retry: () => setAttempt((count) => count + 1),
  }
}

async function loadPreview(path: string, kind: PreviewKind, signal: AbortSignal): Promise<Loaded> {
  // These four need their bytes here, to be checked or decoded. For the others the address is
  // enough: a media element or the office viewer fetches the file from it.
  if (!['pdf', 'text', 'markdown', 'html'].includes(kind)) {
    return { address: await viewingAddress(path), text: '' }
  }
  const bytes = await readFile(path, signal)
  if (kind === 'pdf') return { address: copyPdf(bytes), text: '' }
  // This decoder doesn't throw: bytes that aren't valid UTF-8 turn into replacement characters, so
  // a text in another encoding can still be read in part.
  const text = new TextDecoder().decode(bytes)
  // Saving a text that was not decoded whole would lose the rest.
  return { address: '', text, isEditable: kind === 'markdown' && isUnicode(bytes) }
}

/**
 * The frame shows what the bytes are, whatever the file is named: a page named ".pdf" could ask for a password inside
 * the app, or replace it. As a copy they can't be anything else than a PDF.
 */
function copyPdf(bytes: ArrayBuffer) {
  // Latin-1 gives one character for each byte, so binary data can't break the search. The marker
  // may stand anywhere in the first 1024 bytes, not just at the very start.
  const start = new TextDecoder('latin1').decode(bytes.slice(0, 1024))
  // The error rejects the load, and its text becomes the message of the failed phase.
  if (!start.includes('%PDF-')) throw new Error(t('Could not display this file. Try again or download it.'))
  return URL.createObjectURL(new Blob([bytes], { type: 'application/pdf' }))
}

function isUnicode(bytes: ArrayBuffer) {
  try {
    // With "fatal" the decoder throws at the first invalid sequence instead of replacing it. An
    // empty file passes, so an empty markdown file can be edited.
    new TextDecoder('utf-8', { fatal: true }).decode(bytes)
    return true
  } catch {
    return false
  }
}

type ContentProps = Loaded & {
  item: ShownAttachment
  kind: PreviewKind
  onError: () => void
}

function Content({ item, kind, address, text, isEditable, onError }: ContentProps): ReactNode {
  const title = t('Preview {{v0}}', { v0: readableFileName(item.name) })
  switch (kind) {
    case 'pdf':
      return <iframe src={address} title={title} onError={onError} />
    case 'office':
      // The viewer runs on another host, for which these names would mean itself. The brackets
      // belong there: a parsed address keeps them around an IPv6 host.
      if (['localhost', '127.0.0.1', '[::1]'].includes(new URL(address).hostname)) {
        return (
          <Note item={item}>
            {t(
              'Office preview requires a file reachable by Microsoft’s viewer. Download this local file to open it.',
            )}
          </Note>
        )
      }
      // The signed address carries a query of its own; unless encoded, an "&" in it would end the
      // "src" parameter early.
      return (
        <iframe
          src={`${buildSettings.officeViewerUrl}/op/embed.aspx?src=${encodeURIComponent(address)}`}
          title={title}
          allow="clipboard-read; clipboard-write"
          sandbox="allow-scripts allow-same-origin allow-forms allow-popups"
          onError={onError}
        />
      )
    case 'video':
      // biome-ignore lint/a11y/useMediaCaption: people's own files come without captions.
      return <video src={address} controls onError={onError} />
    case 'audio':
      // biome-ignore lint/a11y/useMediaCaption: people's own files come without captions.
      return <audio src={address} controls onError={onError} />
    case 'html':
      // The policy stands before the page's own markup so that it governs what follows. The empty
      // sandbox grants no permission, so scripts and forms don't run either.
      return <iframe srcDoc={harmlessPolicy + text} sandbox="" title={title} />
    case 'markdown':
    case 'text':
      // Plain texts end here, and so does markdown whose bytes were not all valid UTF-8: it can be
      // read but not saved over.
      if (!isEditable) return <pre>{text}</pre>
      return (
        <OnDemand code={editor} waiting={<Loading />}>
          {({ MarkdownFile }) => <MarkdownFile path={item.path} text={text} />}
        </OnDemand>
      )
    default:
      return (
        <Note item={item}>{t('No preview is available for this file type. Download it to open it.')}</Note>
      )
  }
}

function Note({ item, children }: { item: ShownAttachment; children: ReactNode }) {
  return (
    <div className="message">
      <FileIcon item={item} />
      <p>{children}</p>
    </div>
  )
}

/** Somebody else's page may bring its looks and its pictures, nothing that acts. */
const harmlessPolicy = `<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'; img-src data: https:;">`
