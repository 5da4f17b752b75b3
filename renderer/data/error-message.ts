const lostConnection = /fetch failed|failed to fetch|network|connection.*lost|load failed|offline/i
const technical =
  /native run|run transport|agent runtime|signal timed out|exception|traceback|\.swift:\d|stack trace|sqlstate/i

/** What a user reads about a failure in a chat; the caller translates it. A service's own explanation passes. */
export function chatErrorMessage(error: unknown) {
  const text = error instanceof Error ? error.message : typeof error === 'string' ? error : ''
  if (lostConnection.test(text)) return 'Connection lost. Please try again.'
  const unhelpful =
    !text ||
    isForProgrammers(error) ||
    text === 'I ran into an error. Please try again.' ||
    technical.test(text) ||
    text.length > 250
  return unhelpful ? 'Something went wrong. Please try again.' : text
}

/** What the platform says when an answer isn't what was agreed. */
function isForProgrammers(error: unknown) {
  return error instanceof TypeError || error instanceof SyntaxError
}

/** What a user reads about a message that did not go out; the caller translates it. */
export function messageSendErrorMessage(error: unknown) {
  return error instanceof Error && error.message.startsWith('Message saved')
    ? 'Message saved, but bot startup wasn’t confirmed. Please try again.'
    : 'Message didn’t send. Please try again.'
}
