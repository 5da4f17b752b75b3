import { ArrowUp, Plus, X } from 'lucide-react'
import {
  type FocusEvent,
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useId,
  useRef,
  useState,
} from 'react'
import type { Bot } from '#common/records/bot.ts'
import { shortcutModifier } from '#renderer/data/platform.ts'
import { createRequestIds } from '#renderer/data/request-ids.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { StatusLine } from '#renderer/kit/status-line.tsx'
import { useIsShown } from '#renderer/kit/use-is-shown.ts'
import { useOperation } from '#renderer/kit/use-operation.ts'
import { activeOption, type NewChatOption, newChatOptions } from './new-chat-options.ts'
import './new-chat.css'

type NewChatProps = {
  /** Hidden ones too. */
  bots: readonly Bot[]
  avatar: (bot: Bot) => ReactNode
  /** Opens the bot; the text is what the user has begun to write to it. */
  onSelect: (id: string, text: string) => void
  onCreate: (id: string, name: string) => Promise<Bot>
  onClose: () => void
  /** What the user wrote here before they went elsewhere. */
  begun?: string
  onWrite?: (text: string) => void
}

/** Finds or makes the bot that a new message goes to, like the "To:" of a letter. */
export function NewChat(props: NewChatProps) {
  const { bots, avatar, onSelect, onCreate, onClose, begun, onWrite } = props
  useLocale()
  const [query, setQuery] = useState('')
  const [isOpen, setOpen] = useState(true)
  const [chosen, setChosen] = useState<number | null>(null)
  const { busy, error, run } = useOperation()
  const [requestIds] = useState(createRequestIds)
  const listId = useId()
  const field = useRef<HTMLInputElement>(null)
  const message = useRef<HTMLTextAreaElement>(null)
  const isShown = useIsShown()

  const options = newChatOptions(bots, query)
  const active = activeOption(options, query, chosen)

  useEffect(() => fitToText(message.current), [])

  /** Takes along what stands there by now: the user may write while a bot is being made. */
  const open = (id: string) => onSelect(id, message.current?.value ?? '')

  function choose(option: NewChatOption | undefined) {
    if (!option || busy) return
    if (option.kind === 'bot') return open(option.bot.id)
    void run(async () => {
      const name = option.name || t('New Bot')
      const bot = await onCreate(requestIds.idFor('new bot', name), name)
      // What was made after the screen closed opens nothing any more.
      if (isShown.current) open(bot.id)
    })
  }

  function search(text: string) {
    setQuery(text)
    setChosen(null)
    setOpen(true)
  }

  /** Escape takes back one thing at a time. */
  function leave() {
    if (busy) return
    if (query.trim()) {
      search('')
      field.current?.focus()
    } else if (isOpen) setOpen(false)
    else onClose()
  }

  function onScreenKey(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing) return
    const isDigit = (event.metaKey || event.ctrlKey) && /^[1-9]$/.test(event.key)
    if (event.key === 'Escape') leave()
    else if (isDigit && isOpen) choose(options[Number(event.key) - 1])
    else return
    event.preventDefault()
  }

  function onFieldKey(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing) return
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (step) {
      setOpen(true)
      setChosen((active + step + options.length) % options.length)
    } else if (event.key === 'Enter') {
      if (isOpen) choose(options[active])
      else setOpen(true)
    } else return
    event.preventDefault()
  }

  /** It can't go out yet: Enter asks for whom it is. */
  function onMessageKey(event: KeyboardEvent) {
    // An input method's own Enter takes its suggestion; Safari tells of it only by this code.
    if (event.nativeEvent.isComposing || event.keyCode === 229) return
    if (event.key !== 'Enter' || event.shiftKey) return
    event.preventDefault()
    field.current?.focus()
  }

  function closeWhenLeft({ currentTarget, relatedTarget }: FocusEvent) {
    if (!currentTarget.contains(relatedTarget)) setOpen(false)
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it takes the focus, so that Escape works from its empty middle.
    <section
      className="new-chat"
      tabIndex={-1}
      onKeyDown={onScreenKey}
      onPointerDown={({ target, currentTarget }) => target === currentTarget && setOpen(false)}
    >
      <header>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the field inside is the control. */}
        <div className="recipient" onBlur={closeWhenLeft}>
          <label htmlFor={`${listId}-field`}>{t('To:')}</label>
          <input
            ref={field}
            id={`${listId}-field`}
            role="combobox"
            aria-label={t('Search or create Bots')}
            aria-expanded={isOpen}
            aria-controls={listId}
            aria-autocomplete="list"
            aria-activedescendant={isOpen ? `${listId}-${active}` : undefined}
            placeholder={t('Search or create Bots')}
            autoComplete="off"
            spellCheck={false}
            maxLength={80}
            // biome-ignore lint/a11y/noAutofocus: the user has just asked to write to someone.
            autoFocus
            readOnly={busy}
            value={query}
            onChange={({ currentTarget }) => search(currentTarget.value)}
            onFocus={() => setOpen(true)}
            onClick={() => setOpen(true)}
            onKeyDown={onFieldKey}
          />
          <div className="below">
            {isOpen && (
              <div id={listId} className="recipients" role="listbox" aria-label={t('Recipients')}>
                {options.map((option, index) => (
                  <Option
                    key={option.kind === 'bot' ? option.bot.id : 'create'}
                    id={`${listId}-${index}`}
                    option={option}
                    avatar={avatar}
                    shortcut={index < 9 ? `${shortcutModifier}${index + 1}` : undefined}
                    isActive={index === active}
                    busy={busy}
                    onPoint={() => index !== chosen && setChosen(index)}
                    onChoose={() => choose(option)}
                  />
                ))}
              </div>
            )}
            {error && <StatusLine tone="danger">{error}</StatusLine>}
          </div>
        </div>
      </header>
      <div className="first-message">
        <textarea
          ref={message}
          rows={1}
          aria-label={t('Message Bot')}
          placeholder={t('Message Bot')}
          defaultValue={begun}
          onKeyDown={onMessageKey}
          onChange={({ currentTarget }) => {
            fitToText(currentTarget)
            onWrite?.(currentTarget.value)
          }}
        />
        <button type="button" aria-label={t('Send message')} disabled>
          <ArrowUp size={18} aria-hidden />
        </button>
      </div>
      {/* Last, because Tab leads from the recipient to the message. */}
      <IconButton title={t('Close new chat')} onClick={onClose}>
        <X aria-hidden />
      </IconButton>
    </section>
  )
}

