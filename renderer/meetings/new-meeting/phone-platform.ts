import { t } from '#renderer/data/texts.ts'

/** Where a phone's apps come from, and what its own telephone can record. */
export function describePhone(userAgent: string) {
  const isAndroid = /android/i.test(userAgent)
  const host = isAndroid ? 'play.google.com' : 'apps.apple.com'
  return {
    /** How the service names the platform. */
    platform: isAndroid ? 'android' : 'ios',
    storeName: () => (isAndroid ? 'Google Play' : t('the App Store')),
    /** The page follows this address by itself, so it leads to the store or nowhere. */
    storeAddress(address: unknown) {
      const url = typeof address === 'string' ? URL.parse(address) : null
      return url?.protocol === 'https:' && url.host === host ? url.href : undefined
    },
    callSteps: isAndroid ? androidSteps : appleSteps,
    callHelp: isAndroid
      ? 'https://support.google.com/phoneapp/search?q=record+calls'
      : 'https://support.apple.com/kb/index?page=search&q=record+and+transcribe+a+call+on+iphone',
  }
}

const androidSteps = [
  ['Record:', 'During your call in Phone, tap Record. Everyone hears an announcement.'],
  ['Select:', 'After the call, open your call history and select the recording.'],
  ['Add:', 'Tap Share → Tandelo. Notes get created like any other meeting!'],
] as const

const appleSteps = [
  ['Record:', 'During your call in Phone, tap More (…) → Call Recording. Everyone hears an announcement.'],
  ['Select:', 'After the call, open Notes → Call Recordings and select the recording.'],
  [
    'Add:',
    'Open the recording’s menu (…) → Share Audio → Tandelo. Notes get created like any other meeting!',
  ],
] as const

export const phone = describePhone(navigator.userAgent)
