/**
 * Points the tab's icon link at the unread picture and back to the address it had at creation;
 * without such a link, marking does nothing.
 */
const unreadIcon = '/favicon-unread.svg?v=blue-dot-overlay-9'

/** Marks the tab's icon while something is unread. */
export function createUnreadIcon() {
  const link = document.querySelector<HTMLLinkElement>('link[rel~="icon"][href]')
  const ownIcon = link?.getAttribute('href') ?? ''

  return function mark(isUnread: boolean) {
    if (!link || !ownIcon) return
    link.setAttribute('href', isUnread ? unreadIcon : ownIcon)
    if (isUnread) link.dataset.notification = 'unread'
    else delete link.dataset.notification
  }
}
