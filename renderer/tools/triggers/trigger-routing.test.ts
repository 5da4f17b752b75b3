/*
 * Exercises the routing store against a service kept in memory, whose lists arrive or fail when
 * the test decides. In a typical test, start sets the stored bots, list 0 arrives, a change is
 * saved, and then the list that the save asked for is let go. Lists count from 0 in the order of
 * the requests, so a wrong number releases another reading or waits in vain. A save that is under
 * way ends only after its list, so awaiting it before releasing that list would hang.
 */
import { expect, test } from 'vitest'
import { AnswerError } from '#common/answer-error.ts'
import type { TriggerRoute } from '#common/records/connected-apps.ts'
import type { Api } from '#renderer/data/create-api.ts'
import { createTriggerRouting, selectTrigger } from './trigger-routing.ts'

const mail = { service: 'gmail', connected_account_id: 'a1' }
const refused = new AnswerError('Not now', 409)
const lost = new Error('Connection lost')

/** A service whose lists wait until the test lets them go. */
function start(recipients: string[] = []) {
  let stored = recipients
  const lists: { arrive: () => void; fail: () => void }[] = []
  /** What happens to the next changes: nothing special without an entry. */
  const faults: { error: Error; isSaved: boolean }[] = []
  const requests: string[] = []

  const api = async (path: string, method = 'GET', body?: { enabled: boolean }) => {
    if (path === '/bots') return []
    if (method === 'GET') {
      const route: TriggerRoute = {
        ...mail,
        status: 'active',
        enabled: stored.length > 0,
        recipients: stored.map((bot_id) => ({ bot_id })),
      }
      // The route above is built when the list is asked for, not when it arrives, so a list asked
      // for before a change tells of the old bots however late the test releases it.
      const { promise, resolve, reject } = Promise.withResolvers<TriggerRoute[]>()
      lists.push({ arrive: () => resolve([route]), fail: () => reject(lost) })
      return promise
    }
    const bot = path.split('/')[2] ?? ''
    requests.push(`${bot} ${body?.enabled}`)
    // A fault with isSaved stores the change and then throws, like an answer lost on its way;
    // without isSaved the bots stay as they were.
    const fault = faults.shift()
    if (!fault || fault.isSaved)
      stored = [...stored.filter((one) => one !== bot), ...(body?.enabled ? [bot] : [])]
    if (fault) throw fault.error
  }
  const routing = createTriggerRouting(api as Api)

  /** Lets the n-th list go, once it has been asked for. */
  async function list(number: number, outcome: 'arrive' | 'fail' = 'arrive') {
    await expect.poll(() => lists.length).toBeGreaterThan(number)
    lists[number]?.[outcome]()
    // A timer fires after the waiting promise callbacks, so the store has taken in the outcome
    // before the test looks.
    await new Promise((resolve) => setTimeout(resolve))
  }
  const shown = () => {
    const { route, isSaving, failure } = selectTrigger(routing.store.getState(), mail)
    return { bots: route?.recipients.map(({ bot_id }) => bot_id), isSaving, error: failure?.error }
  }
  return { routing, faults, requests, list, shown }
}

test('a change stays in sight until a list arrives that was asked for after it was saved', async () => {
  const { routing, list, shown } = start(['nora'])
  void routing.refresh()
  await list(0)
  // A live event asks for a list right before the change.
  void routing.refresh()
  const saved = routing.save(mail, [{ bot: 'felix', enabled: true }])
  // The row is still saving felix, so this second change is turned down at once and never sent.
  expect(await routing.save(mail, [{ bot: 'nora', enabled: false }])).toBe(false)
  await list(1)
  expect(shown()).toMatchObject({ bots: ['nora', 'felix'], isSaving: true })
  // Another event overtakes the list that the change asked for.
  void routing.refresh()
  // This reading is no longer the newest, so it changes nothing, and the save goes on waiting for
  // list 3.
  await list(2)
  expect(shown()).toMatchObject({ bots: ['nora', 'felix'], isSaving: true })
  await list(3)
  expect(await saved).toBe(true)
  expect(shown()).toEqual({ bots: ['nora', 'felix'], isSaving: false, error: undefined })
})

// In the last row the answer is lost, but the next list has felix, so the failure is dropped and
// save tells true.
test.each([
  { what: 'refused', fault: { error: refused, isSaved: false }, bots: ['nora'], error: 'Not now' },
  { what: 'lost', fault: { error: lost, isSaved: false }, bots: ['nora'], error: 'Connection lost' },
  { what: 'saved without an answer', fault: { error: lost, isSaved: true }, bots: ['nora', 'felix'] },
])('a change that was $what shows what the service has', async ({ fault, bots, error }) => {
  const { routing, faults, list, shown } = start(['nora'])
  void routing.refresh()
  await list(0)
  faults.push(fault)
  const saved = routing.save(mail, [{ bot: 'felix', enabled: true }])
  await list(1)
  expect(await saved).toBe(!error)
  expect(shown()).toEqual({ bots, isSaving: false, error })
})

test('an answer that is no list is told, and shown as a failure', async () => {
  const routing = createTriggerRouting(async () => ({ items: [] }) as never)
  expect(await routing.refresh()).toBe(false)
  expect(routing.store.getState().error).toBe('Something went wrong. Please try again.')
})

test('while no list can be read, what was saved stays, and what may have been saved is looked up later', async () => {
  const { routing, faults, list, shown } = start(['nora'])
  void routing.refresh()
  await list(0)
  const saved = routing.save(mail, [{ bot: 'felix', enabled: true }])
  await list(1, 'fail')
  expect(await saved).toBe(true)
  expect(shown()).toMatchObject({ bots: ['nora', 'felix'], isSaving: false })
  expect(routing.store.getState().error).toBe('Connection lost')

  faults.push({ error: lost, isSaved: true })
  const doubted = routing.save(mail, [{ bot: 'nora', enabled: false }])
  await list(2, 'fail')
  expect(await doubted).toBe(false)
  // The list tells of the same failure.
  expect(shown()).toEqual({ bots: ['nora', 'felix'], isSaving: false, error: undefined })
  // The row no longer saves, so this list settles it: nora is gone as the doubted change wanted,
  // which clears its failure.
  void routing.refresh()
  await list(3)
  expect(shown()).toEqual({ bots: ['felix'], isSaving: false, error: undefined })
})

test('a removal takes the bots away one by one and stops at the first that stays', async () => {
  const { routing, faults, requests, list, shown } = start(['nora', 'felix', 'scout'])
  void routing.refresh()
  await list(0)
  // The lost answer for nora is cleared up by list 1, so the removal goes on; felix is refused,
  // and no request is made for scout.
  faults.push({ error: lost, isSaved: true }, { error: refused, isSaved: false })
  const bots = ['nora', 'felix', 'scout']
  const removed = routing.save(
    mail,
    bots.map((bot) => ({ bot, enabled: false })),
  )
  await list(1)
  await list(2)
  expect(await removed).toBe(false)
  expect(requests).toEqual(['nora false', 'felix false'])
  expect(shown()).toEqual({ bots: ['felix', 'scout'], isSaving: false, error: 'Not now' })
})
