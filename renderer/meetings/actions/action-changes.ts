import { toast } from 'sonner'
import { createStore } from 'zustand/vanilla'
import { statusOf } from '#common/answer-error.ts'
import type { ActionItem } from '#common/records/action-item.ts'
import { requestPath } from '#common/request-path.ts'
import type { App } from '#renderer/app/app.ts'
import { deviceMemory, namesOnDevice } from '#renderer/data/device-memory.ts'
import { chatErrorMessage } from '#renderer/data/error-message.ts'
import { library } from '#renderer/data/library.ts'
import { refreshLibrary, removeLibraryItem, updateLibrary } from '#renderer/data/library-cache.ts'
import { t } from '#renderer/data/texts.ts'
import { timeLimits, within } from '#renderer/data/time-limits.ts'
import { createSharedTexts } from '#renderer/kit/editors/shared-texts.ts'

type Changes = Partial<Omit<ActionItem, 'id'>>
type ActionText = 'content' | 'description' | 'due_date'
type ActionChoice = Pick<ActionItem, 'completed'> | Pick<ActionItem, 'assignee' | 'assignee_person_id'>

type NewAction = {
  /** The same for each try: the service makes one action of them all. */
  id: string
  content: string
  description: string
  /** Empty for none. */
  due_date: string
  assignee_person_id: string | null
  /** As what an earlier try may have made it already. */
  sent?: Changes
}

const inTime = { timeoutMs: timeLimits.setting }
const pathOf = (id: string) => requestPath('action-items', id)

