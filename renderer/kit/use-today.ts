import { useSyncExternalStore } from 'react'
import { localDay } from './dates.ts'

const views = new Set<() => void>()
let today = ''
let timer: ReturnType<typeof setInterval> | undefined

function look() {
  const day = localDay()
  if (day === today) return
  today = day
  for (const changed of views) changed()
}

/** One timer for all views. A computer that slept through midnight is looked at again when somebody returns to it. */
function watchDay(changed: () => void) {
  if (views.size === 0) {
    timer = setInterval(look, 60_000)
    addEventListener('focus', look)
  }
  views.add(changed)
  look()
  return () => {
    views.delete(changed)
    if (views.size > 0) return
    clearInterval(timer)
    removeEventListener('focus', look)
  }
}

function currentDay() {
  if (!today) today = localDay()
  return today
}

/** "2026-12-24": the user's calendar day, also after midnight. */
export const useToday = () => useSyncExternalStore(watchDay, currentDay)
