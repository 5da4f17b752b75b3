/*
 * Shows the action items, either as a page with a toolbar and a form for new ones or, when a group
 * is passed, as a bare list of that group's items. Actions owns the filters and the open state of
 * the form, and gives way to Meetings while the target has an id. ActionGroups loads the items and
 * narrows them by group, then query, then filters, before it sorts them under labels. Rows come in
 * portions, and motion waits until all of them are there.
 */
import { ListChecks } from 'lucide-react'
import { useDeferredValue, useEffect, useMemo, useState } from 'react'
import { flushSync } from 'react-dom'
import type { ActionItem } from '#common/records/action-item.ts'
import { useApp } from '#renderer/app/app.ts'
import { useUser } from '#renderer/data/account.ts'
import { ofType, useLiveUpdates, whileSeen } from '#renderer/data/events.ts'
import { library } from '#renderer/data/library.ts'
import { useLibraryResource } from '#renderer/data/library-cache.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { ColumnPage } from '#renderer/kit/column-page.tsx'
import { ListGroup } from '#renderer/kit/list-group.tsx'
import { MobileAnimatedList } from '#renderer/kit/mobile-animated-list.tsx'
import { NoContent } from '#renderer/kit/no-content.tsx'
import { usePortions } from '#renderer/kit/use-portions.ts'
import { useToday } from '#renderer/kit/use-today.ts'
import type { LibraryScreenProps } from '../library/library-screen.ts'
import { Meetings } from '../library/meetings.tsx'
import { meetings, useMeetings } from '../meetings.ts'
import { useDirectory } from '../people/use-directory.ts'
import { matchesAction } from '../rules/library-search.ts'
import { useToastForError } from '../use-toast-for-error.ts'
import { type ActionFilters, allActions, chooseActions, emptyText, groupActions } from './action-list.ts'
import { ActionRow } from './action-row.tsx'
import { ActionToolbar } from './action-toolbar.tsx'
import { NewActionItem } from './new-action-item.tsx'
import { unmadeAction } from './unmade-action.ts'
import './actions.css'

/** All that is to be done. */
export function Actions({ references, group }: LibraryScreenProps) {
  useLocale()
  const [filters, setFilters] = useState(allActions)
  // The page may have gone away while somebody wrote in it.
  const [isFormOpen, setFormOpen] = useState(() => {
    // With a group no form is drawn, so the unmade action isn't even read. One that was put aside
    // leaves the form closed.
    const unmade = group ? undefined : unmadeAction().read()
    return unmade !== undefined && !unmade.isPutAside
  })
  const isPhone = usePhoneLayout()
  const target = useApp(({ meetingTarget }) => meetingTarget)
  // The last target that was reacted to. It starts as the current one, so the check below does
  // nothing on the first render.
  const [followed, setFollowed] = useState(target)

  function openForm() {
    setFilters(allActions)
    // The placeholder shows only while the title is empty, so this finds an open form nobody has
    // titled yet. It gets the focus instead of being replaced.
    const untitled = document.querySelector<HTMLElement>('.new-action:not([inert]) .title:placeholder-shown')
    if (untitled) return untitled.focus()
    // One that is still saving its action gives way to the next.
    flushSync(closeForm)
    // The close has to be rendered before this. Batched together, false and true would cancel out,
    // and the same form would stay mounted with its old state.
    setFormOpen(true)
  }

  function closeForm() {
    setFormOpen(false)
  }

  // A link leads to an action whatever was filtered before. Whoever comes back from a meeting goes on.
  if (target !== followed) {
    // Set during render, so React starts over before it draws the children with old filters.
    // Without this line the condition would stay true and the render would loop.
    setFollowed(target)
    // A target with an id shows Meetings, and a cleared one is the way back. Both keep the
    // filters.
    if (target && !target.id) setFilters(allActions)
  }

  // Without a dependency list the listener is swapped after every render, so the event reaches the
  // openForm of the latest one.
  useEffect(() => {
    if (!isPhone || group) return
    addEventListener('create-action', openForm)
    return () => removeEventListener('create-action', openForm)
  })

  // The returns stand below all hooks, because React needs the same hooks in the same order on
  // every render.
  if (group)
    return (
      <div className="action-group">
        <ActionGroups references={references} group={group} filters={allActions} />
      </div>
    )
  if (target?.id) return <Meetings references={references} />
  return (
    <ColumnPage
      label={t('Actions')}
      className="action-list meeting-library"
      scrollKey="action-items:list"
      bar={<ActionToolbar filters={filters} onFilter={setFilters} onNew={openForm} />}
    >
      {isFormOpen && (
        <NewActionItem
          onClose={closeForm}
          onCreated={() => {
            // A filter left on could hide the action that was just created.
            setFilters(allActions)
            closeForm()
          }}
        />
      )}
      <ActionGroups references={references} filters={filters} hidesEmptiness={isFormOpen} />
    </ColumnPage>
  )
}

