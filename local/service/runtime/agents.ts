/*
 * Schedules the work of bots and records its progress. A main run is created as queued, put into
 * `waiting` and started by `startWaiting` when the limits allow; a worker run starts at once.
 * `perform` takes a run to its final status and then calls `startWaiting` again, because a place
 * may have become free. Each change of status goes through `setStatus`, which updates the thread's
 * log and announces the run, so that streams and lists agree. The maps in `createAgents` hold all
 * this state, hence the single instance per context.
 */
import { randomUUID } from 'node:crypto'
import type { ChatMessage } from '#common/records/chat-message.ts'
import type { AcceptedChat, ActivityThread, Run } from '#common/records/run.ts'
import { answer, carryOnInBrowser } from '../bot-minds.ts'
import type { ServiceContext } from '../context.ts'
import { composeMessage, saveMessage } from '../conversations.ts'
import type { Account } from '../world.ts'
import { createEventLog, type EventLog } from './event-log.ts'
import { createWork, type RunEvent, type Work } from './work.ts'

/** Each busy bot holds streams open in every client, and browsers open six connections to one origin. */
const mostBusyBots = 3
/**
 * Counted for each bot, with workers included.
 */
const mostRunsKept = 50

/**
 * `run` is the same object that the account's list holds, so a change of status shows in both.
 * `log` carries the run's events, and `stop` tells its task to give up.
 */
type RunState = { account: Account; bot: string; run: Run; log: EventLog<RunEvent>; stop: AbortController }
type Task = (state: RunState) => Promise<void>

