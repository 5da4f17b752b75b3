import { statusOf } from '#common/answer-error.ts'
import { messageOf } from '#common/message-of.ts'
import type { Person } from '#common/records/person.ts'
import { requestPath } from '#common/request-path.ts'
import type { App } from '#renderer/app/app.ts'
import { saveAccountName } from '#renderer/data/account-name.ts'
import { ofType, watchUpdates } from '#renderer/data/events.ts'
import { library } from '#renderer/data/library.ts'
import { refreshLibrary, removeLibraryItem, updateLibrary } from '#renderer/data/library-cache.ts'
import { t } from '#renderer/data/texts.ts'
import { timeLimits, within } from '#renderer/data/time-limits.ts'
import { showUndoToast } from '../undo-toast.ts'

export type PersonFields = { name: string; email: string }

const inTime = { timeoutMs: timeLimits.setting }

/** The people whom the user knows. A change made in one picker shows in all of them, and wherever a face stands. */
export function createDirectory(app: App) {
  const { account } = app
  const { api } = account
  const resource = library.people
  /** What stood there when a change of the record was refused. */
  const newer = new WeakMap<Person, Person>()
  let viewers = 0
  let stopFollowing: (() => void) | undefined

  /** Shows what the service answered. */
  function take(person: Person) {
    updateLibrary(resource, (people) =>
      people.some(({ id }) => id === person.id)
        ? people.map((each) => (each.id === person.id ? person : each))
        : [...people, person],
    )
    return person
  }

  /** What the service has now of someone: a request without an answer may have arrived. */
  async function readAgain(id: string) {
    const people = await within(timeLimits.setting, resource.load())
    updateLibrary(resource, () => people)
    return people.find((person) => person.id === id)
  }

  async function create(id: string, fields: PersonFields) {
    const wished = checked(fields)
    const made = await api<Person>('/people', 'POST', { ...wished, id }, inTime).catch(async (error) => {
      return (await readAgain(id).catch(() => undefined)) ?? Promise.reject(error)
    })
    // An earlier try has arrived after all, before the fields were corrected.
    return isAs(made, wished) ? take(made) : change(made, fields)
  }

  /** `known` is the record that the user saw and changed. Refused for a newer one, the next try replaces that. */
  async function change(known: Person, fields: PersonFields) {
    const wished = checked(fields)
    if (known.is_self) {
      await saveAccountName(wished.name, account)
      return take({ ...known, name: wished.name })
    }
    const { id, name, email } = newer.get(known) ?? known
    const body = { ...wished, expected: { name, email: email || null } }
    const changed = await api<Person>(requestPath('people', id), 'PATCH', body, inTime).catch(
      async (error) => {
        const stored = await readAgain(id).catch(() => undefined)
        if (stored && isAs(stored, wished)) return stored
        if (stored && statusOf(error) === 409) newer.set(known, stored)
        throw error
      },
    )
    return take(changed)
  }

  /**
   * Takes someone off every list at once, and puts them back where they were when the service refuses. What has to
   * follow belongs to it: without that, nobody is deleted.
   */
  async function remove(person: Person, follow?: () => Promise<unknown>) {
    const { id } = person
    const putBack = removeLibraryItem(resource, id)
    try {
      await api(requestPath('people', id), 'DELETE', undefined, inTime)
    } catch (error) {
      const isRefused = (statusOf(error) ?? 500) < 500
      const stored = isRefused ? undefined : await readAgain(id).catch(() => null)
      const isGone = !isRefused && (stored === undefined || !!stored?.deleted_at)
      if (!isGone) {
        putBack()
        throw error
      }
    }
    putBack.commit()
    try {
      await follow?.()
    } catch (error) {
      if (await restore(person).catch(() => undefined)) throw error
      // The connection may be gone: they stay deleted, and only the rest has failed.
      app.fail(error)
    }
  }

  /** `remove`, and a toast that tells how it went and offers the way back. */
  async function removeWithUndo(person: Person) {
    try {
      await remove(person)
    } catch (error) {
      const v0 = messageOf(error)
      return app.showError(t('Could not delete person. It has been restored. {{v0}}', { v0 }).trim())
    }
    showUndoToast(app, {
      done: t('{{v0}} deleted', { v0: person.name }),
      undo: () => restore(person),
      undoing: t('Restoring person…'),
      undone: t('Person restored'),
    })
  }

  async function restore({ id }: Person) {
    return take(await api<Person>(requestPath('people', id), 'PATCH', { restore: true }, inTime))
  }

  const reload = () => refreshLibrary(resource)

  /** Keeps the list fresh for as long as anybody looks at it. */
  function follow() {
    if (viewers === 0) stopFollowing = watchUpdates(reload, ofType('people', 'meetings'))
    viewers += 1
    return () => {
      viewers -= 1
      if (viewers === 0) stopFollowing?.()
    }
  }

  return {
    resource,
    create,
    change,
    remove,
    removeWithUndo,
    restore,
    reload,
    follow,
    isFollowed: () => viewers > 0,
  }
}

/** What is sent of the fields, unless they can't be saved. */
function checked({ name, email }: PersonFields) {
  if (!name.trim()) throw new Error(t('Enter a name.'))
  if (!isEmailOrEmpty(email)) throw new Error(t('Enter a valid email.'))
  return { name: name.trim(), email: email.trim() || null }
}

/** Others are known from meetings alone, and can be chosen but not changed. */
export const isStored = ({ id }: Person) => /^[\da-f-]{36}$/i.test(id)

export const isEmailOrEmpty = (email: string) => /^([^\s@]+@[^\s@]+\.[^\s@]+)?$/.test(email.trim())

const isAs = ({ name, email }: Person, wished: ReturnType<typeof checked>) =>
  name.trim() === wished.name && (email?.trim() || null) === wished.email
