import { ChevronLeft, ChevronRight } from 'lucide-react'
import { t } from '#renderer/data/texts.ts'
import { IconButton } from '#renderer/kit/icon-button.tsx'

type AgendaNavigationProps = {
  hasPrevious: boolean
  hasNext: boolean
  go: (direction: -1 | 1) => void
  /** Tells when an arrow is held down, and when it is let go. */
  press?: (isPressed: boolean) => void
}

export function AgendaNavigation({ hasPrevious, hasNext, go, press }: AgendaNavigationProps) {
  const release = () => press?.(false)
  const arrow = (direction: -1 | 1) => ({
    onPointerDown: () => press?.(true),
    onPointerUp: release,
    onPointerCancel: release,
    onPointerLeave: release,
    onClick: () => go(direction),
  })
  return (
    <div className="agenda-navigation">
      <IconButton title={t('Previous meetings')} disabled={!hasPrevious} {...arrow(-1)}>
        <ChevronLeft aria-hidden />
      </IconButton>
      <IconButton title={t('More upcoming meetings')} disabled={!hasNext} {...arrow(1)}>
        <ChevronRight aria-hidden />
      </IconButton>
    </div>
  )
}
