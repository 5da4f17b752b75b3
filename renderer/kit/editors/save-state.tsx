/*
 * Shows a draft's error as an alert, with buttons that call its `retry` and `reset`, or else one
 * short status line. It keeps no state itself: what it shows follows from the handle.
 */
import type { MouseEvent } from 'react'
import { t, useLocale } from '#renderer/data/texts.ts'
import type { InlineDraftHandle } from './use-inline-draft.ts'
import './save-state.css'

/**
 * Without its default, a press moves no focus to the button, yet the click still comes.
 */
const keepFocus = (event: MouseEvent) => event.preventDefault()

/** Says how a draft's saving goes, and what can be done when it failed. */
export function SaveState({ draft }: { draft: InlineDraftHandle }) {
  useLocale()
  if (draft.error) {
    // An error that already ends with this sentence doesn't get it twice.
    const kept = t('Your draft is kept.')
    return (
      <div className="save-state failed">
        <p role="alert">{draft.error.endsWith(kept) ? draft.error : `${draft.error} ${kept}`}</p>
        <div>
          <button
            type="button"
            className="button small"
            onMouseDown={keepFocus}
            onClick={() => void draft.retry()}
          >
            {t('Retry save')}
          </button>
          <button
            type="button"
            className="button small quiet"
            disabled={draft.saving}
            onMouseDown={keepFocus}
            onClick={draft.reset}
          >
            {t('Discard draft')}
          </button>
        </div>
      </div>
    )
  }
  // The first that holds wins: a dirty draft that is being saved shows as saving.
  const state = draft.saving ? t('Saving…') : draft.dirty ? t('Unsaved') : draft.saved ? t('Saved') : ''
  return (
    <p className="save-state" role="status">
      {state}
    </p>
  )
}
