import { useCallback, useEffect, useLayoutEffect, useMemo, useRef, useSyncExternalStore } from 'react'
import { type Account, account } from '#renderer/data/account.ts'
import {
  changeDraft,
  type DraftEntry,
  flush,
  openDraft,
  resetDraft,
  retryDraft,
  type SaveDraft,
  watchDraft,
} from './inline-drafts.ts'

/**
 * Binds a field to the draft of `key`, which all its views share. Texts save themselves 800 ms after the last
 * change, and when the field goes away unless `flushOnUnmount` is off. Without a `value` the field keeps what it has.
 */
export function useInlineDraft(
  key: string,
  value: string | undefined,
  save: SaveDraft,
  flushOnUnmount = true,
  optimistic = false,
) {
  const latestValue = useRef(value)
  const { entry, draft } = useDraftEntry(key, value ?? '')
  // One for each draft: a text must never be saved by the callback of the record that came after it.
  const binding = useMemo<Binding>(() => ({ entry, account: account(), save: unbound }), [entry])

  useLayoutEffect(() => {
    binding.save = save
    latestValue.current = value
  })

  useEffect(() => {
    entry.binding = binding
    entry.isOptimistic = optimistic
    // Left unsaved when the page or its user went away.
    const { text, base, error } = entry.state
    if (entry.savesItself && text !== base && !error) changeDraft(entry, text)
    if (entry.isHeldUp) void flush(entry, true)
    return () => {
      clearTimeout(entry.timer)
      if (flushOnUnmount) void flush(entry)
    }
  }, [entry, binding, flushOnUnmount, optimistic])

  const { base } = draft
  const dirty = draft.text !== base
  // Also during a try after an outage, which doesn't show itself
  const isUnsaved = dirty || entry.flight !== undefined
  // Before the field is painted: its draft may be from when it was open last.
  useLayoutEffect(() => {
    // An optimistic field's owner says itself when a new value counts.
    if (optimistic && binding.followed !== undefined) return
    // Whoever opens a field again before it is saved may still read what that replaces. After a time without a value,
    // any counts: others may have put back the one from before.
    if (value === undefined || (isUnsaved && value === base)) binding.followed = value
    // What came before a text was saved may be that text and what others made of it.
    if (isUnsaved || value === undefined || binding.followed === value) return
    binding.followed = value
    // The service tidies what it stores. Whoever is still writing would lose the blank after their last word.
    if (value.trim() !== base.trim()) resetDraft(entry, value)
  }, [entry, binding, value, base, optimistic, isUnsaved])

  const operations = useMemo(() => {
    // Of two views of one draft, the one that is used saves it: the other may have gone.
    const bound = () => {
      entry.binding = binding
      return entry
    }
    // While a text is being saved, its record may show it already.
    const resetTo = (saved: string) => resetDraft(entry, entry.flight ? entry.state.base : saved)
    return {
      change: (text: string, autoSave?: boolean, delay?: number) =>
        changeDraft(bound(), text, autoSave, delay),
      flush: (force = false) => flush(bound(), false, force),
      retry: () => retryDraft(bound()),
      reset: () => resetTo(latestValue.current ?? entry.state.base),
      resetTo,
    }
  }, [entry, binding])
  return { ...draft, dirty, ...operations }
}

function useDraftEntry(key: string, value: string) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: a later value reaches the draft by its field.
  const entry = useMemo(() => openDraft(key, value), [key])
  const draft = useSyncExternalStore(
    useCallback((listener) => watchDraft(entry, listener), [entry]),
    () => entry.state,
  )
  return { entry, draft }
}

/** What stands in a field that is edited elsewhere on the screen, saved or not. */
export function useTypedText(key: string, value: string) {
  const { text, base } = useDraftEntry(key, value).draft
  return text === base ? value : text
}

export type InlineDraftHandle = ReturnType<typeof useInlineDraft>

const unbound: SaveDraft = async () => {}

type Binding = {
  entry: DraftEntry
  account: Account
  save: SaveDraft
  /** The caller's last value that the draft has heard of. */
  followed?: string
}