type OptionProps = {
  id: string
  option: NewChatOption
  avatar: (bot: Bot) => ReactNode
  shortcut?: string
  isActive: boolean
  busy: boolean
  onPoint: () => void
  onChoose: () => void
}

function Option({ id, option, avatar, shortcut, isActive, busy, onPoint, onChoose }: OptionProps) {
  const button = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    if (isActive) button.current?.scrollIntoView({ block: 'nearest' })
  }, [isActive])
  return (
    <button
      ref={button}
      id={id}
      type="button"
      role="option"
      aria-selected={isActive}
      tabIndex={-1}
      disabled={busy}
      // The field keeps the focus.
      onMouseDown={(event) => event.preventDefault()}
      onPointerMove={onPoint}
      onClick={onChoose}
    >
      {option.kind === 'bot' ? (
        avatar(option.bot)
      ) : (
        <span className="plus">{busy ? <LoadingSpinner /> : <Plus size={16} aria-hidden />}</span>
      )}
      <span className="name">{optionName(option, busy)}</span>
      {shortcut && <kbd>{shortcut}</kbd>}
    </button>
  )
}

function optionName(option: NewChatOption, busy: boolean) {
  if (option.kind === 'bot') return option.bot.name
  if (busy) return t('Creating bot…')
  return option.name ? t('Create “{{v0}}” Bot', { v0: option.name }) : t('Create new Bot')
}

/** For browsers whose fields don't grow by themselves */
function fitToText(field: HTMLTextAreaElement | null) {
  if (!field || CSS.supports('field-sizing', 'content')) return
  field.style.height = 'auto'
  field.style.height = `${field.scrollHeight}px`
}
