import { useEffect, useRef, useState } from 'react'
import type { OverlayState } from '#bridge/contract.ts'
import { t } from '#renderer/data/texts.ts'
import { CommandButton } from './command-button.tsx'
import type { Overlay } from './overlay.ts'

/** How long both questions wait for an answer. */
const answerTime = 6_000
const tick = 50

/** Milliseconds until the deadline; all of them while there is none. A countdown that is held stands still. */
function useRemaining(deadline: number | null, heldAt: number | null = null) {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    if (deadline === null || heldAt !== null) return
    const timer = setInterval(() => setNow(Date.now()), tick)
    return () => clearInterval(timer)
  }, [deadline, heldAt])
  return deadline === null ? answerTime : Math.max(0, deadline - (heldAt ?? now))
}

const progress = (remaining: number) => ({
  '--progress': Math.min(1, Math.max(0, 1 - remaining / answerTime)),
})

type ChoiceProps = { overlay: Overlay; recording: OverlayState }

/** A call is being recorded, and will be kept unless its user says no. */
export function StartCountdown({ overlay, recording }: ChoiceProps) {
  const remaining = useRemaining(recording.deadline, recording.countdownPausedAt)
  return (
    <div className="choices">
      <CommandButton
        overlay={overlay}
        command="record-now"
        className="button primary"
        title={t('Keep recording')}
        style={progress(remaining)}
      >
        <span>{t('Keep recording')}</span>
      </CommandButton>
      <CommandButton overlay={overlay} command="dismiss" className="button">
        <span>{t("Don't record")}</span>
      </CommandButton>
    </div>
  )
}

/** The meeting has ended, and its recording will unless its user says no. That time counts once they can see it. */
export function EndPrompt({
  overlay,
  recording: { endPromptId, endDeadline },
  onSeen,
}: ChoiceProps & { onSeen: (id: string) => Promise<void> }) {
  const remaining = useRemaining(endDeadline)
  const finish = useRef<HTMLButtonElement>(null)

  useEffect(() => {
    if (!endPromptId) return
    let isCurrent = true
    let next = 0
    function look() {
      if (!isCurrent || !endPromptId) return
      if (isOnScreen(finish.current)) void onSeen(endPromptId).catch(() => {})
      else next = window.setTimeout(look, tick)
    }
    // Two frames later it has been painted.
    requestAnimationFrame(() => requestAnimationFrame(look))
    return () => {
      isCurrent = false
      clearTimeout(next)
    }
  }, [endPromptId, onSeen])

  return (
    <div className="choices">
      <CommandButton
        ref={finish}
        overlay={overlay}
        command="stop"
        className="button primary"
        title={t('Automatically finishes in {{count}} seconds', { count: Math.ceil(remaining / 1000) })}
        style={progress(remaining)}
      >
        <span>{t('Finish')}</span>
      </CommandButton>
      <CommandButton overlay={overlay} command="continue-recording" className="button">
        <span>{t('Keep Recording')}</span>
      </CommandButton>
    </div>
  )
}

function isOnScreen(button: HTMLButtonElement | null) {
  if (!button || button.disabled || document.visibilityState !== 'visible') return false
  const { width, height, left, top, right, bottom } = button.getBoundingClientRect()
  return width > 0 && height > 0 && left >= 0 && top >= 0 && right <= innerWidth && bottom <= innerHeight
}
