import type { ReactNode } from 'react'

/** What the recording tells the transcript beside it. */
export type TranscriptPlayback = {
  /** There is a recording, so a time in the transcript can be jumped to. */
  available: boolean
  /** In seconds. */
  time: number
  /** The passage that is being played; -1 for none. */
  activeIndex: number
  /** That passage is out of sight. */
  showScrollToNow: boolean
  scrollToNow: () => void
  seek: (seconds: number) => void
}

export type PlaybackProps = {
  /** The meeting's. */
  id: string
  /** Seconds that the caller wants to hear; a new value jumps there. */
  initialSeek?: number
  segmentStarts: readonly number[]
  /** The transcript is on view. */
  active: boolean
  children: (playback: TranscriptPlayback) => ReactNode
}

const silent: TranscriptPlayback = {
  available: false,
  time: 0,
  activeIndex: -1,
  showScrollToNow: false,
  scrollToNow() {},
  seek() {},
}

/** A meeting's recording, and the transcript that follows it. */
export function MeetingPlayback({ children }: PlaybackProps) {
  return children(silent)
}
