import { Calendar, Phone } from 'lucide-react'
import googleMeet from '#assets/platforms/google-meet.svg'
import phoneAndroid from '#assets/platforms/phone-android.svg'
import phoneIos from '#assets/platforms/phone-ios.svg'
import slack from '#assets/platforms/slack.svg'
import teams from '#assets/platforms/teams.svg'
import whatsapp from '#assets/platforms/whatsapp.svg'
import zoom from '#assets/platforms/zoom.svg'

/** Pictures of the platforms that people meet on. */
export const icons = {
  google_meet: googleMeet,
  teams,
  zoom,
  slack,
  whatsapp,
  'phone-ios': phoneIos,
  'phone-android': phoneAndroid,
}

type PlatformIcon = keyof typeof icons | 'phone' | 'calendar'

const meetingServices = ['google_meet', 'teams', 'zoom', 'slack', 'whatsapp'] as const

/** A phone call shows the phone on which the meeting is looked at, not the one that recorded it. */
export function meetingPlatformIcon(source: string | null | undefined, clientPlatform: string): PlatformIcon {
  if (source === 'phone_call') {
    if (/android/i.test(clientPlatform)) return 'phone-android'
    return /ios|iphone|ipad|mac|darwin/i.test(clientPlatform) ? 'phone-ios' : 'phone'
  }
  return meetingServices.find((service) => service === source) ?? 'calendar'
}

/** Where a meeting took place, beside the text that names it. */
export function MeetingPlatformIcon({ source }: { source?: string | null }) {
  const icon = meetingPlatformIcon(source, navigator.userAgent)
  const shared = { 'data-meeting-platform': icon, 'aria-hidden': true }
  if (icon === 'phone') return <Phone size={14} {...shared} />
  if (icon === 'calendar') return <Calendar size={12} {...shared} />
  return (
    <img
      src={icons[icon]}
      alt=""
      width={14}
      height={14}
      style={{ flex: 'none', objectFit: 'contain' }}
      draggable={false}
      {...shared}
    />
  )
}
