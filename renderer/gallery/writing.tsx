/*
 * Shows the composer, its open menu, attachment cards and the image viewer with sample content
 * that is made in memory. The functions photo and document build the attachments, and
 * writingScreens adds ids, states and errors to them where a screen needs these. Composer holds a
 * real draft, picker and voice recorder in its own state, so one can type and open menus, while
 * sending only empties the field.
 */
import { ArrowUp, AtSign, Hash } from 'lucide-react'
import { type ReactElement, type ReactNode, useState } from 'react'
import type { ShownAttachment } from '#renderer/conversations/attachments/attachment.ts'
import { AttachmentCards } from '#renderer/conversations/attachments/attachment-cards.tsx'
import { ComposerAttachments } from '#renderer/conversations/attachments/composer-attachments.tsx'
import { FilePreview } from '#renderer/conversations/attachments/file-preview.tsx'
import { ComposerInput } from '#renderer/conversations/composer/composer-input.tsx'
import type { ComposerPicker } from '#renderer/conversations/composer/composer-menu.ts'
import { VoiceInput } from '#renderer/conversations/composer/voice-input.tsx'
import { createVoiceRecorder } from '#renderer/conversations/composer/voice-recorder.ts'
import { t } from '#renderer/data/texts.ts'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { sampleBot } from './sample-bot.ts'
import './writing.css'

const nothing = () => {}

/**
 * The defaults in the destructuring serve the types, since each row has all three values. The id
 * milo is also the target of a link in the long draft below.
 */
const bots = [
  ['rosa', 'Research Desk', '#a68bfa'],
  ['milo', 'Follow-up', '#60a886'],
  ['kai', 'Travel', '#dc9e7e'],
  ['ines', 'Ines’ assistant', '#79b9cf'],
].map(([id = '', name = '', color = '']) => sampleBot({ id, name, color }))

