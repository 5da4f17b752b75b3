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
  const arrow = (direction: -1 | 1, canGo: boolean) => ({
    // Disabled it would lose the focus at the last page.
    'aria-disabled': !canGo,
    onPointerDown: () => press?.(true),
    onPointerUp: release,
    onPointerCancel: release,
    onPointerLeave: release,
    onClick: () => canGo && go(direction),
  })
  return (
    <div className="agenda-navigation">
      <IconButton title={t('Previous meetings')} {...arrow(-1, hasPrevious)}>
        <ChevronLeft aria-hidden />
      </IconButton>
      <IconButton title={t('More upcoming meetings')} {...arrow(1, hasNext)}>
        <ChevronRight aria-hidden />
      </IconButton>
    </div>
  )
}
