import { memo, useMemo } from 'react'
import type { Meeting } from '#common/records/meeting.ts'
import type { Person } from '#common/records/person.ts'
import { deviceTimezone } from '#renderer/data/preferences.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { ListGroup } from '#renderer/kit/list-group.tsx'
import { MobileAnimatedList } from '#renderer/kit/mobile-animated-list.tsx'
import { usePortions } from '#renderer/kit/use-portions.ts'
import { meetings } from '../meetings.ts'
import type { ComposerReferences } from './library-screen.ts'
import { dateGroup } from './meeting-list.ts'
import { MeetingRow } from './meeting-row.tsx'

/** As many as a tall window shows: they come first, all others a moment later. */
const firstRows = 40

type GroupsProps = {
  /** At least one, newest first. */
  meetings: readonly Meeting[]
  /** The ids of those that a search has found. The others stay drawn out of sight, so that typing is quick. */
  found?: ReadonlySet<string>
  directory: readonly Person[]
  references: ComposerReferences
  canRemove: boolean
}

/** The meetings under the days, and then the months, in which they were. */
export const MeetingGroups = memo(function MeetingGroups(props: GroupsProps) {
  const { meetings: all, found, directory, references, canRemove } = props
  const locale = useLocale()
  const timezone = deviceTimezone()
  const [shown, isWhole] = usePortions(all, firstRows)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the groups are known by their names, which are translated.
  const groups = useMemo(() => Map.groupBy(shown, ({ started_at }) => dateGroup(started_at)), [shown, locale])
  const isShown = ({ id }: Meeting) => found === undefined || found.has(id)
  return (
    <MobileAnimatedList allSizes enabled={isWhole} className="list-groups">
      {[...groups].map(([label, rows]) => (
        // In another language or time zone every row reads otherwise.
        <ListGroup
          key={`${locale} ${timezone} ${label}`}
          label={label}
          count={rows.filter(isShown).length}
          animates={isWhole}
        >
          {rows.map((meeting) => (
            <li key={meeting.id} className={isShown(meeting) ? 'meeting-item' : 'meeting-item missed'}>
              <MeetingRow
                meeting={meeting}
                directory={directory}
                isReferenced={references.has('meeting', meeting.id)}
                onReference={references.toggle}
                tells={label === t('Today') ? 'time' : label === t('Upcoming') ? 'both' : 'day'}
                onRemove={canRemove && label !== t('Upcoming') ? remove : undefined}
              />
            </li>
          ))}
        </ListGroup>
      ))}
    </MobileAnimatedList>
  )
}, isUnchanged)

/** Most keys of a search find the same meetings as the one before. */
function isUnchanged({ found, ...before }: GroupsProps, { found: next, ...after }: GroupsProps) {
  const isSame = (name: string) => before[name as keyof typeof before] === after[name as keyof typeof after]
  if (!Object.keys(after).every(isSame)) return false
  return found === next || (found?.size === next?.size && [...(found ?? [])].every((id) => next?.has(id)))
}

function remove(meeting: Meeting) {
  const { removal, changes } = meetings()
  return removal(meeting, changes.settled)
}
