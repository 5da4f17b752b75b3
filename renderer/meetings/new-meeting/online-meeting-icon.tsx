/*
 * Draws a globe with a badge over its lower right as one SVG. The badge is used twice: black and
 * thickened in a mask, where it cuts the gap out of the globe, and then plainly on top.
 */
import { Globe, Mic } from 'lucide-react'
import { useId } from 'react'
import { MeetingBotGlyph } from '#renderer/kit/meeting-bot-icon.tsx'

/** A globe that gives way in a thin ring to its badge: a microphone, or the assistant that joins. */
export function OnlineMeetingIcon({ invite = false }: { invite?: boolean }) {
  // References like `url(#…)` search the whole document, so two icons on a page need different
  // ids.
  const id = useId()
  const Badge = invite ? MeetingBotGlyph : Mic
  // The badge is 16 wide and ends at the right edge: 10 + 16 = 26, or 8 + 16 = 24. Change `left`
  // and `width` together.
  const left = invite ? 10 : 8
  const width = invite ? 26 : 24
  return (
    <svg
      className="online-meeting-icon"
      viewBox={`0 0 ${width} 24`}
      width={invite ? 23 : 21}
      height={21}
      aria-hidden
    >
      <filter id={`${id}-edge`} x="-20%" y="-20%" width="140%" height="140%">
        <feGaussianBlur stdDeviation={0.65} />
        <feComponentTransfer>
          <feFuncA type="linear" slope={40} intercept={-2} />
        </feComponentTransfer>
      </filter>
      <mask id={`${id}-mask`} maskUnits="userSpaceOnUse" x={0} y={0} width={width} height={24}>
        <path fill="white" d={`M0 0h${width}v24H0z`} />
        <g color="black" filter={`url(#${id}-edge)`}>
          <Badge x={left} y={7} size={16} fill="black" />
        </g>
      </mask>
      <g mask={`url(#${id}-mask)`}>
        <Globe size={20} />
      </g>
      <Badge x={left} y={7} size={16} />
    </svg>
  )
}
