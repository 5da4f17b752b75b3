/*
 * Shows the filters of the list as buttons that stay pressed, with the button for a new action
 * beside them; it keeps no state, but hands the next filters to `onFilter` whole.
 */
import { Plus } from 'lucide-react'
import { t } from '#renderer/data/texts.ts'
import { type ActionFilters, allActions } from './action-list.ts'

type ActionToolbarProps = {
  filters: ActionFilters
  onFilter: (filters: ActionFilters) => void
  onNew: () => void
}

/** Which actions to see, whose and when, and a new one. */
export function ActionToolbar({ filters, onFilter, onNew }: ActionToolbarProps) {
  const { mine, due } = filters
  const choice = (label: string, isOn: boolean, next: ActionFilters) => (
    <button type="button" aria-pressed={isOn} onClick={() => onFilter(next)}>
      {label}
    </button>
  )
  // `due` has room for one value, so 'Overdue' replaces 'Due soon', and pressing the chosen one
  // again clears it. `mine` goes along unchanged, as whose and when count together.
  const dueChoice = (label: string, urgency: ActionFilters['due']) =>
    choice(label, due === urgency, { mine, due: due === urgency ? '' : urgency })
  return (
    <>
      {/* biome-ignore lint/a11y/useSemanticElements: a field set would draw a box. */}
      <div className="action-filters" role="group" aria-label={t('Filter actions')}>
        {choice(t('All'), !mine && !due, allActions)}
        {choice(t('Mine'), mine, { mine: !mine, due })}
        {dueChoice(t('Due soon'), 'due-soon')}
        {dueChoice(t('Overdue'), 'overdue')}
      </div>
      <button type="button" className="button quiet new-action-button" onClick={onNew}>
        <Plus aria-hidden />
        {t('New action')}
      </button>
    </>
  )
}
