import { Check, Copy, Reply, SmilePlus } from 'lucide-react'
import { type KeyboardEvent, useEffect, useEffectEvent, useRef, useState } from 'react'
import { plainTextPreview } from '#common/message-text/plain-text-preview.ts'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { isPhoneLayout, usePhoneLayout } from '#renderer/data/platform.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { copyFormatted } from '#renderer/kit/copy-formatted.ts'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { mobileFeedback } from '#renderer/kit/phone/mobile-feedback.ts'
import { joinLines } from '../join-lines.ts'
import { MessageFocusMenu } from './message-focus-menu.tsx'
import { bubbleOf, watchMessageGestures } from './message-gestures.ts'
import { messageHtml } from './message-html.tsx'
import { MessagePopup } from './message-popup.tsx'
import { messageReactions, react } from './reactions.ts'
import './message-actions.css'

export type MessageActionsProps = {
  message: ChatMessage
  botId: string
  onReply: () => void
  /** Replaces the message in the conversation, by its id. */
  onUpdate: (message: ChatMessage) => void
  onError: (error: unknown) => void
}

type Menu =
  | { kind: 'reactions' | 'context'; x: number; y: number }
  /** On a phone the pressed bubble stands out between reactions and commands. */
  | { kind: 'focus'; bubble: HTMLElement }

/**
 * What can be done with a message, as a toolbar, as a context menu and by touch. It stands somewhere inside an element
 * of the class `message`; the menus are for the elements `bubble` and `attachment-card` in there.
 */
export function MessageActions({ message, botId, onReply, onUpdate, onError }: MessageActionsProps) {
  useLocale()
  const isPhone = usePhoneLayout()
  const toolbar = useRef<HTMLDivElement>(null)
  const opener = useRef<HTMLButtonElement>(null)
  const newest = useRef(message)
  useEffect(() => {
    newest.current = message
  })
  const [menu, setMenu] = useState<Menu>()
  const [saving, setSaving] = useState(false)
  const { copied, confirmCopy } = useCopied()
  const isUser = message.role === 'user'

  const close = () => setMenu(undefined)
  const leave = () => {
    close()
    opener.current?.focus({ preventScroll: true })
  }
  /** The focus may have gone elsewhere already. */
  const dismiss = () =>
    document.activeElement?.closest('.message-popup, .message-focus') ? leave() : close()

  const openFocusMenu = useEffectEvent((bubble: HTMLElement) => setMenu({ kind: 'focus', bubble }))
  const reply = useEffectEvent(onReply)
  useEffect(() => {
    const element = toolbar.current?.closest<HTMLElement>('.message')
    if (!element) return
    const onContextMenu = (event: MouseEvent) => {
      const bubble = bubbleOf(event)
      if (!bubble) return
      event.preventDefault()
      if (!isPhoneLayout()) return setMenu({ kind: 'context', x: event.clientX, y: event.clientY })
      mobileFeedback()
      openFocusMenu(bubble)
    }
    const onPointerMove = ({ clientY, pointerType }: PointerEvent) => {
      if (pointerType !== 'touch' && toolbar.current) keepNear(toolbar.current, clientY)
    }
    element.addEventListener('pointermove', onPointerMove)
    element.addEventListener('contextmenu', onContextMenu)
    const unwatch = watchMessageGestures(element, {
      isUser,
      onHold: (bubble) => openFocusMenu(bubble),
      onReply: () => reply(),
    })
    return () => {
      element.removeEventListener('pointermove', onPointerMove)
      element.removeEventListener('contextmenu', onContextMenu)
      unwatch()
    }
  }, [isUser])

  async function choose(emoji: string) {
    if (saving) return
    setSaving(true)
    if (isPhoneLayout()) mobileFeedback()
    leave()
    try {
      await react({ botId, emoji, newest: () => newest.current, onUpdate })
    } catch (error) {
      onError(error)
    }
    setSaving(false)
  }

  async function copy() {
    close()
    try {
      await copyFormatted(message.content, messageHtml(message.content))
      confirmCopy()
      opener.current?.focus({ preventScroll: true })
    } catch (error) {
      onError(error)
    }
  }

  const shared = {
    reaction: message.data.reaction,
    saving,
    onReact: choose,
    onReply: () => {
      close()
      onReply()
    },
    onCopy: copy,
    onClose: dismiss,
  }

  return (
    <>
      <div
        ref={toolbar}
        className="message-actions"
        role="toolbar"
        aria-label={t('Message actions')}
        data-open={menu ? '' : undefined}
        // The popup is a child of the toolbar as far as events go.
        onKeyDown={(event) => {
          if (toolbar.current?.contains(event.target as Node)) moveInToolbar(event)
          if (event.key !== 'Escape' || !menu) return
          event.stopPropagation()
          leave()
        }}
      >
        <IconButton
          ref={opener}
          className="small"
          title={t('Add reaction')}
          aria-description={describe(message)}
          aria-haspopup="dialog"
          aria-expanded={menu !== undefined}
          onClick={({ currentTarget }) => {
            const { left, bottom } = currentTarget.getBoundingClientRect()
            setMenu(menu ? undefined : { kind: 'reactions', x: left, y: bottom + 2 })
          }}
        >
          <SmilePlus aria-hidden />
        </IconButton>
        <IconButton className="small" tabIndex={-1} title={t('Reply')} onClick={onReply}>
          <Reply aria-hidden />
        </IconButton>
        <IconButton
          className="small"
          tabIndex={-1}
          title={copied ? t('Copied') : t('Copy message')}
          onClick={copy}
        >
          {copied ? <Check aria-hidden /> : <Copy aria-hidden />}
        </IconButton>
        {menu?.kind === 'focus' && <MessageFocusMenu {...shared} bubble={menu.bubble} isUser={isUser} />}
        {menu && menu.kind !== 'focus' && (
          <MessagePopup key={`${menu.kind} ${menu.x} ${menu.y}`} {...shared} {...menu} toolbar={toolbar} />
        )}
      </div>
      {isPhone && (
        <span className="reply-cue" aria-hidden>
          <Reply />
        </span>
      )}
    </>
  )
}

