/*
 * Draws the composer for the selected bot and connects it to the shared stores. Composer decides
 * whether and where it appears; MountedComposer reads the text and files that belong to the
 * current place and passes them to the editor, the attachment cards and the voice input. Changes
 * go back to the stores and return as a new render. The editor and the send button both end in the
 * same `send()`, which takes no arguments and so works from what the stores hold. In the library,
 * the reply strips and the live meeting button give way to failed messages and picker buttons.
 */
import { ArrowDown, ArrowUp, AtSign, Hash, X } from 'lucide-react'
import { memo, useSyncExternalStore } from 'react'
import { createPortal } from 'react-dom'
import type { Bot } from '#common/records/bot.ts'
import { app, useApp } from '#renderer/app/app.ts'
import { activeRun, useActivityBots } from '#renderer/data/bot-activity.ts'
import { selectBots, useBots } from '#renderer/data/bots.ts'
import { useLiveRecording } from '#renderer/data/live-recording.ts'
import { botOfPath, messageOutbox } from '#renderer/data/outbox.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { PersonTooltip } from '#renderer/kit/person-tooltip.tsx'
import { AttachmentCards } from '../attachments/attachment-cards.tsx'
import { ComposerAttachments } from '../attachments/composer-attachments.tsx'
import { composer } from '../composer-handle.ts'
import { useConversation } from '../conversation/conversation-data.tsx'
import { conversations, useConversations } from '../conversations.ts'
import { FailedMessage } from '../message/failed-message.tsx'
import { draftKeyOf, isInLibrary } from '../state.ts'
import { ComposerInput } from './composer-input.tsx'
import { ComposerStrips } from './composer-strips.tsx'
import { liveMeeting } from './live-meeting.ts'
import { measureComposer } from './measure-composer.ts'
import { placeholderFor } from './placeholder.ts'
import { VoiceInput } from './voice-input.tsx'
import './composer.css'

/** Where the user writes to a bot: below its conversation, over the library, or inside a group's dialog. */
export function Composer() {
  const { selected, modal, exchangePeer } = useApp((place) => place)
  const groupComposer = useConversations((state) => state.groupComposer)
  const bots = useActivityBots(useBots(selectBots))
  const bot = bots.find(({ id }) => id === selected)
  // Nothing is drawn when no bot has the selected id, while the 'new' modal is open, or while an
  // exchange peer is set. The hooks of MountedComposer live in a component of their own because
  // they can't follow this early return.
  if (!bot || modal === 'new' || exchangePeer) return null
  const mounted = <MountedComposer bot={bot} bots={bots} />
  // Moving between the portal and the normal place mounts the composer anew. The text and files
  // outlast that because they are kept in the stores and not in the component.
  return groupComposer ? createPortal(mounted, groupComposer) : mounted
}