/** A landscape of its own colour, so that a gallery has something to step through. */
function photo(name: string, hue: number, width = 1200, height = 900): ShownAttachment {
  // Everything scales with the size given. At 1200 by 900 the circle has a radius of about 82, and
  // the ridge starts at y 648 and has its first peak at x 360, y 378. Hues may pass 360, because
  // hsl takes them as angles that wrap around.
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">
    <defs><linearGradient id="sky" x2="0" y2="1"><stop stop-color="hsl(${hue} 60% 78%)"/><stop offset="1" stop-color="hsl(${hue + 40} 80% 90%)"/></linearGradient></defs>
    <rect width="100%" height="100%" fill="url(#sky)"/>
    <circle cx="72%" cy="28%" r="${height / 11}" fill="hsl(${hue + 60} 90% 96%)"/>
    <path d="M0 ${height * 0.72} L${width * 0.3} ${height * 0.42} L${width * 0.52} ${height * 0.66} L${width * 0.7} ${height * 0.5} L${width} ${height * 0.76} V${height} H0Z" fill="hsl(${hue} 32% 46%)"/>
    <path d="M0 ${height * 0.86} Q${width * 0.4} ${height * 0.68} ${width} ${height * 0.88} V${height} H0Z" fill="hsl(${hue} 36% 30%)"/>
  </svg>`
  // The type is what lets a browser draw the file as an image once it gets a blob address.
  const file = new File([picture], name, { type: 'image/svg+xml' })
  // The later fields replace the empty mimeType that document sets. The name is also the id, so
  // photos shown together need different names. The size is a sample figure and not that of the
  // SVG.
  return { ...document(name, 2_400_000), id: name, mimeType: file.type, file, status: 'ready' }
}

/**
 * In this module the name hides the browser's global document, so DOM access here would have to go
 * through window.document. The result has neither id nor status; callers spread it and add those.
 */
function document(name: string, size: number): ShownAttachment {
  return { path: `mira/${name}`, name, size, mimeType: '' }
}

const photos = [photo('Ridge at dawn.svg', 215), photo('Harbour.svg', 18), photo('Larch forest.svg', 130)]
const documents = [
  document('Offer for Marlowe Books, second version.pdf', 1_480_000),
  document('Budget 2027.xlsx', 84_000),
  document('Interview questions.md', 2_300),
  document('Standup.m4a', 5_100_000),
]

function Composer({
  value = '',
  files = [],
  open,
}: {
  value?: string
  files?: ShownAttachment[]
  open?: '@'
}) {
  // The value is only where the draft starts; a later change of the prop has no effect.
  const [draft, setDraft] = useState(value)
  // With open the menu is there from the first render, at a fixed place because no button has been
  // pressed that could give one.
  const [picker, setPicker] = useState<ComposerPicker | null>(
    open ? { kind: open, left: 40, top: 400, nonce: 1 } : null,
  )
  // The initialiser function makes one recorder per composer and keeps it; a plain call would make
  // a new one on each render. A result replaces the whole draft.
  const [voice] = useState(() => createVoiceRecorder({ onResult: setDraft, onBusy: nothing }))
  const [bot] = bots
  // Stands after the hooks, which must run in the same order on each render.
  if (!bot) return null
  const pick = (kind: '@' | '#') => (
    <IconButton
      title={kind === '@' ? t('Choose bots to message') : t('Reference meetings and actions')}
      onClick={({ currentTarget }) => {
        // The menu's left edge lies 320 pixels to the left of the button's right edge: a button
        // that ends at 400 puts it at 80. The nonce is the time of the press, so two presses at
        // the same spot still give different values.
        const { right, top } = currentTarget.getBoundingClientRect()
        setPicker({ kind, left: right - 320, top, nonce: Date.now() })
      }}
    >
      {kind === '@' ? <AtSign aria-hidden /> : <Hash aria-hidden />}
    </IconButton>
  )
  // The button for bots stands before the voice input only in a composer that was given open. The
  // send button is disabled as long as the draft is empty.
  return (
    <div className="composer-example">
      {files.length > 0 && <AttachmentCards items={files} onRemove={nothing} onRetry={nothing} />}
      <ComposerInput
        bot={bot}
        bots={bots}
        value={draft}
        onChange={setDraft}
        placeholder={t('Message {{v0}}…', { v0: bot.name })}
        onSend={() => setDraft('')}
        onFiles={nothing}
        onOpen={nothing}
        picker={picker}
        closePicker={() => setPicker(null)}
      />
      <div className="row">
        <ComposerAttachments onFiles={nothing} />
        <VoiceInput voice={voice} hasContent={draft !== ''} leading={open && pick('@')}>
          <IconButton title={t('Send message')} className="send" disabled={!draft}>
            <ArrowUp aria-hidden />
          </IconButton>
        </VoiceInput>
      </div>
    </div>
  )
}

const Page = ({ children }: { children: ReactNode }) => <main className="writing-example">{children}</main>

/**
 * Holds one link each to a meeting, a bot and an action item, and a blank line, so the input has
 * to show all three kinds across two paragraphs.
 */
const draft = `Please compare [Weekly design review](meeting:m1?source=zoom) with last week’s and ask [Follow-up](bot:milo) to send the summary.

Then close [Order new sample prints](action-item:a1).`

/**
 * The failed attachments differ on purpose: one has an error text and one has none, and Plan.pdf
 * carries its failure in upload_status instead of status. The viewer starts at the second photo,
 * so there is one to step to on either side; the fallback beside it only satisfies the types.
 */
export const writingScreens: Record<string, ReactElement> = {
  composer: (
    <Page>
      <Composer />
      <Composer value="[Weekly design review](meeting:m1?source=google_meet) " />
      <Composer value={draft} />
      <Composer
        value="Here they are"
        files={[
          ...photos.slice(0, 2),
          { ...document('Offer for Marlowe Books.pdf', 1_480_000), id: '1', status: 'ready' },
          { ...document('Minutes.docx', 20_000), id: '2', status: 'error', error: 'No connection' },
          { ...document('Whole film.mov', 61_000_000), id: '3', status: 'error' },
        ]}
      />
    </Page>
  ),
  'composer-menu': (
    <Page>
      <Composer open="@" />
    </Page>
  ),
  attachments: (
    <Page>
      <AttachmentCards chat items={documents} />
      <AttachmentCards chat userChat items={photos} />
      <AttachmentCards chat items={photos.slice(0, 1)} />
      <AttachmentCards
        chat
        userChat
        showUploadStatus
        items={[
          { ...document('Minutes.docx', 20_000), status: 'uploading' },
          { ...document('Whole film.mov', 61_000_000), status: 'error' },
          { ...document('Plan.pdf', 61_000), upload_status: 'error' },
        ]}
      />
    </Page>
  ),
  'image-viewer': (
    <Page>
      <FilePreview item={photos[1] ?? document('', 0)} gallery={photos} onClose={nothing} />
    </Page>
  ),
}
