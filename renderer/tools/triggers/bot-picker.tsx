import { ChevronDown, Plus } from 'lucide-react'
import { type KeyboardEvent, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { Bot } from '#common/records/bot.ts'
import { t } from '#renderer/data/texts.ts'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { focusFirstItem, moveByKey } from '#renderer/kit/menu-keys.ts'
import { Popover } from '#renderer/kit/popover.tsx'
import { AboutButton } from './about-button.tsx'
import { BotAvatarTooltip } from './bot-avatar-tooltip.tsx'
import { TriggerLabel } from './trigger-label.tsx'
import './bot-picker.css'

type BotPickerProps = {
  bots: Bot[]
  label: string
  /** What is being added, for an info button beside the picker. */
  description?: string
  disabled?: boolean
  /** What was added last is being saved. */
  busy?: boolean
  /** Given: several bots can be chosen, and these are. */
  selectedIds?: string[]
  /** False: those that are chosen can only be taken away. */
  canAdd?: boolean
  onSelect: (bot: Bot) => void
}

const mostFaces = 3

/** Chooses the bots that hear of something: a button that adds one, or the faces of those chosen. */
export function BotPicker({
  bots,
  label,
  description,
  disabled = false,
  busy = false,
  selectedIds,
  canAdd = true,
  onSelect,
}: BotPickerProps) {
  const opener = useRef<HTMLButtonElement>(null)
  const [isWanted, setOpen] = useState(false)
  const isDisabled = disabled || !bots.length
  const isOpen = isWanted && bots.length > 0 && (Boolean(selectedIds) || !disabled)
  const chosen = bots.filter(({ id }) => selectedIds?.includes(id))
  const [onlyBot] = bots.length === 1 && !selectedIds ? bots : []

  // What closed it for want of bots doesn't open it again.
  useEffect(() => {
    if (!isOpen) setOpen(false)
  }, [isOpen])

  function choose(bot: Bot) {
    if (disabled || (selectedIds && !canAdd && !selectedIds.includes(bot.id))) return
    if (!selectedIds) {
      setOpen(false)
      opener.current?.focus()
    }
    onSelect(bot)
  }

  const button = {
    ref: opener,
    type: 'button' as const,
    'aria-haspopup': onlyBot ? undefined : ('menu' as const),
    'aria-expanded': onlyBot ? undefined : isOpen,
    // The way back from the menu stays open while a choice is saved.
    disabled: isDisabled && !isOpen,
    onClick: () => (onlyBot ? choose(onlyBot) : setOpen(!isOpen)),
  }

  return (
    <span className="bot-picker">
      {selectedIds ? (
        <button
          {...button}
          className="chosen"
          aria-label={label}
          aria-description={chosen.map(({ name }) => name).join(', ')}
        >
          <span className="faces">
            {chosen.slice(0, mostFaces).map((bot) => (
              <BotAvatarTooltip key={bot.id} bot={bot} />
            ))}
          </span>
          {/* The button's own name is another: this is part of its picture. */}
          {chosen.length > mostFaces && (
            <span className="others" data-count={`${chosen.length - mostFaces} ${t('more')}`} />
          )}
          <ChevronDown aria-hidden />
        </button>
      ) : (
        <button {...button} className="add" aria-label={busy ? undefined : label}>
          {busy ? <LoadingSpinner /> : <Plus aria-hidden />}
          <span className="words">{busy ? t('Adding trigger…') : <TriggerLabel label={label} />}</span>
        </button>
      )}
      {description && <AboutButton label={t('About this trigger')}>{description}</AboutButton>}
      {isOpen && (
        <BotPickerMenu
          bots={bots}
          selectedIds={selectedIds}
          isDisabled={({ id }) => disabled || (!canAdd && !selectedIds?.includes(id))}
          opener={opener}
          onSelect={choose}
          onClose={() => setOpen(false)}
        />
      )}
    </span>
  )
}

type MenuProps = Pick<BotPickerProps, 'bots' | 'selectedIds' | 'onSelect'> & {
  isDisabled: (bot: Bot) => boolean
  opener: RefObject<HTMLElement | null>
  onClose: () => void
}

function BotPickerMenu({ bots, selectedIds, isDisabled, opener, onSelect, onClose }: MenuProps) {
  const menu = useRef<HTMLDivElement>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: a list of another length begins anew.
  useLayoutEffect(() => focusFirstItem(menu.current), [bots.length])

  function handleKey(event: KeyboardEvent) {
    if (event.key === 'Tab') {
      opener.current?.focus()
      onClose()
    } else if (!menu.current || !moveByKey(menu.current, event.key)) return
    event.preventDefault()
  }

  return (
    <Popover
      opener={opener}
      // Another face makes the button longer at its beginning, and the menu must not go along.
      place={{ align: selectedIds ? 'end' : 'start', distance: 4, margin: 12 }}
      className="bot-picker-menu"
      onKeyDown={handleKey}
      onClose={onClose}
    >
      <div className="group-heading title">
        {t('Notify')}
        <SendToInfo />
      </div>
      <div ref={menu} className="options" role="menu" aria-label={t('Choose an AI teammate to notify')}>
        {bots.map((bot) => (
          <button
            key={bot.id}
            type="button"
            className="option tall"
            {...(selectedIds
              ? { role: 'menuitemcheckbox', 'aria-checked': selectedIds.includes(bot.id) }
              : { role: 'menuitem' })}
            aria-disabled={isDisabled(bot)}
            onClick={() => onSelect(bot)}
          >
            <BotAvatarTooltip bot={bot} />
            <span className="name">{bot.name}</span>
            {selectedIds && <span className="checkbox" />}
          </button>
        ))}
      </div>
    </Popover>
  )
}

/** Explains the menu's title. */
function SendToInfo() {
  return (
    <AboutButton label={t('About Notify')}>
      {t('Choose which AI teammates get notified when this happens.')}
    </AboutButton>
  )
}
