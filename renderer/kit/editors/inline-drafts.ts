import type { MouseEvent } from 'react'
import { type ExternalToast, toast } from 'sonner'
import { isFinalRefusal, statusOf } from '#common/answer-error.ts'
import { type Account, account } from '#renderer/data/account.ts'
import { ApiRequestError } from '#renderer/data/client.ts'
import { watchEvents } from '#renderer/data/events.ts'
import { createRetryTimer } from '#renderer/data/retry-timer.ts'
import { t } from '#renderer/data/texts.ts'
import { isLate } from '#renderer/data/time-limits.ts'
import { draftOnDevice, keepOnDevice } from './drafts-on-device.ts'

/** One field's text between the keyboard and the service. Every change makes a new object. */
type InlineDraft = {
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

/** How the field that was used last saves, and for whom: nothing is saved in another's name. */
type DraftBinding = { account: Account; save: SaveDraft }

export type DraftEntry = {
  key: string
  state: InlineDraft
  listeners: Set<() => void>
  /** A view has shown this draft; before that it is still being drawn and must not be dropped. */
  wasShown: boolean
  timer?: ReturnType<typeof setTimeout>
  flight?: Promise<void>
  /** The text that is on its way, or lost its answer, perhaps in a former page: it may have arrived. */
  sent?: string
  /** What is on its way was sent before. */
  isRepeated?: boolean
  binding?: DraftBinding
  /** A failed save puts the saved text back, for callers that keep their own record of it. */
  isOptimistic: boolean
  /** The next save runs even though the text is the saved one. */
  force: boolean
  /** What is typed saves itself after a while, and so is worth keeping on the device until then. */
  savesItself: boolean
  /** The error that is shown is an outage’s, and its user has decided nothing since. */
  isHeldUp: boolean
}

const autosaveDelay = 800
const entriesKept = 250
const fewestToDrop = 300
/** Thousands of fields may be on screen, none of which can be dropped: then the next look waits for a tenth more. */
let mostEntries = fewestToDrop

/** The drafts of all fields, oldest first. They outlive their editors; what is unsaved outlives the page, too. */
export const drafts = new Map<string, DraftEntry>()

/**
 * What an outage holds up is saved by itself once the service is back, unless its user has decided otherwise meanwhile.
 * Such a try doesn't show: the field stays as it is and can be used, until its text is saved or refused.
 */
const retries = createRetryTimer(saveHeldUp)
watchEvents((event) => event === null && retries.hasten())

function saveHeldUp() {
  for (const entry of drafts.values()) {
    if (!entry.isHeldUp) continue
    // Its user has typed the saved text again.
    if (isSaved(entry)) resetDraft(entry, entry.state.base)
    else void flush(entry, true)
  }
}

if (globalThis.window)
  window.addEventListener('pagehide', () => {
    for (const entry of drafts.values()) {
      // What was refused waits for its user.
      const isLeft = !entry.state.error || entry.isHeldUp
      if (!isClean(entry.state)) keepOnDevice(entry.key, entry, isLeft)
    }
  })

const isClean = ({ text, base }: InlineDraft) => text === base
const isIdle = ({ state, listeners, wasShown, flight }: DraftEntry) =>
  wasShown && !listeners.size && !flight && isClean(state)
const isSaved = ({ state, force }: DraftEntry) => isClean(state) && !force

/** Finds the draft of a field, or makes one from what a page left on the device, or from its saved value. */
export function openDraft(key: string, value: string) {
  const known = drafts.get(key)
  if (known && !isIdle(known)) return known
  const left = draftOnDevice(key)
  if (known && !left) return known
  const entry: DraftEntry = {
    key,
    state: {
      text: left?.text ?? value,
      base: left?.base ?? value,
      saving: false,
      error: '',
      saved: false,
    },
    sent: left?.sent,
    listeners: new Set(),
    wasShown: false,
    isOptimistic: false,
    force: false,
    savesItself: left !== undefined,
    isHeldUp: false,
  }
  drafts.set(key, entry)
  if (drafts.size > mostEntries) {
    dropIdleDrafts()
    mostEntries = Math.max(fewestToDrop, drafts.size * 1.1)
  }
  return entry
}

/** Whether something was typed under this key that the record doesn't have yet. */
export function hasUnsavedDraft(key: string) {
  const state = drafts.get(key)?.state
  return state ? !isClean(state) || state.saving || state.error !== '' : draftOnDevice(key) !== undefined
}

/** Whether what is being saved under this key may have arrived already, sent by this page or by a former one. */
export const isSentAgain = (key: string) => drafts.get(key)?.isRepeated

/** What was saved under this key may have been changed by others since: without unsaved text, `value` counts. */
export function renewDraft(key: string, value: string) {
  const known = drafts.get(key)
  if (known && !hasUnsavedDraft(key)) resetDraft(known, value)
}

/** Saves what a page left of a field when it went: its user may not open that again for long. */
export async function saveLeftDraft(key: string, save: SaveDraft) {
  const entry = openDraft(key, '')
  entry.binding ??= { account: account(), save }
  await flush(entry)
  // Whoever opens the field looks again at the device: another tab may have left something there since.
  if (isClean(entry.state)) entry.wasShown = true
}

function dropIdleDrafts() {
  for (const [key, entry] of drafts) {
    if (drafts.size <= entriesKept) return
    if (isIdle(entry)) drafts.delete(key)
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

export function changeDraft(entry: DraftEntry, text: string, autoSave = true, delay = autosaveDelay) {
  entry.savesItself = autoSave
  // What is typed now waits until its user asks for it to be saved.
  if (!autoSave) entry.isHeldUp = false
  publish(entry, { text, saved: false, ...(entry.isOptimistic && { error: '' }) })
  clearTimeout(entry.timer)
  if (autoSave && !entry.state.error) entry.timer = setTimeout(() => void flush(entry), delay)
}

/** Gives up what was typed for the caller's value, unless it is just being saved. */
export function resetDraft(entry: DraftEntry, value: string) {
  clearTimeout(entry.timer)
  if (entry.state.saving) return
  if (entry.state.error) toast.dismiss(entry.key)
  entry.force = false
  entry.isHeldUp = false
  entry.sent = undefined
  publish(entry, { text: value, base: value, error: '', saved: false })
  keepOnDevice(entry.key, entry)
}

/**
 * Saves what is unsaved and settles once the draft is clean or shows an error; it never rejects.
 * A shown error holds every save back until the user retries, or the service is back after an outage.
 */
export async function flush(entry: DraftEntry, retry = false, force = false): Promise<void> {
  clearTimeout(entry.timer)
  if (entry.flight) {
    await entry.flight
    if (!entry.state.error) await flush(entry, false, force)
    return
  }
  if (force) entry.force = true
  const { binding, state } = entry
  if (isSaved(entry) || (state.error && !retry) || !binding) return
  keepOnDevice(entry.key, entry)
  if (binding.account !== account()) return

  entry.flight = save(entry, binding)
  await entry.flight
  // What was typed meanwhile
  if (!entry.state.error && !isClean(entry.state) && entry.savesItself) await flush(entry)
}

/** The user's own try: it shows itself, also when another one is under way. */
export function retryDraft(entry: DraftEntry) {
  entry.isHeldUp = false
  if (entry.flight) publish(entry, { saving: true, error: '' })
  return flush(entry, true)
}

async function save(entry: DraftEntry, { account, save: send }: DraftBinding) {
  // What may have arrived goes first, also from a former page: it would look like somebody else's words.
  const { base, text: typed } = entry.state
  let unanswered = entry.savesItself ? entry.sent : undefined
  const text = unanswered ?? typed
  entry.sent = text
  entry.isRepeated = unanswered !== undefined
  const isQuiet = entry.isHeldUp
  if (!isQuiet) publish(entry, { saving: true, error: '', saved: false })
  try {
    await send(text, base)
    retries.reset()
    unanswered = undefined
    entry.force = false
    entry.isHeldUp = false
    toast.dismiss(entry.key)
    publish(entry, { base: text, error: '', saved: true })
  } catch (failure) {
    const isHeldUp = isOutage(failure) && !entry.isOptimistic
    if (!isHeldUp) unanswered = undefined
    else if (statusOf(failure) === undefined) unanswered = text
    if (isHeldUp) retries.schedule()
    // That an outage goes on is no news, and whoever has gone finds their text unsaved when they are back.
    const isNews = !(isQuiet && isHeldUp) && !account.signal.aborted
    if (isNews) {
      entry.isHeldUp = isHeldUp
      showFailure(entry, text, failure)
    }
  }
  // Both at once, so that whoever hears of the end may save again.
  entry.flight = undefined
  entry.sent = unanswered
  publish(entry, { saving: false })
  keepOnDevice(entry.key, entry)
}

function showFailure(entry: DraftEntry, sent: string, failure: unknown) {
  const error = (failure instanceof Error && failure.message) || t('Could not save. Your draft is kept.')
  // What the user typed meanwhile is not what failed.
  const isRolledBack = entry.isOptimistic && entry.state.text === sent
  publish(entry, { error, ...(isRolledBack && { text: entry.state.base }) })
  // Nobody would see it where it was typed. What a former page left waits there, unless the record has gone.
  const isUnseen = !entry.listeners.size && (entry.wasShown || isGone(failure))
  if (isUnseen) toast.error(error, { id: entry.key, ...(isGone(failure) && offerCopy(entry)) })
}

/** Of a record that was deleted, its user can only keep what they wrote in it. */
const isGone = (failure: unknown) => statusOf(failure) === 404

function offerCopy(entry: DraftEntry): ExternalToast {
  function copy(event: MouseEvent<HTMLButtonElement>) {
    // The toast stays until the text is safe.
    event.preventDefault()
    const { text, base } = entry.state
    navigator.clipboard.writeText(text).then(
      () => resetDraft(entry, base),
      () => {},
    )
  }
  return { duration: Number.POSITIVE_INFINITY, action: { label: t('Copy'), onClick: copy } }
}

const isOutage = (failure: unknown) =>
  (failure instanceof ApiRequestError || isLate(failure)) && !isFinalRefusal(failure)
