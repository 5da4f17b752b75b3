import { getLocale, t } from '#renderer/data/texts.ts'
import { type PickerOption, SettingsPicker } from './settings-picker.tsx'

/** Making one takes longer than using it a thousand times, and there are hundreds of zones. */
const clocks = new Map<string, Intl.DateTimeFormat>()

/** Undefined for a zone that this device doesn't know: it may have been chosen on a newer one. */
function timeIn(timeZone: string) {
  const locale = getLocale()
  const key = `${locale} ${timeZone}`
  try {
    const clock =
      clocks.get(key) ?? new Intl.DateTimeFormat(locale, { timeZone, hour: 'numeric', minute: '2-digit' })
    clocks.set(key, clock)
    return clock.format()
  } catch {
    return undefined
  }
}

/** Zones are named as the world's register names them. */
export const readableTimezone = (zone: string) => zone.replaceAll('_', ' ')

type TimezonePickerProps = {
  /** "system", or the name of a zone. */
  value: string
  /** This device's zone. */
  detected: string
  disabled?: boolean
  onChoose: (value: string) => void
}

/** Every time zone, with the time that it is there. */
export function TimezonePicker({ value, detected, disabled, onChoose }: TimezonePickerProps) {
  // The time is asked for once the picker is open.
  const option = (value: string, label: string, zone: string): PickerOption<string> => ({
    value,
    label,
    get detail() {
      return timeIn(zone)
    },
  })
  const chosen = value === 'system' ? [] : [value]
  const zones = [...new Set([detected, ...chosen, 'UTC', ...Intl.supportedValuesOf('timeZone')])].sort()
  return (
    <SettingsPicker
      label={t('Timezone')}
      texts={{
        select: t('Select timezone'),
        search: t('Search timezone'),
        close: t('Close timezone picker'),
      }}
      value={value}
      options={[
        option('system', t('Auto-detect ({{v0}})', { v0: detected }), detected),
        ...zones.map((zone) => option(zone, readableTimezone(zone), zone)),
      ]}
      disabled={disabled}
      onChoose={onChoose}
    />
  )
}
