import { Calendar, SquareCheck } from 'lucide-react'
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { groupLabel } from '#common/message-text/reference-groups.ts'
import type { ActionItem } from '#common/records/action-item.ts'
import type { Meeting } from '#common/records/meeting.ts'
import type { Reference, ReferenceGroup } from '#common/records/references.ts'
import { library } from '#renderer/data/library.ts'
import { type LibraryResource, useLibraryResource } from '#renderer/data/library-cache.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { placeBeside } from '#renderer/kit/place-beside.ts'
import { ReferenceContent } from './reference-content.tsx'
import './grouped-reference.css'

type GroupedReferenceProps = {
  group: ReferenceGroup
  /** The link's own text, for when nothing of the group is left. */
  children?: ReactNode
  /** Shows the whole group; gets the items that still exist. */
  onOpen: (group: ReferenceGroup) => void
  onItem: (reference: Reference) => void
}

/** Long enough to get from the chip into its preview. */
const hideDelay = 120

/** Bots link to what they have just made, and a list from before doesn't know it. Each item is sought there once. */
const sought = new Set<string>()

/** A link to several meetings or action items, with a preview of them. */
export function GroupedReference({ group, children, onOpen, onItem }: GroupedReferenceProps) {
  useLocale()
  const { kind } = group
  const section: LibraryResource<(Meeting | ActionItem)[]> =
    kind === 'meetings' ? library.meetings : library.actions
  const { data, refresh } = useLibraryResource(section, true)
  const isNewer =
    data !== undefined && group.ids.some((id) => !sought.has(id) && !data.some((row) => row.id === id))
  useEffect(() => {
    if (!isNewer) return
    for (const id of group.ids) sought.add(id)
    void refresh()
  }, [isNewer, group.ids, refresh])
  const button = useRef<HTMLButtonElement>(null)
  const preview = useRef<HTMLDivElement>(null)
  const [isShown, setShown] = useState(false)
  const hiding = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(hiding.current), [])
  useLayoutEffect(() => {
    if (!isShown || !preview.current || !button.current) return
    const side = button.current.getBoundingClientRect().top < 290 ? 'below' : 'above'
    placeBeside(preview.current, button.current, { side, distance: 0, margin: 8 })
  }, [isShown])

  const items = group.ids.flatMap((id) => {
    const row = data?.find((each) => each.id === id)
    return row ? [referenceTo(row)] : []
  })
  if (!items.length) return children

  const found: ReferenceGroup = { kind, ids: items.map(({ id }) => id) }
  const label = groupLabel(found)

  function show() {
    clearTimeout(hiding.current)
    setShown(true)
  }
  function hide() {
    clearTimeout(hiding.current)
    setShown(false)
  }
  function hideSoon() {
    clearTimeout(hiding.current)
    hiding.current = setTimeout(hide, hideDelay)
  }

  return (
    // The preview is a child of this element as far as events go, so entering it cancels the hiding too.
    // biome-ignore lint/a11y/noStaticElementInteractions: the button inside is the control.
    <span
      onPointerEnter={({ pointerType }) => pointerType !== 'touch' && show()}
      onPointerLeave={hideSoon}
      onFocus={({ target }) => (target.matches(':focus-visible') ? show() : clearTimeout(hiding.current))}
      onBlur={hideSoon}
      onKeyDown={(event) => {
        if (event.key !== 'Escape' || !isShown) return
        event.stopPropagation()
        button.current?.focus()
        hide()
      }}
    >
      <button
        ref={button}
        type="button"
        className="reference-chip"
        aria-haspopup="dialog"
        onClick={() => {
          hide()
          onOpen(found)
        }}
      >
        {kind === 'meetings' ? <Calendar size={14} aria-hidden /> : <SquareCheck size={14} aria-hidden />}
        <span className="title">{label}</span>
      </button>
      {isShown &&
        createPortal(
          // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms.
          <div
            ref={preview}
            className="group-preview"
            role="group"
            aria-label={t('{{v0}} preview', { v0: label })}
          >
            {items.map((item) => (
              <button
                key={item.id}
                type="button"
                title={item.title}
                onClick={() => {
                  hide()
                  onItem(item)
                }}
              >
                <ReferenceContent reference={item} />
              </button>
            ))}
          </div>,
          document.body,
        )}
    </span>
  )
}

function referenceTo(row: Meeting | ActionItem): Reference {
  return 'content' in row
    ? { kind: 'action-item', id: row.id, title: row.content, source: '', meetingId: row.meeting_id ?? '' }
    : { kind: 'meeting', id: row.id, title: row.title, source: row.source ?? '', meetingId: '' }
}