const changesActions = whileSeen(ofType('meetings', 'action-items', 'people', 'runs', 'recordings'))

/** As many as a tall window shows: they come first, all others a moment later. */
const firstRows = 40

/**
 * Shared by all the list groups, and kept outside the component so that it outlives a visit to the
 * page.
 */
const rowHeights = new Map<string, number>()

/**
 * hidesEmptiness drops only the text for an empty list, while the form is open above it. Loading
 * and errors still show.
 */
type GroupsProps = LibraryScreenProps & { filters: ActionFilters; hidesEmptiness?: boolean }

function ActionGroups({ references, group, filters, hidesEmptiness }: GroupsProps) {
  const { data: all, loading, error, refresh } = useLibraryResource(library.actions)
  useLiveUpdates(refresh, changesActions)
  const locale = useLocale()
  const { people } = useDirectory()
  const user = useUser()
  const today = useToday()
  const phoneSearch = useMeetings((state) => state.search)
  // A group brings its own query, so what is typed in the phone's search doesn't narrow it
  // further.
  const search = group ? '' : phoneSearch
  const highlighted = useApp(({ meetingTarget }) => meetingTarget?.actionId)

  // Empty until the first load is done.
  const own = useMemo(() => (all ?? []).filter(({ id }) => !group || group.ids.includes(id)), [all, group])
  const query = group?.query ?? search
  // biome-ignore lint/correctness/useExhaustiveDependencies: as they read when the search was typed.
  const former = useMemo(() => new Map(own.map((action) => [action.id, action])), [query])
  const visible = useMemo(() => {
    const matches = (action: ActionItem) =>
      group
        ? action.content.toLowerCase().includes(query.toLowerCase())
        : matchesAction(query, action, people)
    // What was found stays while somebody writes in it.
    function isFound(action: ActionItem) {
      // Say a group's query is "call" and "Call Ann" is rewritten as "Write Ann". The new text no
      // longer matches, but the object remembered under the same id does, so the row stays. The
      // next change of the query remembers the items afresh, and then it can go.
      const before = former.get(action.id)
      return matches(action) || (before !== undefined && before !== action && matches(before))
    }
    // A query of nothing but spaces counts as none.
    const found = query.trim() ? own.filter(isFound) : own
    return chooseActions(found, { filters, today, user, people })
  }, [own, former, group, query, filters, today, user, people])
  const [shown, isWhole] = usePortions(visible, firstRows)
  // Decides which groups start far: with 60 rows shown, a label whose rows all come after the 40th
  // has none in here.
  const first = shown.slice(0, firstRows)
  // These rows follow a moment later, and so does what belongs to them.
  const followed = useDeferredValue(filters)
  // Whoever types reads on; rows that slide would be in the way.
  const isSearched = Boolean(useDeferredValue(search))
  // Rows that arrive in portions would otherwise slide in as if they were new.
  const animates = isWhole && !isSearched
  // biome-ignore lint/correctness/useExhaustiveDependencies: tomorrow today's group is another one, and their names are translated.
  const groups = useMemo(() => groupActions(shown, followed), [shown, followed, today, locale])
  // Until the list is whole its end isn't known, so no row is marked as last.
  const last = isWhole ? groups.at(-1)?.[1].at(-1) : undefined

  // Counted before query and filters, so a search without hits isn't taken for an empty library.
  const hasContent = own.length > 0
  // Without content the error takes the place of the list below, so a toast would say it twice.
  useToastForError(hasContent ? error : '')
  useEffect(() => {
    // A group holds only some of the items and must not speak for the whole library.
    if (!group) meetings().setContent(hasContent)
  }, [group, hasContent])

  // Only the first load shows this. A later refresh keeps the rows in place.
  if (loading && !all) return <NoContent waitingFor={t('Loading content')} />
  if (error && !hasContent)
    return <NoContent icon={ListChecks} error={error} onRetry={() => void refresh()} />
  if (visible.length === 0)
    return (
      !hidesEmptiness && (
        <NoContent icon={ListChecks}>
          <p>{emptyText(filters, query)}</p>
        </NoContent>
      )
    )
  return (
    <MobileAnimatedList allSizes enabled={animates} className="list-groups">
      {groups.map(([label, actions]) => (
        <ListGroup
          key={label}
          label={label}
          count={actions.length}
          rowHeights={rowHeights}
          startsFar={!group && !first.some((action) => actions.includes(action))}
          animates={animates}
        >
          {actions.map((action) => (
            <ActionRow
              key={action.id}
              action={action}
              isReferenced={references.has('action-item', action.id)}
              onReference={references.toggle}
              isHighlighted={action.id === highlighted}
              isLast={action === last}
            />
          ))}
        </ListGroup>
      ))}
    </MobileAnimatedList>
  )
}
