/*
 * Words a playing time and the time that a recording is still kept.
 */
import { t } from '#renderer/data/texts.ts'

const day = 86_400_000

/** "0:07", "59:59", "1:02:05" */
export function playbackClock(seconds?: number) {
  // `|| 0` catches NaN too, which Math.max would pass on.
  const whole = Math.max(0, Math.floor(seconds || 0))
  const [hours, minutes] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60]
  const twoDigits = (value: number) => String(value).padStart(2, '0')
  return [...(hours ? [hours, twoDigits(minutes)] : [minutes]), twoDigits(whole % 60)].join(':')
}

/** How long a recording is still kept; nothing when nobody knows. */
export function expiryLabel(retentionEnd = '') {
  // Rounded up, so a last hour counts as a day; an unreadable date gives NaN.
  const days = Math.ceil((Date.parse(retentionEnd) - Date.now()) / day)
  if (!Number.isFinite(days)) return undefined
  if (days <= 0) return t('Expired')
  // 44 days are 1.47 months and give 1; 45 are 1.5 and give 2.
  return days < 30
    ? t('Expires in {{count}} days', { count: days })
    : t('Expires in {{count}} months', { count: Math.round(days / 30) })
}
