/*
 * Draws the live chat above the bar: the messages, the files to attach, the text field and a line
 * for errors. What is shown comes from the chat's store, and what the user types, picks, sends or
 * dismisses goes back through the chat's methods, so the components keep nothing but references to
 * elements. Effects do what rendering cannot: they report the panel's height to the window, move
 * the keyboard focus in and out, and scroll to a new message. They hang on whether the panel is
 * shown, so closing and opening it runs them again.
 */
import { ArrowUp, FileText, Maximize2, Paperclip, Plus, X } from 'lucide-react'
import { useEffect, useLayoutEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { readableFileName } from '#common/readable-file-name.ts'
import type { TextKey } from '#common/texts.ts'
import { t } from '#renderer/data/texts.ts'
import { attachmentType } from '#renderer/kit/file-types.ts'
import { Markdown } from '#renderer/kit/markdown.ts'
import type { LiveChat, LiveFile, ShownMessage } from './live-chat.ts'

/** Above the bar, and room for the panel's shadow */
const distance = 10

type PanelProps = {
  chat: LiveChat
  /**
   * While true, the drop hint stands in place of the text field, which is hidden but stays
   * mounted.
   */
  isDropping: boolean
  /** Told the height that the window needs above the bar. */
  onLayout: (height: number) => void
}

/** Questions about the meeting, and what its bot answers. */
export function LivePanel({ chat, isDropping, onLayout }: PanelProps) {
  const { isEnabled, isOpen, isSending, draft, failure, files, messages, live } = useStore(chat.store)
  // Both are needed. The chat may stay open while it is not enabled, as when the bar gives way to
  // another face, and then the panel comes back by itself with the bar.
  const isShown = isEnabled && isOpen
  const panel = useRef<HTMLElement>(null)
  const log = useRef<HTMLDivElement>(null)
  const input = useRef<HTMLTextAreaElement>(null)
  const chooser = useRef<HTMLInputElement>(null)

  // The observer also fires once when it starts, so the first height needs no call of its own. A
  // panel 240 pixels high asks for 250. Closing runs the effect again, which reports 0 and gives
  // the room back. A new onLayout on each render would build the observer anew each time.
  useLayoutEffect(() => {
    const section = panel.current
    if (!isShown || !section) return onLayout(0)
    const observer = new ResizeObserver(() => onLayout(Math.ceil(section.offsetHeight) + distance))
    observer.observe(section)
    return () => observer.disconnect()
  }, [isShown, onLayout])

  useEffect(() => {
    if (!isShown) return
    // Read before the focus moves to the field, since afterwards the opener could not be told.
    const opener = document.activeElement
    const field = input.current
    // Somebody may come back to half a question. The focus brings its end into view.
    field?.setSelectionRange(field.value.length, field.value.length)
    field?.focus()
    return () => {
      // When the focused field is removed, the focus falls to the body. Anything else in focus was
      // chosen by the user and keeps it.
      if (opener instanceof HTMLElement && document.activeElement === document.body) opener.focus()
    }
  }, [isShown])

  // Undefined while closed, so opening the panel counts as a change and scrolls again. With the id
  // as the only dependency, a reply that grows under the same id does not move what is being read.
  const newest = isShown ? messages.at(-1)?.id : undefined
  useLayoutEffect(() => {
    const [first, last] = [log.current?.firstElementChild, log.current?.lastElementChild]
    // One that is longer than the panel shows from its beginning.
    if (newest && first instanceof HTMLElement && last instanceof HTMLElement)
      log.current?.scrollTo(0, last.offsetTop - first.offsetTop)
  }, [newest])

  if (!isShown) return null
  // False while the meeting reports an error. The field can still be written in then, but
  // attaching, sending and opening the chat are disabled.
  const isAnswering = chat.isAnswering()
  const dismiss = (id: string) => {
    chat.dismiss(id)
    // The pressed button leaves with its message, and the focus would be lost with it.
    input.current?.focus()
  }
  return (
    <section
      ref={panel}
      className={isDropping ? 'live-panel floating dropping' : 'live-panel floating'}
      aria-label={t('Live meeting chat')}
    >
      <div ref={log} className="live-messages" role="log" aria-live="polite" aria-relevant="additions">
        {messages.map((message) => (
          <Message key={message.id} message={message} botName={live?.botName} onDismiss={dismiss} />
        ))}
      </div>
      <div className="live-composer">
        <div className="live-files">
          {files.map((file) => (
            <FileCard key={file.id} chat={chat} item={file} disabled={isSending} />
          ))}
        </div>
        <input
          ref={chooser}
          type="file"
          multiple
          hidden
          aria-label={t('Choose attachment files')}
          onChange={({ currentTarget }) => {
            // The chat copies the list before it returns, so the input can be emptied right after.
            // Without emptying it, choosing the same file again would raise no change event.
            chat.addFiles(currentTarget.files ?? [])
            currentTarget.value = ''
          }}
        />
        <div className="row">
          <button
            type="button"
            className="icon attach"
            aria-label={t('Attach files')}
            disabled={isSending || !isAnswering}
            onClick={() => {
              // Opens the panel for certain and asks for the window's focus before the file dialog
              // appears.
              chat.toggle(true)
              chooser.current?.click()
            }}
          >
            <Plus aria-hidden />
          </button>
          <textarea
            ref={input}
            rows={1}
            maxLength={10_000}
            hidden={isDropping}
            aria-label={t('Ask your main bot')}
            placeholder={t('Ask about this meeting...')}
            value={draft}
            onChange={({ target }) => chat.write(target.value)}
            // The panel may have opened by itself, and left the keyboard where it was.
            onPointerDown={() => chat.toggle(true)}
            onKeyDown={(event) => {
              if (event.key === 'Escape') {
                // Keeps the key from handlers further up, so that it closes the panel and nothing
                // more.
                event.stopPropagation()
                chat.toggle(false)
              }
              // Shift and Enter starts a new line, and an Enter that confirms a word in an input
              // method belongs to that word.
              if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
              // Without this, Enter would also put a line break into the draft. It is swallowed
              // even when send refuses, as it does while another question is on its way.
              event.preventDefault()
              void chat.send()
            }}
          />
          {isDropping && <span className="drop-hint">{t('Drop files here')}</span>}
          <button
            type="button"
            className="icon open-chat"
            aria-label={t('Open chat')}
            title={t('Open chat')}
            disabled={!isAnswering}
            onClick={() => void chat.openChat()}
          >
            <Maximize2 aria-hidden />
          </button>
          <button
            type="button"
            className="icon send"
            aria-label={t('Send message')}
            disabled={!chat.canSend()}
            onClick={() => void chat.send()}
          >
            <ArrowUp aria-hidden />
          </button>
        </div>
      </div>
      <p className="error-line" role="status">
        {t(failure || live?.error || '')}
      </p>
    </section>
  )
}

/** Links and pictures are left out: nothing in this window leads or reaches elsewhere. */
const elements =
  'p strong em del code pre ul ol li blockquote h1 h2 h3 h4 h5 h6 hr br table thead tbody tr th td'.split(' ')

/**
 * One message. A leaving one only gets a class here: it stays in the list until the chat drops it
 * after the fade.
 */
function Message({
  message: { id, role, content, files, isLeaving },
  botName,
  onDismiss,
}: {
  message: ShownMessage
  botName?: string
  onDismiss: (id: string) => void
}) {
  // Every other role counts as the bot's. The user's own text is shown as typed, and only replies
  // are read as Markdown.
  const isUser = role === 'user'
  return (
    <article
      className={['live-message', isUser && 'user', isLeaving && 'leaving'].filter(Boolean).join(' ')}
      aria-label={isUser ? t('Your message') : t('{{v0}} reply', { v0: t(botName || 'Main bot') })}
    >
      <div className={isUser ? 'text plain' : 'text'}>
        {isUser ? (
          content
        ) : (
          <Markdown allowedElements={elements} unwrapDisallowed>
            {content}
          </Markdown>
        )}
      </div>
      {files.length > 0 && (
        <p className="files">
          <Paperclip aria-hidden />
          <span>{files.map(readableFileName).join(' · ')}</span>
        </p>
      )}
      <button
        type="button"
        className="icon dismiss"
        aria-label={isUser ? t('Dismiss message') : t('Dismiss reply')}
        onClick={() => onDismiss(id)}
      >
        <X aria-hidden />
      </button>
    </article>
  )
}

/**
 * Files are uploaded one at a time, and one that waits its turn reads the same as one under way.
 * The type demands a text for each status.
 */
const statuses: Record<LiveFile['status'], TextKey> = {
  queued: 'Uploading…',
  uploading: 'Uploading…',
  ready: 'Ready',
  error: 'Upload failed',
}

/**
 * One file to attach. A question can be sent only when all files are ready, so a failed one blocks
 * it until it is retried or removed. Removing is disabled during sending, because the question
 * already carries the file's id.
 */
function FileCard({ chat, item, disabled }: { chat: LiveChat; item: LiveFile; disabled: boolean }) {
  const { id, file, status, preview, error } = item
  const name = readableFileName(file.name)
  return (
    <div
      className={status === 'error' ? 'live-file error' : 'live-file'}
      style={{ '--file-color': attachmentType({ name: file.name, mimeType: file.type }).color }}
      title={error && t(error)}
    >
      {preview ? (
        <img className="preview" src={preview} alt="" />
      ) : (
        <span className="preview">
          <FileText aria-hidden />
        </span>
      )}
      <span className="name" title={name}>
        {name}
      </span>
      <span className="status">{t(statuses[status])}</span>
      {status === 'error' && (
        <button type="button" className="retry" onClick={() => chat.retryFile(id)}>
          {t('Retry')}
        </button>
      )}
      <button
        type="button"
        className="icon remove"
        aria-label={t('Remove {{v0}}', { v0: name })}
        disabled={disabled}
        onClick={() => chat.removeFile(id)}
      >
        <X aria-hidden />
      </button>
    </div>
  )
}
