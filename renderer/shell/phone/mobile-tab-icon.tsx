/*
 * Draws a dock icon in one of two styles. Outlines come from lucide, except for the calendar,
 * which is drawn here in both styles; filled icons are paths of their own. The paths rely on the
 * even-odd rule: a shape inside another cuts a hole, and a third one inside that is filled again.
 */
import { SquareCheck, Users } from 'lucide-react'

/**
 * Centres of the dots. Each becomes a circle of two half arcs with radius 1.1: for `[8, 13]` the
 * pen starts at x 6.9, goes round to 9.1 and back.
 */
const dots = [
  [8, 13],
  [12, 13],
  [16, 13],
  [8, 17],
  [12, 17],
]
  .map(([x, y]) => `M${x} ${y}m-1.1 0a1.1 1.1 0 1 0 2.2 0a1.1 1.1 0 1 0 -2.2 0z`)
  .join('')

const calendarFrame =
  'M8 2a1 1 0 0 1 1 1v1h6V3a1 1 0 1 1 2 0v1h1a3 3 0 0 1 3 3v12a3 3 0 0 1-3 3H6a3 3 0 0 1-3-3V7a3 3 0 0 1 3-3h1V3a1 1 0 0 1 1-1z'

/**
 * The two inner shapes hollow out the frame, so the dots inside the lower one are filled. In the
 * filled calendar they lie directly on the frame and become holes.
 */
const calendarOutline = `${calendarFrame}M5 8.5h14V7a1 1 0 0 0-1-1H6a1 1 0 0 0-1 1zM5 10.5V19a1 1 0 0 0 1 1h12a1 1 0 0 0 1-1v-8.5z${dots}`

const paths = {
  calendar: `${calendarFrame}M5 8.3h14v1.4H5z${dots}`,
  actions:
    'M6 3h12a3 3 0 0 1 3 3v12a3 3 0 0 1-3 3H6a3 3 0 0 1-3-3V6a3 3 0 0 1 3-3zM16.7 9.7a1 1 0 0 0-1.4-1.4L11 12.6l-1.8-1.8a1 1 0 0 0-1.4 1.4l2.5 2.5a1 1 0 0 0 1.4 0z',
  team: 'M9 3a4.5 4.5 0 1 1 0 9a4.5 4.5 0 0 1 0-9zM9 13.5c4.4 0 7.5 2.7 7.5 6.3c0 .7-.5 1.2-1.2 1.2H2.7c-.7 0-1.2-.5-1.2-1.2c0-3.6 3.1-6.3 7.5-6.3zM15 3.1a4.5 4.5 0 1 1 0 8.8a6.5 6.5 0 0 0 0-8.8zM18.2 21h3.1c.7 0 1.2-.5 1.2-1.2c0-2.9-2-5.2-5.1-6c.9 1.5 1.3 3.8.8 7.2z',
}

/**
 * Has no calendar, so `name` must be checked against it before the lookup, for the types as well.
 */
const outlines = { actions: SquareCheck, team: Users }

type MobileTabIconProps = { name: keyof typeof paths; selected: boolean }

/** The phone dock's icons, filled where the user is. The dock's buttons name them. */
export function MobileTabIcon({ name, selected }: MobileTabIconProps) {
  const shown = selected ? 'filled' : 'outline'
  if (!selected && name !== 'calendar') {
    const Outline = outlines[name]
    return <Outline size={24} data-tab-icon={shown} aria-hidden />
  }
  // Reached by every selected icon, but unselected only by the calendar, which is why its outline
  // is the sole alternative to `paths`.
  return (
    <svg
      width={24}
      height={24}
      viewBox="0 0 24 24"
      fill="currentColor"
      fillRule="evenodd"
      data-tab-icon={shown}
      aria-hidden="true"
    >
      <path d={selected ? paths[name] : calendarOutline} />
    </svg>
  )
}
