/*
 * Picks the refusal text from the channel's name alone; nothing is kept between calls.
 */
import type { DesktopChannels } from '#bridge/contract.ts'
import { t } from './texts.ts'

/**
 * Taken from the contract's call names, so a case with a misspelled channel doesn't compile.
 */
type Channel = keyof DesktopChannels['calls']

/** What a caller that isn't the main window's own page is told. Notifications are dropped without a word. */
export function refusal(channel: Channel) {
  switch (channel) {
    // These two give the only result that isn't a string, so whoever calls this must tell
    // `undefined` from a text.
    case 'message-notification-context':
    case 'message-notification':
      return undefined
    case 'notifications-enabled':
    case 'set-notifications-enabled':
      return 'Untrusted notification settings request'
    case 'permission-guide-dismiss':
      return 'Untrusted permission guide request'
    case 'download-file':
      return t('Invalid download request')
    case 'recording-session':
      return t('Untrusted recording session')
    case 'capture-defaults':
    case 'recording-access':
    case 'recording-permission':
      return t('Untrusted capture request')
    case 'app-theme':
    case 'recording-auth-response':
    case 'recording-refresh':
    case 'recording-state':
    case 'recording-live-snapshot':
    case 'recording-command':
    case 'recording-remove':
    case 'recording-retry':
    case 'settings-update-state':
    case 'settings-update-automatic':
    case 'settings-update-check':
      return t('Untrusted recording command')
    // A channel that is added to the contract without a case of its own still compiles and is
    // refused with this general text.
    default:
      return 'Untrusted request'
  }
}
