import { useState } from 'react'
import { useStore } from 'zustand'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { meetings } from '../meetings.ts'
import type { AgendaState } from './agenda.ts'
import { type AgendaPage, agendaPage, blockDays, mergeCalendarEvents, phoneDays } from './agenda-pages.ts'
import { useCalendar, useMinutes } from './use-calendar.ts'

/** A page is made of its own block and those after it. */
const blocksOfPage = 3

/** Renders again when the selected part of the agenda's state changes. */
export function useAgendaState<Part>(select: (state: AgendaState) => Part): Part {
  return useStore(meetings().agenda.store, select)
}

/** The agenda's pages, and the one that the user has turned to. */
export function useAgenda(searchQuery: string) {
  const now = useMinutes()
  const isPhone = usePhoneLayout()
  /** The phone has the neighbouring pages beside this one, ready to be swiped to. */
  const isPaged = isPhone && !searchQuery.trim()
  /** Where each page begins that was turned over, and last the one on screen. */
  const [offsets, setOffsets] = useState([0])
  const offset = offsets.at(-1) ?? 0
  const [direction, setDirection] = useState(0)
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(new Set())

  const block = Math.floor(offset / blockDays)
  // The next page may begin after all that this one is made of.
  const range = isPaged ? ([0, block + 2 * blocksOfPage] as const) : ([block, block + blocksOfPage] as const)
  const calendar = useCalendar(now, block, range)

  function blocksOf(offset: number) {
    const first = Math.floor(offset / blockDays)
    return Array.from({ length: blocksOfPage }, (_, index) => calendar.read(first + index)?.items)
  }

  function pageAt(offset: number) {
    const blocks = blocksOf(offset)
    const gap = blocks.indexOf(undefined)
    const events = mergeCalendarEvents(gap < 0 ? blocks : blocks.slice(0, gap))
    return agendaPage(offset, events, { now, searchQuery, isPhone })
  }

  /** Whether nothing that is still to be read can change a phone's page. */
  const isComplete = ({ offset, days }: AgendaPage) =>
    days.length === phoneDays || !blocksOf(offset).includes(undefined)

  const page = pageAt(offset)
  const pages: AgendaPage[] = isPaged ? [...offsets.slice(0, -1).map(pageAt), page] : [page]
  for (let last = page; isPaged && isComplete(last); ) {
    last = pageAt(last.next)
    if (!last.hasEvents || !isComplete(last)) break
    pages.push(last)
  }

  /** The pages as they were when the phone's strip began to move: until it rests, more may only come at its end. */
  const [held, setHeld] = useState<readonly AgendaPage[] | null>(null)
  const lastHeld = held?.at(-1)?.offset ?? 0
  const shownPages = held ? [...held, ...pages.filter(({ offset }) => offset > lastHeld)] : pages

  function toggle(day: string) {
    const next = new Set(expanded)
    if (!next.delete(day)) next.add(day)
    setExpanded(next)
  }

  return {
    now,
    isPaged,
    connected: calendar.connected,
    error: calendar.error,
    isLoading: calendar.isLoading || (isPaged && calendar.connected && !calendar.error && !isComplete(page)),
    page,
    pages: shownPages,
    /** How many pages stand before the one on screen. */
    current: offsets.length - 1,
    expanded,
    toggle,
    /** The side that the page on screen came from. */
    direction,
    turn(direction: -1 | 1) {
      setDirection(direction)
      setOffsets(direction > 0 ? [...offsets, page.next] : offsets.slice(0, -1))
    },
    isMoving: held !== null,
    startMoving: () => setHeld((known) => known ?? pages),
    /** The phone's strip has come to rest at a page; those that were left are folded. */
    settle(index: number) {
      setHeld(null)
      if (index === offsets.length - 1) return
      setOffsets(shownPages.slice(0, index + 1).map(({ offset }) => offset))
      setExpanded(new Set())
    },
  }
}