function MountedComposer({ bot, bots }: { bot: Bot; bots: readonly Bot[] }) {
  useLocale()
  const place = useApp((current) => current)
  const state = useConversations((current) => current)
  const { outgoing, visible } = useConversation()
  const {
    attachments,
    sending: sends,
    voiceOf,
    set,
    setDraft,
    focusComposer,
    goOnWriting,
    openMobileComposer,
    blur,
  } = conversations()
  const files = useSyncExternalStore(attachments.subscribe, attachments.getSnapshot)
  const mobile = usePhoneLayout()

  const { sending, picker, libraryRecipient } = state
  // Voice input is busy for each bot separately, whereas `sending` is one value for whichever bot
  // is selected.
  const voiceBusy = Boolean(state.voiceBusy[bot.id])
  // One key finds both the text and the files, so they change together when the user goes
  // elsewhere. It is also part of the editor's React key below, so another draft gets a fresh
  // editor instead of inheriting the former one's state.
  const draftKey = draftKeyOf(place)
  const draft = state.drafts[draftKey] ?? ''
  const attached = files[draftKey] ?? []
  const inLibrary = isInLibrary(place)
  // Blank text doesn't count: a draft of two spaces without files gives false, and an empty draft
  // with one file gives true.
  const hasContent = Boolean(draft.trim() || attached.length)
  // A message with files that failed comes first: the conversation offers to retry or edit it.
  const isBusy = sending || outgoing.some(({ state }) => state === 'refused')
  // This looks at the stored values and not at the previews, so the 'has-reply' class goes as soon
  // as a strip is cancelled, while ComposerStrips still shows it closing.
  const showsStrips = !inLibrary && (state.reply || state.liveSelection?.bot === bot.id)

  const write = (text: string) => setDraft(draftKey, text)

  function addFiles(added: File[]) {
    attachments.add(bot.id, added, draftKey)
    goOnWriting()
  }

  /** Another recipient can't open the files uploaded for the former one. */
  function chooseRecipient(chosen: Bot, text: string) {
    if (chosen.id !== bot.id) attachments.readdress(draftKey, chosen.id)
    // `write` keeps the draft key of this render, so the text lands beside the files readdressed
    // above, whatever the change of the selected bot does to the place.
    write(text)
    // The reply is dropped even if the same bot is chosen again; the files are readdressed just
    // for a different one.
    set({ libraryRecipient: chosen.id, reply: null })
    app().set({ selected: chosen.id, exchangePeer: null })
    focusComposer()
  }

  const classes = [
    'composer',
    voiceBusy && 'voice-active',
    showsStrips && 'has-reply',
    attached.length > 0 && 'has-attachments',
    draft.trim() && 'has-draft',
  ]

  return (
    <div className="composer-wrap" ref={measureComposer}>
      {inLibrary && <LibraryFailures bot={bot.id} />}
      <ScrollToBottom />
      <div className={classes.filter(Boolean).join(' ')}>
        {!inLibrary && <ComposerStrips bot={bot} />}
        {attached.length > 0 && (
          <AttachmentCards
            items={attached}
            onRemove={(id) => {
              attachments.remove(draftKey, id)
              goOnWriting()
            }}
            onRetry={(item) => {
              // The card's item is matched by its path to the attached file, which is what
              // `retryFile` takes. If the file is gone by then, nothing happens.
              const file = attached.find(({ path }) => path === item.path)
              if (file) attachments.retryFile(file)
            }}
          />
        )}
        <div className="composer-row">
          {mobile && inLibrary ? (
            <IconButton
              title={t('Hide composer')}
              onClick={() => {
                blur()
                openMobileComposer(false)
              }}
            >
              <X aria-hidden />
            </IconButton>
          ) : (
            <ComposerAttachments onFiles={addFiles} disabled={voiceBusy || sending} />
          )}
          <ComposerInput
            key={`editor:${draftKey}`}
            ref={(handle) => {
              // Code outside this component reaches the editor through `composer.current`. React
              // calls the returned function when the editor goes away or this callback is
              // replaced, which happens on each render since the callback is written inline.
              composer.current = handle
              return () => {
                // If another editor has registered itself in the meantime, its handle must stay,
                // so a cleanup clears just its own.
                if (composer.current === handle) composer.current = null
              }
            }}
            bot={bot}
            bots={bots}
            value={draft}
            onChange={write}
            placeholder={placeholderFor(place, {
              bot,
              visible,
              reply: state.reply,
              hasFiles: attached.length > 0,
            })}
            disabled={voiceBusy}
            onSend={() => void sends.send()}
            onFiles={addFiles}
            onOpen={app().openReference}
            selectsRecipient={inLibrary}
            onRecipient={(id) => id !== libraryRecipient && set({ libraryRecipient: id })}
            onBot={chooseRecipient}
            picker={picker}
            closePicker={() => set({ picker: null })}
          />
          <VoiceInput
            voice={voiceOf(bot.id)}
            hasContent={hasContent}
            disabled={isBusy}
            leading={
              inLibrary ? (
                <PickerButtons disabled={isBusy} />
              ) : (
                <LiveMeetingButton bot={bot.id} disabled={isBusy} />
              )
            }
          >
            <SendButton isSending={sending} disabled={isBusy || !hasContent} />
          </VoiceInput>
        </div>
      </div>
    </div>
  )
}

