import { useEffect, useRef, useState } from 'react'
import type { Person } from '#common/records/person.ts'
import { useInlineDraft } from '#renderer/kit/editors/use-inline-draft.ts'
import { useIsShown } from '#renderer/kit/use-is-shown.ts'
import { showFailureToast } from '../failure-toast.ts'
import { meetings } from '../meetings.ts'
import { isEmailOrEmpty, type PersonFields } from './directory.ts'

const textOf = ({ name, email }: Person | PersonFields) => JSON.stringify({ name, email: email ?? '' })
const fieldsIn = (text: string): PersonFields => JSON.parse(text)

/**
 * What is typed about someone, saved by itself. Nothing from outside changes the fields while `isEditing`: a service
 * that tidies names would take the blank away after which the next word is about to follow.
 */
export function usePersonDraft(person: Person, isEditing: boolean) {
  const [{ app, directory }] = useState(meetings)
  const draftKey = `person:${person.id}`
  /** The record that the fields show and that the next save replaces. */
  const known = useRef(person)
  const isShown = useIsShown()
  const hasFailed = useRef(false)

  async function save(text: string) {
    const fields = fieldsIn(text)
    try {
      known.current = await directory.change(known.current, fields)
    } catch (error) {
      hasFailed.current = true
      const retry = () => directory.change(known.current, fields)
      if (!isShown.current && fields.name.trim())
        showFailureToast(app, error, { id: draftKey, text: fields.name, retry })
      throw error
    }
  }

  const text = textOf(person)
  const draft = useInlineDraft(draftKey, text, save, true, true)
  const isIdle = !isEditing && !draft.dirty && !draft.saving

  useEffect(() => {
    // After a refusal the next try is about what stands there now.
    if (isIdle || draft.error) known.current = person
    if (isIdle && !draft.error && draft.text !== text) draft.reset()
  }, [isIdle, person, text, draft.error, draft.text, draft.reset])

  function change(changed: Partial<PersonFields>) {
    const fields = { ...fieldsIn(draft.text), ...changed }
    draft.change(textOf(fields), !!fields.name.trim() && isEmailOrEmpty(fields.email))
  }

  /** The record as saved, or nothing when that failed. */
  async function finish() {
    hasFailed.current = false
    await draft.retry()
    return hasFailed.current ? undefined : known.current
  }

  return { ...draft, fields: fieldsIn(draft.text), change, finish }
}
