/*
 * Draws a dot that is exposed as an image with a label, whose default text is looked up at each
 * render.
 */
import { t } from '#renderer/data/texts.ts'
import './unread-dot.css'

export function UnreadDot({ label = t('Unread activity') }) {
  return <i className="unread-dot" role="img" aria-label={label} />
}