/** Every change of an action. It shows at once wherever the action is listed, and is taken back when it fails. */
export function createActionChanges({ account, fail }: App) {
  const { api, signal } = account
  const list = library.actions
  /** Actions with a choice or their removal under way: these wait, all others don't. */
  const store = createStore<{ waiting: readonly string[] }>(() => ({ waiting: [] }))
  const texts = createSharedTexts()
  /** Why a text isn't saved, as its user has been told. */
  const told = new Map<string, string>()

  async function whileWaiting(id: string, work: () => Promise<void>) {
    store.setState(({ waiting }) => ({ waiting: [...waiting, id] }))
    try {
      await work()
    } finally {
      store.setState(({ waiting }) => ({ waiting: waiting.toSpliced(waiting.indexOf(id), 1) }))
    }
  }

  function show(
    { id, meeting_id }: Pick<ActionItem, 'id' | 'meeting_id'>,
    change: (action: ActionItem) => ActionItem,
  ) {
    if (signal.aborted) return
    const changeIn = (actions: ActionItem[] = []) =>
      actions.map((action) => (action.id === id ? change(action) : action))
    updateLibrary(list, changeIn)
    if (!meeting_id) return
    updateLibrary(
      library.meeting(meeting_id),
      (meeting) => meeting && { ...meeting, action_items: changeIn(meeting.action_items ?? []) },
    )
  }

  /** What the service has after a failure: a request without an answer may have arrived. */
  async function readAfter(error: unknown, id: string) {
    const status = statusOf(error)
    const isFinal = status !== undefined && status < 500 && status !== 409
    if (isFinal || signal.aborted) throw error
    const actions = await within(timeLimits.setting, list.load()).catch(() => {
      throw error
    })
    return actions.find((action) => action.id === id)
  }

  /** `save` resolves to the values that the service now has. */
  async function optimistically(
    action: ActionItem,
    changes: Changes,
    save: () => Promise<Changes>,
    tell: (error: unknown) => void = fail,
  ) {
    show(action, (shown) => ({ ...shown, ...changes }))
    try {
      const stored = await save()
      // A list that was read before the change may have come after it.
      show(action, (shown) => replace(replace(shown, action, stored), changes, stored))
    } catch (error) {
      show(action, (shown) => replace(shown, changes, valuesOf(action, changes)))
      tell(error)
      throw error
    }
  }

  /** Each text is one draft, in whichever layout it is edited. */
  const draftKey = ({ id }: Pick<ActionItem, 'id'>, field: ActionText) => `${list.key}:${id}:${field}`

  const storeText = (id: string, field: ActionText, text: string, replaced: string) =>
    texts.save(`${id}:${field}`, text, replaced, {
      async write(wanted, expected) {
        const body = { [field]: wanted, expected: { [field]: expected } }
        const answer = await api<Changes | null>(pathOf(id), 'PATCH', body, inTime)
        return answer?.[field] ?? wanted
      },
      async read(error) {
        const newest = await readAfter(error, id)
        return newest && (newest[field] ?? '')
      },
    })

  /** Saves what was typed in place of `replaced`. */
  async function saveText(action: ActionItem, field: ActionText, text: string, replaced: string) {
    // The field has a toast of its own for when it isn't on view: one of them is enough.
    const id = draftKey(action, field)
    function tell(error: unknown) {
      const reason = t(chatErrorMessage(error))
      // During an outage the field tries again and again.
      if (signal.aborted || told.get(id) === reason) return
      told.set(id, reason)
      toast.error(reason, { id })
    }
    const save = async () => ({ [field]: await storeText(action.id, field, text, replaced) })
    await optimistically(action, { [field]: text }, save, tell)
    told.delete(id)
  }

  /** Saves what was being written when a page went. Its field tells of a failure. */
  async function saveLeftText(id: string, field: ActionText, text: string, replaced: string) {
    const stored = await storeText(id, field, text, replaced).catch((error) => {
      // Of an action that is gone nothing is left to be saved.
      if (statusOf(error) === 404) return text
      throw error
    })
    show({ id }, (shown) => ({ ...shown, [field]: stored }))
  }

  /** Ticks an action, or gives it to somebody. */
  function choose(action: ActionItem, choice: ActionChoice) {
    const send = () => api(pathOf(action.id), 'PATCH', choice, inTime)
    return whileWaiting(action.id, () =>
      optimistically(action, choice, async () => {
        try {
          await send()
        } catch (error) {
          const newest = await readAfter(error, action.id)
          if (!newest) throw error
          // The service has its own way to write the person's name.
          const { assignee: _, ...wished }: Changes = choice
          if (holds(newest, wished)) return valuesOf(newest, choice)
          // What somebody else has chosen meanwhile stays.
          if (!holds(newest, valuesOf(action, wished))) throw error
          // It was lost on its way, and the service can be reached again.
          await send()
        }
        return choice
      }),
    )
  }

  function remove(action: ActionItem) {
    const { id, meeting_id } = action
    // It was made, even if no answer has said so.
    leftMemory(id).forget()
    return whileWaiting(id, async () => {
      const removals = [
        removeLibraryItem(list, id),
        ...(meeting_id ? [removeLibraryItem(library.meeting(meeting_id), id)] : []),
      ]
      try {
        await api(pathOf(id), 'DELETE', undefined, inTime).catch(async (error) => {
          if (await readAfter(error, id)) throw error
        })
        for (const removal of removals) removal.commit()
      } catch (error) {
        for (const restore of removals) restore()
        fail(error)
        throw error
      }
    })
  }

  /** Where the device keeps the new actions whose forms have gone, each until it is made or its user gives it up. */
  const leftNames = `unsaved:${list.key}:left:`
  const leftMemory = (id: string) => deviceMemory<NewAction>(leftNames + id)
  const keepLeft = (wished: NewAction) => leftMemory(wished.id).write(wished)

  /** Makes an action, or brings what an earlier try has made up to date. */
  async function create({ id, sent, ...fields }: NewAction) {
    let made = await api<ActionItem>('/action-items', 'POST', { id, ...fields }, inTime).catch(
      async (error) => (await readAfter(error, id)) ?? Promise.reject(error),
    )
    // Once made, it may have been changed in the list, also in another tab. Only what is new since that try counts.
    const late = sent ? changesSince(sent, fields) : {}
    if (!holds(made, late)) {
      const expected = valuesOf(made, late)
      const answer = await api<Changes | null>(pathOf(id), 'PATCH', { ...late, expected }, inTime)
      made = { ...made, ...late, ...answer }
    }
    leftMemory(id).forget()
    if (!signal.aborted) {
      updateLibrary(list, (actions) => [made, ...actions.filter((action) => action.id !== id)])
      void refreshLibrary(list)
    }
    return made
  }

  /** Offers another try to whoever has left the form of an action that couldn't be made. */
  function offerRetry(wished: NewAction, error: unknown) {
    if (signal.aborted) return
    const { id, content } = wished
    function retry(event: { preventDefault: () => void }) {
      // A pressed action would take the toast away, and the next failure with it.
      event.preventDefault()
      toast.loading(content, { id, description: t('Saving…'), action: undefined })
      create(wished).then(
        () => toast.dismiss(id),
        (next) => offerRetry(wished, next),
      )
    }
    toast.error(content, {
      id,
      description: t(chatErrorMessage(error)),
      duration: Number.POSITIVE_INFINITY,
      action: { label: t('Retry'), onClick: retry },
      // Signing out takes all toasts away.
      onDismiss: () => void (signal.aborted || leftMemory(id).forget()),
    })
  }

  /** Makes an action whose form has gone. */
  function createLater(wished: NewAction) {
    keepLeft(wished)
    return create(wished).then(
      () => {},
      (error) => offerRetry(wished, error),
    )
  }

  /** Makes those that weren't made yet when their page went. */
  function createLeft() {
    for (const name of namesOnDevice(leftNames)) {
      const wished = leftMemory(name.slice(leftNames.length)).read()
      if (wished) void createLater(wished)
    }
  }

  return {
    store,
    draftKey,
    saveText,
    saveLeftText,
    choose,
    remove,
    create,
    createLater,
    createLeft,
    keepLeft,
    offerRetry,
  }
}

/** Blanks at the ends don't count, nor does in which way nothing is written. */
const isSame = (one: unknown, other: unknown) => plain(one) === plain(other)
const plain = (value: unknown) => (typeof value === 'string' ? value.trim() : (value ?? ''))

const fieldsOf = (changes: Changes) => Object.keys(changes) as (keyof Changes)[]

/** Whether `action` has all these values already. */
const holds = (action: Changes, values: Changes) =>
  fieldsOf(values).every((field) => isSame(action[field], values[field]))

/** What of `values` is new since `former`. */
const changesSince = (former: Changes, values: Changes): Changes =>
  Object.fromEntries(
    fieldsOf(values).flatMap((field) =>
      isSame(former[field], values[field]) ? [] : [[field, values[field]]],
    ),
  )

/** What `action` has in the fields of `changes`. */
const valuesOf = (action: Changes, changes: Changes): Changes =>
  Object.fromEntries(fieldsOf(changes).map((field) => [field, action[field]]))

/** `action` with the new values, except where it no longer has the former ones. */
const replace = (action: ActionItem, former: Changes, values: Changes): ActionItem => ({
  ...action,
  ...Object.fromEntries(
    fieldsOf(values).flatMap((field) =>
      Object.is(action[field], former[field]) ? [[field, values[field]]] : [],
    ),
  ),
})
