import { useEffect, useEffectEvent, useState } from 'react'
import { ofType, useLiveUpdates } from '#renderer/data/events.ts'
import { useLibraryResources } from '#renderer/data/library-cache.ts'
import { meetings } from '../meetings.ts'
import { blockDays } from './agenda-pages.ts'
import { dayAfter, dayKey } from './calendar-time.ts'

/**
 * What the calendar has in the blocks `from` to `until`, counted from today, for as long as a view shows it. Until a
 * calendar is known to be connected, only the block `current` is read.
 */
export function useCalendar(now: Date, current: number, [from, until]: readonly [number, number]) {
  const { agenda } = meetings()
  const start = (index: number) => dayAfter(now, index * blockDays)
  const block = agenda.block(start(current))
  useLibraryResources([agenda.lastDays])
  const [snapshot] = useLibraryResources([block])
  const { connected } = snapshot?.data?.agenda ?? agenda.recall(start(current)) ?? {}
  const others = Array.from({ length: connected ? until - from : 0 }, (_, index) => from + index)
  const otherBlocks = others.map((index) => agenda.block(start(index)))
  const otherSnapshots = useLibraryResources(otherBlocks)
  const snapshots = new Map(others.map((index, place) => [index, otherSnapshots[place]]))
  snapshots.set(current, snapshot)

  /** One block's events: what was on screen of them last, until the service has answered. */
  const read = (index: number) => snapshots.get(index)?.data?.agenda ?? agenda.recall(start(index))

  const keys = [block, ...otherBlocks].map(({ key }) => key).join(' ')
  // biome-ignore lint/correctness/useExhaustiveDependencies: the keys tell whether others are meant.
  useEffect(() => agenda.show([...new Set([block, ...otherBlocks])]), [agenda, keys])
  useEffect(() => () => agenda.show([]), [agenda])
  useEffect(() => {
    const indexes = [...snapshots.keys()].sort((one, other) => one - other)
    const answers = indexes.map((index) => snapshots.get(index)?.data?.agenda)
    const gap = answers.indexOf(undefined)
    const known = gap < 0 ? answers : answers.slice(0, gap)
    const [first = 0] = indexes
    if (connected === undefined || !known.length) return
    // Fewer days than are remembered already come from a calendar that is still being read.
    if (gap >= 0 && agenda.recall(start(first + gap))) return
    agenda.remember(start(first), start(first + known.length), {
      connected,
      items: known.flatMap((answer) => answer?.items ?? []),
    })
  })

  const refreshOld = useEffectEvent(() => snapshot && agenda.refreshOld(block, snapshot))
  const today = dayKey(now)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them is a reason to look how old the block is.
  useEffect(() => refreshOld(), [block.key, snapshot?.data, today])
  useComingBack(refreshOld)
  useLiveUpdates(agenda.refresh, ofType('connectors', 'calendar', 'recording-preferences'))

  return {
    read,
    connected,
    isLoading: !read(current) && Boolean(snapshot?.loading),
    error: [...snapshots.values()].find((known) => known?.error)?.error,
  }
}

/** The time, to the minute: meetings end, days begin, and computers travel. */
export function useMinutes() {
  const [now, setNow] = useState(() => new Date())
  // Behind an open meeting the list is only hidden, and its time stands still. Whoever comes back gets the focus in a row
  // that stands under its new day already.
  if (Date.now() - now.getTime() > 60_000) setNow(new Date())
  useEffect(() => {
    const timer = setInterval(() => setNow(new Date()), 60_000)
    return () => clearInterval(timer)
  }, [])
  useComingBack(() => setNow(new Date()))
  return now
}

/** Calls `act` whenever the user comes back to the window. */
function useComingBack(act: () => void) {
  const actNow = useEffectEvent(act)
  useEffect(() => {
    const coming = new AbortController()
    const { signal } = coming
    window.addEventListener('focus', () => actNow(), { signal })
    document.addEventListener('visibilitychange', () => !document.hidden && actNow(), { signal })
    return () => coming.abort()
  }, [])
}
