import { expect, it, vi } from 'vitest'
import type { Bot } from '#common/records/bot.ts'
import type { ActivityThread, Execution } from '#common/records/run.ts'
import { BotActivity, botExecutions, withBotActivity } from './bot-activity.ts'
import { mainActivityRun } from './runs-at-work.ts'
import { WorkerActivity, type WorkerActivityEvent } from './worker-activity.ts'

const thread = (thread_id: string, status: ActivityThread['status'] = 'busy', executions?: Execution[]) => ({
  thread_id,
  bot_id: `bot-${thread_id}`,
  status,
  executions,
})

it('lets a late list overrule only what it is newer than', () => {
  const activity = new BotActivity()
  const changed = vi.fn()
  for (const id of ['ended', 'kept', 'changed']) activity.set(thread(id))
  activity.subscribe(changed)
  const started = activity.getVersion()
  activity.set(thread('accepted'))
  activity.set(thread('changed', 'idle'))
  const before = activity.getSnapshot()
  activity.reconcile([thread('kept'), thread('changed'), thread('new')], started)
  expect(activity.getSnapshot().map(({ thread_id }) => thread_id)).toEqual(['kept', 'accepted', 'new'])
  expect(activity.getSnapshot()).not.toBe(before)
  expect(changed).toHaveBeenCalledTimes(3)

  const beforeClearing = activity.getVersion()
  activity.clear()
  activity.set(thread('next account'))
  activity.reconcile([], beforeClearing)
  expect(activity.getSnapshot()).toEqual([thread('next account')])
})

it('marks bots at work and tells what they execute', () => {
  const main: Execution = { native_run_id: 'n1', run_id: 'r1', role: 'main' }
  const worker: Execution = { native_run_id: 'n2', run_id: 'r2', role: 'worker' }
  const threads = [
    { ...thread('1', 'busy', [main]), bot_id: 'a' },
    { ...thread('2', 'idle', [worker]), bot_id: 'b' },
    { ...thread('3', 'busy', [worker]), bot_id: 'a' },
    { ...thread('4'), bot_id: 'a' },
  ]
  const bots = [{ id: 'a' }, { id: 'b' }] as Bot[]
  const marked = withBotActivity(bots, threads)
  expect(marked).toEqual([{ id: 'a', busy: true }, { id: 'b' }])
  expect(marked[1]).toBe(bots[1])
  expect(withBotActivity(marked, threads)[0]).toBe(marked[0])
  expect(botExecutions(threads, 'a')).toEqual([
    { ...main, thread_id: '1' },
    { ...worker, thread_id: '3' },
  ])
  expect(botExecutions(threads, 'b')).toEqual([])
})

it('finds the run in which the bot itself is at work', () => {
  const run = (id: string, fields: object) => ({
    id,
    agent_thread_id: '',
    agent_run_id: '',
    created_at: '',
    ...fields,
  })
  const runs = [
    run('ended', { status: 'completed' }),
    run('worker', { status: 'queued', session_kind: 'worker' }),
    run('older worker', { status: 'running', session_kind: '', kind: 'worker' }),
    run('main', { status: 'waiting', session_kind: 'main', kind: 'worker' }),
    run('later', { status: 'running' }),
  ]
  expect(mainActivityRun(runs)?.id).toBe('main')
  expect(mainActivityRun(runs.slice(0, 3))).toBeUndefined()
})

const step = (
  call_id: string,
  minute: number,
  fields?: Partial<WorkerActivityEvent>,
): WorkerActivityEvent => ({
  run_id: 'run',
  call_id,
  phase: 'start',
  generated_at: new Date(minute * 60_000).toISOString(),
  activity: `step ${call_id}`,
  ...fields,
})

it.each([
  { name: 'the newest step', events: [step('a', 9), step('b', 5)], label: 'step a' },
  { name: 'the later of two at once', events: [step('a', 5), step('b', 5)], label: 'step b' },
  {
    name: 'the step that still goes on',
    events: [step('a', 5), step('b', 6), step('b', 7, { phase: 'finish' })],
    label: 'step a',
  },
  {
    name: 'no step that came after its end',
    events: [step('a', 6, { phase: 'finish' }), step('a', 5)],
    label: null,
  },
  {
    name: 'a step as it came first',
    events: [step('a', 5), step('a', 6, { activity: 'again' })],
    label: 'step a',
  },
  { name: 'no old news', events: [step('a', 2), step('b', 5, { generated_at: 'soon' })], label: null },
])('says what workers do: $name', ({ events, label }) => {
  const workers = new WorkerActivity(3 * 60_000)
  for (const event of events) workers.accept(event, false)
  expect(workers.label).toBe(label)
})

it('forgets the steps of workers that ended, and is silent while the bot works itself', () => {
  const workers = new WorkerActivity()
  workers.accept(step('a', 1, { run_id: 'first' }), false)
  workers.accept(step('b', 2, { run_id: 'second' }), false)
  expect(workers.accept(step('c', 3, { run_id: 'third' }), true)).toBeNull()
  workers.finishRun('third')
  expect(workers.reconcile(false, ['first', 'second'])).toBe('step b')
  expect(workers.reconcile(false, ['first'])).toBe('step a')
  expect(workers.reconcile(false, [])).toBeNull()
})