/** The keyboard stops once at each message, so this stop tells which one it is. */
function describe({ content, data }: ChatMessage) {
  return joinLines(messageReactions(data).label, plainTextPreview(content.slice(0, 300)))
}

/** Farther from the pointer than this, the toolbar of a long answer comes after it. */
const reach = 120

function keepNear(toolbar: HTMLElement, pointerY: number) {
  if ('open' in toolbar.dataset) return
  const bar = toolbar.getBoundingClientRect()
  if (Math.abs(pointerY - (bar.top + bar.height / 2)) < reach) return
  // Of a picture with a text, that is the text.
  const { top = 0 } = toolbar.offsetParent?.getBoundingClientRect() ?? {}
  const wished = Math.round(pointerY - top - bar.height / 2)
  // A question or a card folds up once it is answered: the toolbar stays beside it.
  toolbar.style.insetBlockStart = `clamp(-2px, ${wished}px, 100% - ${bar.height}px)`
}

/** Tab stops once at each message; the arrow keys go on to the other buttons. */
function moveInToolbar(event: KeyboardEvent<HTMLElement>) {
  const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key]
  if (!step) return
  const buttons = [...event.currentTarget.querySelectorAll<HTMLElement>(':scope > button')]
  const at = buttons.findIndex((button) => button.matches(':focus'))
  buttons[(at + step + buttons.length) % buttons.length]?.focus()
  event.preventDefault()
}

/** Says for two seconds that the message is in the clipboard. */
function useCopied() {
  const [copied, setCopied] = useState(false)
  useEffect(() => {
    if (!copied) return
    const timer = setTimeout(() => setCopied(false), 2000)
    return () => clearTimeout(timer)
  }, [copied])
  return { copied, confirmCopy: () => setCopied(true) }
}
