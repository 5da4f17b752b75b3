import { messageOf } from '#common/message-of.ts'
import { t } from '#renderer/data/texts.ts'

const longest = 85

/** What a failure of the browser means to its user: services and the main process also tell of their insides. */
export function describeBrowserFailure(failure: unknown) {
  const message = messageOf(failure).replace(/\s+/g, ' ').trim()
  if (/update is waiting/i.test(message))
    return t('Browser update pending. Try again when active work finishes.')
  if (/disconnected|expired|closed|reconnect/i.test(message))
    return t('Browser disconnected. Click the preview to reconnect.')
  if (/timed out|too long/i.test(message)) return t('Browser connection timed out. Please try again.')
  const isForPeople = message.length <= longest && !/error invoking|traceback/i.test(message)
  return isForPeople ? message : t('Could not connect to the browser. Please try again.')
}
