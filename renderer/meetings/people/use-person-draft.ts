import { useEffect, useRef, useState } from 'react'
import type { Person } from '#common/records/person.ts'
import { showFailureToast } from '#renderer/app/failure-toast.ts'
import { useInlineDraft } from '#renderer/kit/editors/use-inline-draft.ts'
import { useIsShown } from '#renderer/kit/use-is-shown.ts'
import { meetings } from '../meetings.ts'
import { isEmailOrEmpty, type PersonFields } from './directory.ts'

const textOf = ({ name, email }: Person | PersonFields) => JSON.stringify({ name, email: email ?? '' })
const fieldsIn = (text: string): PersonFields => JSON.parse(text)
const canBeSaved = ({ name, email }: PersonFields) => !!name.trim() && isEmailOrEmpty(email)

/**
 * What is typed about someone, saved by itself. Nothing from outside changes the fields while `isEditing`: a service
 * that tidies names would take the blank away after which the next word is about to follow.
 */
export function usePersonDraft(person: Person, isEditing: boolean) {
  const [{ app, directory }] = useState(meetings)
  const draftKey = `person:${person.id}`
  /** The record that the fields show and that the next save replaces. */
  const known = useRef(person)
  const typed = useRef<string>(undefined)
  const isShown = useIsShown()
  /** Tells of the last save, if it failed and nothing has been typed since: the fields show the record again. */
  const offerAgain = useRef<() => void>(undefined)
  // Whoever closes the picker may not have seen it.
  useEffect(() => () => offerAgain.current?.(), [])

  async function save(text: string) {
    try {
      known.current = await directory.change(known.current, fieldsIn(text))
      offerAgain.current = undefined
    } catch (error) {
      const fields = fieldsIn(typed.current ?? text)
      const retry = () => directory.change(known.current, fields).then(draft.reset)
      offerAgain.current = () =>
        showFailureToast(app, error, {
          id: draftKey,
          text: [fields.name, fields.email].filter(Boolean).join(', '),
          retry: canBeSaved(fields) ? retry : undefined,
        })
      if (!isShown.current) offerAgain.current()
      throw error
    }
  }

  const text = textOf(person)
  const draft = useInlineDraft(draftKey, text, save, true, true)
  const isIdle = !isEditing && !draft.dirty && !draft.saving

  useEffect(() => {
    // After a failure the next edit is about what stands there now.
    if (isIdle || draft.error) known.current = person
    if (isIdle && !draft.error && draft.text !== text) draft.reset()
  }, [isIdle, person, text, draft.error, draft.text, draft.reset])

  function change(changed: Partial<PersonFields>) {
    // After a failure the fields may still show what somebody else has changed.
    const fields = { ...fieldsIn(draft.dirty ? draft.text : textOf(known.current)), ...changed }
    typed.current = textOf(fields)
    offerAgain.current = undefined
    draft.change(typed.current, canBeSaved(fields))
  }

  /** The record as saved, or nothing when that failed. */
  async function finish() {
    const earlier = offerAgain.current
    await draft.retry()
    const hasFailed = offerAgain.current && offerAgain.current !== earlier
    return hasFailed ? undefined : known.current
  }

  function reset() {
    offerAgain.current = undefined
    draft.reset()
  }

  return { ...draft, fields: fieldsIn(draft.text), change, finish, reset }
}
