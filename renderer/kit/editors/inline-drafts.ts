import { toast } from 'sonner'
import { isFinalRefusal } from '#common/answer-error.ts'
import { account } from '#renderer/data/account.ts'
import { ApiRequestError } from '#renderer/data/client.ts'
import { createRetryTimer } from '#renderer/data/retry-timer.ts'
import { t } from '#renderer/data/texts.ts'
import { draftOnDevice, keepOnDevice } from './drafts-on-device.ts'

/** One field's text between the keyboard and the service. Every change makes a new object. */
export type InlineDraft = {
  text: string
  /** The text known to be saved. */
  base: string
  saving: boolean
  /** Why the last save failed, for the user to read; empty when it didn't. */
  error: string
  /** The last save succeeded and nothing has happened since. */
  saved: boolean
}

/** Saves `text` where `base` was. What it throws is shown to the user. */
export type SaveDraft = (text: string, base: string) => Promise<unknown>

export type DraftEntry = {
  key: string
  state: InlineDraft
  listeners: Set<() => void>
  /** A view has shown this draft; before that it is still being drawn and must not be dropped. */
  wasShown: boolean
  timer?: ReturnType<typeof setTimeout>
  flight?: Promise<void>
  binding?: { save: SaveDraft }
  /** A failed save puts the saved text back, for callers that keep their own record of it. */
  isOptimistic: boolean
  /** The next save runs even though the text is the saved one. */
  force: boolean
  /** What is typed saves itself after a while, and so is worth keeping on the device until then. */
  savesItself: boolean
  /** The last save failed because the service was out. */
  isHeldUp: boolean
}

const autosaveDelay = 800
const mostEntries = 300
const entriesKept = 250

/** The drafts of all fields, oldest first. They outlive their editors; what is unsaved outlives the page, too. */
export const drafts = new Map<string, DraftEntry>()

/** An outage is no reason to ask the user: what it held up is saved once the service is back. */
const retries = createRetryTimer(saveHeldUp)

if (globalThis.window) {
  window.addEventListener('pagehide', () => {
    for (const entry of drafts.values()) if (!isClean(entry.state)) keepOnDevice(entry.key, entry)
  })
  window.addEventListener('online', () => {
    retries.end()
    saveHeldUp()
  })
}

const isClean = ({ text, base }: InlineDraft) => text === base

/** Finds the draft of a field or makes one from its saved value. */
export function openDraft(key: string, value: string) {
  const known = drafts.get(key)
  if (known) return known
  const left = draftOnDevice(key)
  const entry: DraftEntry = {
    key,
    state: { text: value, base: value, ...left, saving: false, error: '', saved: false },
    listeners: new Set(),
    wasShown: false,
    isOptimistic: false,
    force: false,
    savesItself: left !== undefined,
    isHeldUp: false,
  }
  drafts.set(key, entry)
  if (drafts.size > mostEntries) dropIdleDrafts()
  return entry
}

/** Whether something was typed under this key that the record doesn't have yet. */
export function hasUnsavedDraft(key: string) {
  const state = drafts.get(key)?.state
  return state ? !isClean(state) || state.saving || state.error !== '' : draftOnDevice(key) !== undefined
}

function dropIdleDrafts() {
  for (const [key, { state, listeners, wasShown, flight }] of drafts) {
    if (drafts.size <= entriesKept) return
    if (wasShown && !listeners.size && !flight && isClean(state)) drafts.delete(key)
  }
}

export function watchDraft(entry: DraftEntry, listener: () => void) {
  entry.wasShown = true
  entry.listeners.add(listener)
  return () => void entry.listeners.delete(listener)
}

export function publish(entry: DraftEntry, changes: Partial<InlineDraft>) {
  entry.state = { ...entry.state, ...changes }
  for (const listener of [...entry.listeners]) listener()
}

export function changeDraft(entry: DraftEntry, text: string, autoSave = true) {
  entry.savesItself = autoSave
  publish(entry, { text, saved: false, ...(entry.isOptimistic && { error: '' }) })
  clearTimeout(entry.timer)
  if (autoSave && !entry.state.error) entry.timer = setTimeout(() => void flush(entry), autosaveDelay)
}

/** Gives up what was typed for the caller's value, unless it is just being saved. */
export function resetDraft(entry: DraftEntry, value: string) {
  clearTimeout(entry.timer)
  if (entry.state.saving) return
  entry.force = false
  entry.isHeldUp = false
  publish(entry, { text: value, base: value, error: '', saved: false })
  keepOnDevice(entry.key, entry)
}

/**
 * Saves what is unsaved and settles once the draft is clean or shows an error; it never rejects.
 * A shown error holds every save back until the user retries, or the service is back after an outage.
 */
export async function flush(entry: DraftEntry, retry = false, force = false): Promise<void> {
  if (force) entry.force = true
  clearTimeout(entry.timer)
  if (entry.flight) {
    await entry.flight
    if (!entry.state.error) await flush(entry)
    return
  }
  const { binding, state } = entry
  if ((isClean(state) && !entry.force) || (state.error && !retry) || !binding) return

  entry.flight = save(entry, binding.save)
  await entry.flight
  if (!entry.state.error && !isClean(entry.state)) await flush(entry)
}

function saveHeldUp() {
  for (const entry of drafts.values()) if (entry.isHeldUp && !entry.flight) void flush(entry, true)
}

async function save(entry: DraftEntry, send: SaveDraft) {
  const { text, base, error: before } = entry.state
  // Taken now, so that a save forced while this one runs still follows it.
  const wasForced = entry.force
  entry.force = false
  // What is tried again by itself says so only when it succeeds: its field would flicker with every try.
  publish(entry, { saving: true, error: entry.isHeldUp ? before : '', saved: false })
  keepOnDevice(entry.key, entry)
  const { signal } = account()
  try {
    await send(text, base)
    entry.isHeldUp = false
    retries.reset()
    publish(entry, { base: text, error: '', saved: true })
  } catch (failure) {
    const error = (failure instanceof Error && failure.message) || t('Could not save. Your draft is kept.')
    entry.force = !entry.isOptimistic && (wasForced || entry.force)
    // What the user typed meanwhile is not what failed.
    const isRolledBack = entry.isOptimistic && entry.state.text === text
    publish(entry, { error, ...(isRolledBack && { text: base }) })
    // Nobody would see it where it was typed.
    if (!entry.listeners.size && !entry.isHeldUp && !signal.aborted) toast.error(error, { id: entry.key })
    entry.isHeldUp = !entry.isOptimistic && failure instanceof ApiRequestError && !isFinalRefusal(failure)
    if (entry.isHeldUp) retries.schedule()
  }
  // Both at once, so that whoever hears of the end may save again.
  entry.flight = undefined
  publish(entry, { saving: false })
  keepOnDevice(entry.key, entry)
}
