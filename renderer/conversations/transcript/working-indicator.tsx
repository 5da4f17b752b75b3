import { useLastShown } from '../use-last-shown.ts'
import './working-indicator.css'

type WorkingIndicatorProps = {
  visible: boolean
  /** What the bot is doing; may be empty. */
  activity: string
}

const leavingTime = 100

/** Shows that the bot is at work, and with what. */
export function WorkingIndicator({ visible, activity }: WorkingIndicatorProps) {
  const { shown, isLeaving } = useLastShown(visible ? activity : null, leavingTime)
  if (shown === null) return null
  return (
    <div
      className={isLeaving ? 'working-indicator leaving' : 'working-indicator'}
      role="status"
      aria-hidden={isLeaving}
    >
      <span className="dots" aria-hidden>
        <i />
        <i />
        <i />
      </span>
      <small key={shown}>{shown}</small>
    </div>
  )
}