function SendButton({ isSending, disabled }: { isSending: boolean; disabled: boolean }) {
  // While one of the runs is active, sending interrupts it, and the tooltip says so. The
  // accessible name stays the same in both cases.
  const interrupts = useConversations(({ runs }) => runs.some(activeRun))
  return (
    <button
      type="button"
      className="send-button"
      title={interrupts ? t('Send and interrupt current work') : t('Send message')}
      aria-label={t('Send message')}
      aria-busy={isSending}
      disabled={disabled}
      // The press must not take the focus from the editor, and with it a phone's keyboard.
      onPointerDown={(event) => event.preventDefault()}
      onClick={() => void conversations().sending.send()}
    >
      {isSending ? <LoadingSpinner label={t('Sending…')} /> : <ArrowUp aria-hidden />}
    </button>
  )
}

/**
 * The labels are functions so that `t` is called at each render; a plain string would keep the
 * language that was set when the module loaded.
 */
const pickers = [
  { kind: '@', label: () => t('Choose bots to message'), Icon: AtSign },
  { kind: '#', label: () => t('Reference meetings and actions'), Icon: Hash },
] as const

/**
 * Used to line up the picker's right edge with that of its button: a button that ends at 700
 * pixels puts the picker's left edge at 700 - 320 = 380.
 */
const pickerWidth = 320

function PickerButtons({ disabled }: { disabled: boolean }) {
  return pickers.map(({ kind, label, Icon }) => (
    <PersonTooltip key={kind} name={label()}>
      <button
        type="button"
        className="icon"
        aria-label={label()}
        aria-haspopup="dialog"
        disabled={disabled}
        onClick={({ currentTarget }) => {
          const { right, top } = currentTarget.getBoundingClientRect()
          // The position is in viewport coordinates, as measured at the press. The nonce lets a
          // later press differ from an earlier one with the same kind and position.
          conversations().set({ picker: { kind, left: right - pickerWidth, top, nonce: Date.now() } })
        }}
      >
        <Icon aria-hidden />
      </button>
    </PersonTooltip>
  ))
}

function LiveMeetingButton({ bot, disabled }: { bot: string; disabled: boolean }) {
  // Null unless live transcription is enabled and the recording is running or paused, so the
  // button disappears when the meeting ends.
  const reference = liveMeeting(useLiveRecording())
  if (!reference) return null
  return (
    <PersonTooltip name={t('Ask about live meeting')}>
      <button
        type="button"
        className="icon"
        aria-label={t('Ask about live meeting')}
        disabled={disabled}
        onClick={() => {
          // A live meeting and a reply replace each other here, in a single update. The bot's id
          // is stored along with the reference because the strip appears for that bot alone.
          conversations().set({ liveSelection: { bot, reference }, reply: null })
          conversations().focusComposer()
        }}
      >
        <Hash aria-hidden />
      </button>
    </PersonTooltip>
  )
}

/** Has nothing to do with what is typed, so it isn't drawn anew for each key. */
const ScrollToBottom = memo(function ScrollToBottom() {
  // With `memo` and no props, a render of the composer doesn't reach this component. It has to
  // subscribe to the language itself, or its title would stay in the former one.
  useLocale()
  const section = useApp((place) => place.section)
  const { history, hasNewest } = useConversation()
  // In the 'bots' section the button shows in two cases: the newest messages aren't loaded, or
  // they are and the history asks for the button.
  if (section !== 'bots' || (hasNewest && !history.showScrollToBottom)) return null
  return (
    <IconButton
      className="scroll-to-bottom"
      title={t('Scroll to bottom')}
      onClick={() => {
        app().set({ messageTarget: null })
        history.scrollToBottom(true)
        conversations().goOnWriting()
      }}
    >
      <ArrowDown aria-hidden />
    </IconButton>
  )
})

/** Library messages with files that failed; their conversation isn't on screen to say so. */
function LibraryFailures({ bot }: { bot: string }) {
  const outbox = useSyncExternalStore(messageOutbox.subscribe, messageOutbox.getSnapshot)
  const { wasSentFromLibrary } = conversations().sending
  // Of the refused entries, this keeps those whose path leads to this bot, and those that
  // `wasSentFromLibrary` reports, whichever bot they went to.
  return outbox
    .filter(({ state }) => state === 'refused')
    .filter(({ id, path }) => botOfPath(path) === bot || wasSentFromLibrary(id))
    .map((entry) => <FailedMessage key={entry.id} entry={entry} />)
}