/** The agent runtime: takes messages, lets bots answer them, and tells who is busy with what. */
function createAgents(context: ServiceContext) {
  const { world, now, closing } = context
  const submissions = new Map<string, AcceptedChat>()
  const states = new Map<string, RunState>()
  const threads = new Map<string, { account: Account; bot: string; log: EventLog<ActivityThread> }>()
  /** What nobody asked for waits until the bot has answered. */
  const waiting: { state: RunState; task: Task; isPatient?: boolean }[] = []

  // Queued runs don't count: a thread is busy only while something is running in it.
  const runsOf = (thread: string) =>
    [...states.values()].filter(({ run }) => run.agent_thread_id === thread && run.status === 'running')

  function threadState(thread_id: string, bot_id: string): ActivityThread {
    const executions = runsOf(thread_id).map(({ run }) => ({
      native_run_id: run.agent_run_id,
      run_id: run.id,
      role: run.session_kind === 'worker' ? ('worker' as const) : ('main' as const),
    }))
    return { thread_id, bot_id, status: executions.length > 0 ? 'busy' : 'idle', executions }
  }

  // An account has one thread per bot, made on first use and kept for all later runs.
  function threadOf(account: Account, bot: string) {
    const known = [...threads].find(([, thread]) => thread.account === account && thread.bot === bot)
    if (known) return known[0]
    const id = randomUUID()
    const log = createEventLog<ActivityThread>()
    // Gives the log an idle state to begin with, so that whoever opens the thread's stream gets
    // something at once.
    log.add(threadState(id, bot))
    threads.set(id, { account, bot, log })
    return id
  }

  function setStatus({ account, bot, run }: RunState, status: string) {
    // Must be set before `threadState` is called, which works out busy or idle from the runs'
    // current statuses.
    run.status = status
    threads.get(run.agent_thread_id)?.log.add(threadState(run.agent_thread_id, bot))
    world.announce(account.user.id, { type: 'runs', entity: run.id, bot })
  }

  function createRun(account: Account, bot: string, kind: 'main' | 'worker'): RunState {
    const id = randomUUID()
    const run: Run = {
      id,
      agent_thread_id: threadOf(account, bot),
      // Clients join a main run under its public id, a worker's under the runtime's own.
      agent_run_id: kind === 'main' ? id : randomUUID(),
      created_at: new Date(now()).toISOString(),
      status: 'queued',
      session_kind: kind,
    }
    const runs = [run, ...(account.runs.get(bot) ?? [])]
    // The newest run comes first, so `splice` cuts off the oldest. With 50 runs kept, the 51st
    // pushes one out of the list, and its state goes too, after which its stream can't be opened.
    for (const { id } of runs.splice(mostRunsKept)) states.delete(id)
    account.runs.set(bot, runs)
    const state = { account, bot, run, log: createEventLog<RunEvent>(), stop: new AbortController() }
    states.set(id, state)
    return state
  }

  async function perform(state: RunState, task: Task) {
    setStatus(state, 'running')
    const outcome = await task(state).then(
      () => 'completed',
      (error: unknown) => {
        // A task that fails after its stop signal was canceled on purpose, so nothing is logged.
        // Any other error is printed and the run counts as failed.
        if (state.stop.signal.aborted) return 'canceled'
        console.error(error)
        return 'failed'
      },
    )
    // The final status is set before the log ends, so a client that sees its stream end finds the
    // run already finished.
    setStatus(state, outcome)
    state.log.end()
    startWaiting()
  }

  function startWaiting() {
    // Goes through a copy, because entries are taken out of `waiting` on the way. Entries that
    // can't start yet are passed over and don't hold up those behind them.
    for (const entry of [...waiting]) {
      const { account, run } = entry.state
      const isAnswering = runsOf(run.agent_thread_id).some(({ run }) => run.session_kind === 'main')
      // Only runs from `wake` are patient. A user's message doesn't wait for the bot's earlier
      // main run, which `begin` has told to stop.
      if (entry.isPatient && isAnswering) continue
      const busy = [...threads].filter(([id, thread]) => thread.account === account && runsOf(id).length > 0)
      // A bot that is busy already takes no further place. With three bots busy, a run for a
      // fourth waits, while another run for one of the three may start.
      const isBusyAnyway = busy.some(([id]) => id === run.agent_thread_id)
      if (busy.length >= mostBusyBots && !isBusyAnyway) continue
      waiting.splice(waiting.indexOf(entry), 1)
      // `perform` sets the status to running before it first waits, so the next entry in this loop
      // already sees the bot as busy.
      void perform(entry.state, entry.task)
    }
  }

  function cancel(state: RunState) {
    // For a run in progress this is all: its task has to notice the signal, and `perform` then
    // sets the status and ends the log. A finished run isn't changed.
    state.stop.abort()
    const entry = waiting.find((entry) => entry.state === state)
    if (!entry) return
    waiting.splice(waiting.indexOf(entry), 1)
    // A waiting run never reaches `perform`, so its status and its log are completed here.
    setStatus(state, 'canceled')
    state.log.end()
  }

  /** A worker goes on beside the bot's main run, and after it. */
  function delegate(account: Account, bot: string, task: Task) {
    void perform(createRun(account, bot, 'worker'), task)
  }

  /** The bot begins its next main run, in place of what it was doing. */
  function begin(account: Account, bot: string, message: ChatMessage, react: (work: Work) => Promise<void>) {
    for (const state of states.values()) {
      const isActive = state.run.status === 'queued' || state.run.status === 'running'
      // Workers are spared, as they go on beside main runs.
      if (state.bot === bot && isActive && state.run.session_kind === 'main') cancel(state)
    }
    const state = createRun(account, bot, 'main')
    // The work is created only when the run starts, not while it waits.
    waiting.push({ state, task: (state) => react(createWork(context, state, { message, delegate })) })
    startWaiting()
    return state.run
  }

  /** Saves the user's message and lets the bot answer it. */
  function submit(
    account: Account,
    bot: string,
    message: Partial<ChatMessage> & { request_id: string },
  ): AcceptedChat {
    // The request's id makes sending safe to repeat: the same id for the same user and bot returns
    // the first answer, with no second message and no second run.
    const key = `${account.user.id}/${bot}/${message.request_id}`
    const known = submissions.get(key)
    if (known) return known
    const saved = saveMessage(
      context,
      account,
      bot,
      composeMessage(context, account, bot, { role: 'user', ...message }),
    )
    const { id, agent_thread_id, agent_run_id } = begin(account, bot, saved, answer)
    const accepted = { accepted: true, run_id: id, thread_id: agent_thread_id, native_run_id: agent_run_id }
    submissions.set(key, accepted)
    return accepted
  }

  /** Lets a bot act by itself on something that has happened. */
  function wake(account: Account, bot: string, happening: string, act: (work: Work) => Promise<void>) {
    // The happening is put in the form of a user's message for the work to refer to, but unlike in
    // `submit` it isn't saved here.
    const message = composeMessage(context, account, bot, { role: 'user', content: happening })
    const state = createRun(account, bot, 'main')
    const task: Task = (state) => act(createWork(context, state, { message, delegate }))
    waiting.push({ state, task, isPatient: true })
    startWaiting()
  }

  world.onAnnounce(({ event_type, operation, entity_id }) => {
    // `entity_id` is a bot's id or a user's, depending on the type. Deleting a bot cancels its
    // runs, and deleting an account cancels those of all its bots.
    if (operation !== 'DELETE' || (event_type !== 'bots' && event_type !== 'account')) return
    for (const state of states.values()) {
      if (state.bot === entity_id || state.account.user.id === entity_id) cancel(state)
    }
  })
  // Covers finished runs as well, for which `cancel` changes nothing.
  closing.addEventListener('abort', () => states.forEach(cancel), { once: true })

  return {
    submit,
    wake,
    /** The user has answered a request for help in the bot's browser. */
    carryOn: (account: Account, bot: string, handoff: ChatMessage) =>
      void begin(account, bot, handoff, carryOnInBrowser),
    submission: (account: Account, bot: string, request: string) =>
      submissions.get(`${account.user.id}/${bot}/${request}`),
    busyThreads: (account: Account) =>
      [...threads]
        .filter(([id, thread]) => thread.account === account && runsOf(id).length > 0)
        .map(([id, { bot }]) => threadState(id, bot)),
    thread: (account: Account, id: string) => {
      const thread = threads.get(id)
      // A thread of another account looks the same as an unknown one.
      return thread?.account === account ? thread : undefined
    },
    /** By its public id or by the runtime's own. */
    run: (account: Account, id: string) =>
      [...states.values()].find(
        ({ account: owner, run }) => owner === account && (run.id === id || run.agent_run_id === id),
      ),
  }
}

/**
 * Held weakly, so that a runtime can go when its context is no longer used.
 */
const agents = new WeakMap<ServiceContext, ReturnType<typeof createAgents>>()

/** One runtime serves all areas of a local service. */
export function agentsOf(context: ServiceContext) {
  // Callers must share one instance: a second would have its own empty maps, know nothing of
  // running work and count busy bots separately.
  const known = agents.get(context) ?? createAgents(context)
  agents.set(context, known)
  return known
}
