import type { SourceHint } from './live-audio-sources.ts'

type Segment = { text: string; speaker: string; start: number; end: number; resumed?: unknown }

const mostSegments = 1_000

/** A turn as a bot reads it: who said what at which second, and whether it came from the user's own microphone. */
export function sourceStampedText(
  text: string,
  segments?: unknown,
  hint: (start: number, end: number) => SourceHint = () => 'unknown',
) {
  const isUsable = Array.isArray(segments) && segments.length > 0 && segments.length <= mostSegments
  if (!isUsable || !segments.every(isSegment)) return `[source_hint=unknown]\n${text}`
  return segments
    .map(({ text, speaker, start, end, resumed }) => {
      const notice = resumed ? '[Live transcription resumed — speaker labels reset]\n' : ''
      return `${notice}[${start.toFixed(2)}s | source_hint=${hint(start, end)}] ${speaker}: ${text}`
    })
    .join('\n')
}

function isSegment(value: unknown): value is Segment {
  const { text, speaker, start, end } = Object(value)
  return (
    typeof text === 'string' && typeof speaker === 'string' && Number.isFinite(start) && Number.isFinite(end)
  )
}
