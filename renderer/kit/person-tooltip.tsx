import {
  cloneElement,
  type HTMLAttributes,
  type ReactElement,
  type SyntheticEvent,
  useEffect,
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

/** Says who or what one control stands for. The control keeps its handlers; its own `title` gives way. */
export function PersonTooltip({
  name,
  email,
  isSelf = false,
  showOnClick = false,
  children,
}: PersonTooltipProps) {
  useLocale()
  const id = useId()
  const tooltip = useRef<HTMLDivElement>(null)
  const [anchor, setAnchor] = useState<HTMLElement>()
  const isShown = anchor !== undefined
  const hide = () => setAnchor(undefined)
  const show = ({ currentTarget }: SyntheticEvent<HTMLElement>) =>
    // Its own menu tells more.
    setAnchor(currentTarget.getAttribute('aria-expanded') === 'true' ? undefined : currentTarget)

  useLayoutEffect(() => {
    if (!anchor || !tooltip.current) return
    const side = anchor.getBoundingClientRect().top < 80 ? 'below' : 'above'
    placeBeside(tooltip.current, anchor, { side, align: 'center', distance: 8, margin: 8 })
  })

  useEffect(() => {
    if (!isShown) return
    const listening = new AbortController()
    const options = { capture: true, signal: listening.signal }
    const end = () => setAnchor(undefined)
    window.addEventListener('scroll', end, options)
    window.addEventListener('resize', end, options)
    window.addEventListener('keydown', ({ key }) => key === 'Escape' && end(), options)
    return () => listening.abort()
  }, [isShown])

  const own = children.props
  const control = cloneElement(children, {
    title: undefined,
    // An icon button has no other name than its title.
    'aria-label': own['aria-label'] ?? (children.type === IconButton ? own.title : undefined),
    'aria-describedby': isShown ? id : own['aria-describedby'],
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

  const [trimmedName, trimmedEmail] = [name?.trim(), email?.trim()]
  const label = trimmedName || trimmedEmail || t('Unassigned')
  const isSame = trimmedName?.toLocaleLowerCase(getLocale()) === trimmedEmail?.toLocaleLowerCase(getLocale())
  return (
    <>
      {control}
      {anchor &&
        createPortal(
          <div ref={tooltip} id={id} role="tooltip" className="person-tooltip">
            <span>{isSelf ? t('{{v0}} (Me)', { v0: label }) : label}</span>
            {trimmedName && trimmedEmail && !isSame && <small>{trimmedEmail}</small>}
          </div>,
          document.body,
        )}
    </>
  )
}
