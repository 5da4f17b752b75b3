import {
  cloneElement,
  type HTMLAttributes,
  type ReactElement,
  type SyntheticEvent,
  useEffect,
  useEffectEvent,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { createPortal } from 'react-dom'
import { getLocale, t, useLocale } from '#renderer/data/texts.ts'
import { IconButton } from './icon-button.tsx'
import { placeBeside } from './place-beside.ts'
import './person-tooltip.css'

type PersonTooltipProps = {
  /** A person's name, or a plain label. */
  name?: string | null
  email?: string | null
  /** Whether this is the signed-in user. */
  isSelf?: boolean
  /** Shows the tooltip on a click as well, for screens without a pointer that hovers. */
  showOnClick?: boolean
  children: ReactElement<HTMLAttributes<HTMLElement>>
}

/**
 * Says who or what one control stands for. The control keeps its handlers; its own `title` gives way. Long lists have one
 * in each row, so all that a tooltip needs begins when it shows.
 */
export function PersonTooltip({ showOnClick = false, children, ...person }: PersonTooltipProps) {
  const id = useId()
  const [anchor, setAnchor] = useState<HTMLElement>()
  const hide = () => setAnchor(undefined)
  const show = ({ currentTarget }: SyntheticEvent<HTMLElement>) =>
    // Its own menu tells more.
    setAnchor(currentTarget.getAttribute('aria-expanded') === 'true' ? undefined : currentTarget)

  const own = children.props
  // An icon button has no other name than its title.
  const label = own['aria-label'] ?? (children.type === IconButton ? own.title : undefined)
  // A screen reader would say it twice.
  const isInLabel = !person.email && person.name && label?.includes(person.name)
  const control = cloneElement(children, {
    title: undefined,
    'aria-label': label,
    'aria-describedby': anchor && !isInLabel ? id : own['aria-describedby'],
    onPointerEnter(event) {
      own.onPointerEnter?.(event)
      // A finger doesn't hover.
      if (event.pointerType !== 'touch') show(event)
    },
    onPointerLeave(event) {
      own.onPointerLeave?.(event)
      hide()
    },
    onMouseDown(event) {
      own.onMouseDown?.(event)
      hide()
    },
    onClick(event) {
      if (showOnClick) show(event)
      else hide()
      own.onClick?.(event)
    },
    onFocus(event) {
      own.onFocus?.(event)
      // A press focuses too, and has just hidden the tooltip.
      if (event.currentTarget.matches(':focus-visible')) show(event)
    },
    onBlur(event) {
      own.onBlur?.(event)
      hide()
    },
  })

  return (
    <>
      {control}
      {anchor && <Tooltip id={id} anchor={anchor} onEnd={hide} {...person} />}
    </>
  )
}

type TooltipProps = Pick<PersonTooltipProps, 'name' | 'email' | 'isSelf'> & {
  id: string
  anchor: HTMLElement
  onEnd: () => void
}

function Tooltip({ id, anchor, onEnd, name, email, isSelf = false }: TooltipProps) {
  useLocale()
  const tooltip = useRef<HTMLDivElement>(null)
  const end = useEffectEvent(onEnd)

  useLayoutEffect(() => {
    if (!tooltip.current) return
    const side = anchor.getBoundingClientRect().top < 80 ? 'below' : 'above'
    placeBeside(tooltip.current, anchor, { side, align: 'center', distance: 8, margin: 8 })
  })

  useEffect(() => {
    const listening = new AbortController()
    const options = { capture: true, signal: listening.signal }
    window.addEventListener('scroll', () => end(), options)
    window.addEventListener('resize', () => end(), options)
    window.addEventListener('keydown', ({ key }) => key === 'Escape' && end(), options)
    return () => listening.abort()
  }, [])

  const [trimmedName, trimmedEmail] = [name?.trim(), email?.trim()]
  const label = trimmedName || trimmedEmail || t('Unassigned')
  const isSame = trimmedName?.toLocaleLowerCase(getLocale()) === trimmedEmail?.toLocaleLowerCase(getLocale())
  return createPortal(
    <div ref={tooltip} id={id} role="tooltip" className="person-tooltip">
      <span>{isSelf ? t('{{v0}} (Me)', { v0: label }) : label}</span>
      {trimmedName && trimmedEmail && !isSame && <small>{trimmedEmail}</small>}
    </div>,
    document.body,
  )
}
