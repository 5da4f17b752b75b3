import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { getLocale, t } from '#renderer/data/texts.ts'
import { useLatest } from '#renderer/kit/use-latest.ts'
import { useOperation } from '#renderer/kit/use-operation.ts'
import { meetings } from '../meetings.ts'
import { useDirectory } from '../people/use-directory.ts'
import { type Fields, unmadeAction } from './unmade-action.ts'

export type NewActionDraft = ReturnType<typeof useNewAction>

type Options = {
  /** Whoever writes it down does it, unless they say otherwise. */
  proposesSelf: boolean
  onClose: () => void
  onCreated: () => void
}

const mostDetails = 4000

/** What stands in the form of a new action, until that is made or given up. */
export function useNewAction({ proposesSelf, onClose, onCreated }: Options) {
  const { actions, app } = meetings()
  const [{ signal }] = useState(app.account)
  const { people } = useDirectory()
  const [onDevice] = useState(unmadeAction)
  const [{ id, sent: sentBefore, ...first }] = useState(
    () => onDevice.read() ?? { id: crypto.randomUUID(), content: '', description: '', due_date: '' },
  )
  const [fields, setFields] = useState<Fields>(first)
  const operation = useOperation()
  /** Leaving a form that is being made, was made or was given up has no meaning. */
  const phase = useRef<'open' | 'making' | 'done' | 'put aside'>('open')
  const isGone = useRef(false)

  const self = proposesSelf ? people.find(({ is_self }) => is_self) : undefined
  const person = fields.person === undefined ? self : (fields.person ?? undefined)
  const wished = {
    id,
    content: fields.content.trim(),
    description: fields.description,
    due_date: fields.due_date,
    assignee_person_id: person?.id ?? null,
  }
  const latest = useLatest(wished)
  /** As what it may have been made already. */
  const sent = useRef(sentBefore)
  const withSent = () => ({ ...latest.current, sent: sent.current })

  async function make() {
    if (wished.description.length > mostDetails) {
      const v0 = mostDetails.toLocaleString(getLocale())
      throw new Error(t('Keep this under {{v0}} characters.', { v0 }))
    }
    phase.current = 'making'
    try {
      // Whoever leaves the form may have changed a field by that, which is drawn right after.
      await Promise.resolve()
      do {
        const { current } = latest
        sent.current ??= current
        await actions.create(withSent())
        sent.current = current
        // The details may have been written on meanwhile.
      } while (latest.current.description !== sent.current.description)
    } catch (error) {
      phase.current = 'open'
      if (!isGone.current) throw error
      return actions.offerRetry(withSent(), error)
    }
    // Whoever has gone on to the details writes them here, and saves them by leaving the form.
    const isWriting = document.activeElement?.closest('.column-page .new-action .meeting-editor')
    if (isWriting && !isGone.current) {
      phase.current = 'open'
      return
    }
    phase.current = 'done'
    // The next one may be open in its place, or left on the device.
    if (isGone.current) return
    onDevice.forget()
    onCreated()
  }

  const keep = useEffectEvent(() => {
    const isPutAside = phase.current === 'put aside'
    if (phase.current !== 'done') onDevice.keep({ ...fields, id, isPutAside, sent: sent.current })
  })
  const leave = useEffectEvent(() => {
    isGone.current = true
    onDevice.forget()
    const { content, description } = latest.current
    const canBeMade = content && description.length <= mostDetails
    // Its user finds it when they come back, also after signing out.
    if (signal.aborted || phase.current === 'put aside' || !canBeMade) return keep()
    if (phase.current === 'open') void actions.createLater(withSent())
    if (phase.current === 'making') actions.keepLeft(withSent())
  })
  useEffect(() => {
    isGone.current = false
    addEventListener('pagehide', keep)
    return () => {
      removeEventListener('pagehide', keep)
      leave()
    }
  }, [])

  function closeAs(end: 'done' | 'put aside') {
    if (operation.busy) return
    phase.current = end
    onClose()
  }

  return {
    ...fields,
    id,
    person,
    busy: operation.busy,
    error: operation.error,
    isReady: wished.content !== '',
    change: (change: Partial<Fields>) => setFields((before) => ({ ...before, ...change })),
    submit() {
      if (wished.content) void operation.run(make)
    },
    close: () => closeAs('done'),
    /** Leaves it as it stands, for the next time. */
    putAside: () => closeAs('put aside'),
  }
}
