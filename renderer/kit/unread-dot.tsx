import { t } from '#renderer/data/texts.ts'
import './unread-dot.css'

export function UnreadDot() {
  return <i className="unread-dot" role="img" aria-label={t('Unread activity')} />
}
