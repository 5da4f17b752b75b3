import { ChevronDown, ChevronUp, Ellipsis } from 'lucide-react'
import {
  Fragment,
  type ReactNode,
  type RefObject,
  useEffect,
  useEffectEvent,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import type { Person } from '#common/records/person.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { PersonAvatar } from '#renderer/kit/person-avatar.tsx'
import { Popover } from '#renderer/kit/popover.tsx'
import { SearchBox } from '#renderer/kit/search-box.tsx'
import { fittingChips } from './fitting-chips.ts'
import './people.css'

type AttendeeOverflowProps = {
  /** In their order, each once. */
  names: readonly string[]
  /** Whom a name stands for. */
  person: (name: string) => Person | undefined
  /** The field of a name, an `AttendeeNameInput`. It may stand on the page twice. */
  render: (name: string) => ReactNode
}

/** The button that shows the others, on wide screens */
const triggerWidth = 28

/** A meeting's people in one line. Those who don't fit wait behind its end. */
export function AttendeeOverflow({ names, person, render }: AttendeeOverflowProps) {
  useLocale()
  const phone = usePhoneLayout()
  const id = useId()
  const row = useRef<HTMLDivElement>(null)
  const badge = useRef<HTMLSpanElement>(null)
  const trigger = useRef<HTMLButtonElement>(null)
  const [isOpen, setOpen] = useState(false)
  const visible = useFittingNames(row, badge, names)
  const hidden = names.length - visible
  const isExpanded = phone && isOpen && hidden > 0
  const fewer = t('Show less')
  const moreOf = (count: number) => t('{{v0}} more', { v0: count })

  return (
    <div ref={row} id={id} className={isExpanded ? 'attendees expanded' : 'attendees'}>
      {names.map((name, index) => {
        const isHidden = index >= visible && !isExpanded
        return (
          <Fragment key={name}>
            {isExpanded && index === visible && <span className="line-break" />}
            <span className="attendee-chip" inert={isHidden} aria-hidden={isHidden || undefined}>
              <PersonAvatar person={person(name)} name={name} />
              {render(name)}
            </span>
          </Fragment>
        )
      })}
      {phone && (
        // Always there to be measured, and as wide as its widest text.
        <span ref={badge} className="more-attendees" inert={!hidden} aria-hidden={!hidden || undefined}>
          <button
            type="button"
            className="cover"
            aria-expanded={isExpanded}
            aria-controls={id}
            aria-label={
              isExpanded ? t('Collapse attendees') : t('Show {{v0}} more attendees', { v0: hidden })
            }
            onClick={() => setOpen(!isOpen)}
          />
          <span className="texts" aria-hidden>
            {[isExpanded ? fewer : moreOf(hidden), fewer, moreOf(names.length)].map((text, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the first is shown, the others only make room.
              <span key={index}>
                {text}
                {isExpanded ? <ChevronUp /> : <ChevronDown />}
              </span>
            ))}
          </span>
        </span>
      )}
      {!phone && (hidden > 0 || isOpen) && (
        <IconButton
          ref={trigger}
          className="small"
          title={t('Show all attendees')}
          aria-haspopup="dialog"
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
        >
          <Ellipsis aria-hidden />
        </IconButton>
      )}
      {!phone && isOpen && (
        <AttendeesPopover
          names={names}
          person={person}
          render={render}
          opener={trigger}
          onClose={() => setOpen(false)}
        />
      )}
    </div>
  )
}

/** How many names fit; measured anew whenever the line or one of them changes its size. */
function useFittingNames(
  row: RefObject<HTMLElement | null>,
  badge: RefObject<HTMLElement | null>,
  names: readonly string[],
) {
  const [visible, setVisible] = useState(names.length)
  const key = names.join('\n')
  // biome-ignore lint/correctness/useExhaustiveDependencies: other names are other chips.
  useLayoutEffect(() => {
    const line = row.current
    if (!line) return
    const chips = [...line.querySelectorAll<HTMLElement>(':scope > .attendee-chip')]
    const measure = () =>
      setVisible(
        fittingChips(
          chips.map((chip) => chip.getBoundingClientRect().width),
          {
            available: line.clientWidth,
            gap: Number.parseFloat(getComputedStyle(line).columnGap) || 0,
            reserve: badge.current?.offsetWidth ?? triggerWidth,
          },
        ),
      )
    measure()
    const observer = new ResizeObserver(measure)
    for (const each of [line, ...chips]) observer.observe(each)
    return () => observer.disconnect()
  }, [row, badge, key])
  return Math.min(visible, names.length)
}

type AttendeesPopoverProps = AttendeeOverflowProps & {
  opener: RefObject<HTMLButtonElement | null>
  onClose: () => void
}

function AttendeesPopover({ names, person, render, opener, onClose }: AttendeesPopoverProps) {
  const [query, setQuery] = useState('')
  // A name that was changed, left or removed has no focus any more, and the popover hears only of keys inside it.
  const closeByKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape' || document.activeElement !== document.body) return
    event.preventDefault()
    opener.current?.focus()
    onClose()
  })
  useEffect(() => {
    // Before the page's shortcuts, which would close the details of the conversation as well.
    addEventListener('keydown', closeByKey, true)
    return () => removeEventListener('keydown', closeByKey, true)
  }, [])
  const wanted = query.trim().toLocaleLowerCase()
  const shown = names
    .map((name) => ({ name, attendee: person(name) }))
    .filter(({ name, attendee }) => `${name} ${attendee?.email ?? ''}`.toLocaleLowerCase().includes(wanted))
  return (
    <Popover
      opener={opener}
      alignsEnd
      className="people-popover attendees-popover"
      role="dialog"
      aria-label={t('All attendees')}
      onClose={onClose}
    >
      <SearchBox
        label={t('Search attendees')}
        placeholder={t('Search attendees…')}
        autoFocus
        value={query}
        onChange={({ currentTarget }) => setQuery(currentTarget.value)}
      />
      <div className="options">
        {shown.map(({ name, attendee }) => (
          <div key={name} className="option tall person-option attendee">
            <PersonAvatar person={attendee} name={name} />
            <span className="text">
              {render(name)}
              {attendee?.email && <span className="email">{attendee.email}</span>}
            </span>
          </div>
        ))}
        {shown.length === 0 && <p className="people-none">{t('No matching attendees.')}</p>}
      </div>
    </Popover>
  )
}
