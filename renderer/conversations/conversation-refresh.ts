import type { Job } from '#common/records/job.ts'
import type { Run } from '#common/records/run.ts'
import type { ThreadEvent } from '#common/records/thread-event.ts'
import { requestPath } from '#common/request-path.ts'
import { createRetryTimer } from '#renderer/data/retry-timer.ts'
import type { Context } from './conversations.ts'

type ChatRefreshKind = 'all' | 'chat' | 'jobs'

type OpenHistory = {
  /** Reads the newest messages. */
  refresh: () => Promise<unknown>
  /** There are none to show, and the screen says so. */
  isMissing: () => boolean
}

const closed: OpenHistory = { refresh: async () => {}, isMissing: () => false }

const chatEvents = ['messages', 'runs', 'exchanges', 'bots']
/** What starts a job may go with an app. */
const jobEvents = ['jobs', 'connectors']

/** Which part of the open conversation a batch of live events asks for; an empty batch asks for all. */
export function chatRefreshKind(batch: readonly ThreadEvent[] | null): ChatRefreshKind {
  const types = batch?.map(({ event_type }) => event_type)
  if (!types?.length) return 'all'
  if (types.every((type) => chatEvents.includes(type))) return 'chat'
  return types.every((type) => jobEvents.includes(type)) ? 'jobs' : 'all'
}

/**
 * Keeps the selected bot's messages, runs and jobs fresh: one refresh at a time; what is asked for meanwhile becomes
 * one follow-up, and choosing another conversation supersedes the running one.
 */
export function createConversationRefresh({ app, set }: Context) {
  const { api, signal } = app.account
  let flight: { key: string; kind: ChatRefreshKind } | null = null
  let followUp: { id: string; kind: ChatRefreshKind } | null = null
  let history = closed
  /** Lists of jobs are numbered as they are asked for: none replaces a newer one. */
  let jobsAsked = 0
  let jobsShown = 0
  /** Without them, a conversation that could not be read would look like a new one. The failure has been told. */
  const retries = createRetryTimer(() => {
    const { selected } = app.get()
    if (selected) refreshBot(selected).catch(() => {})
  })
  signal.addEventListener('abort', () => retries.end())

  async function readJobs(id: string) {
    jobsAsked += 1
    const number = jobsAsked
    const jobs = await api<Job[]>(requestPath('bots', id, 'jobs'))
    return { number, jobs: jobs.filter(({ trigger }) => trigger !== 'memory') }
  }

  function showJobs({ number, jobs }: Awaited<ReturnType<typeof readJobs>>) {
    if (number < jobsShown) return
    jobsShown = number
    set({ jobs })
  }

  /** Reads the bot's jobs as they are from now on, whatever else is being read. */
  async function refreshJobs(id: string): Promise<readonly Job[]> {
    const read = await readJobs(id).catch((error) => {
      retries.schedule()
      throw error
    })
    if (app.get().selected === id && !signal.aborted) showJobs(read)
    return read.jobs
  }

  async function refreshBot(id: string, kind: ChatRefreshKind = 'all'): Promise<void> {
    const { selected, messageTarget } = app.get()
    if (id !== selected || signal.aborted) return
    const key = `${id}:${messageTarget?.id ?? ''}`
    if (flight?.key === key) {
      followUp = { id, kind: followUpKind(id, kind) }
      return
    }
    const ticket = { key, kind }
    flight = ticket
    const isCurrent = () => flight === ticket && !signal.aborted && app.get().selected === id
    const reading = kind === 'jobs' ? undefined : history.refresh()
    try {
      const [, runs, jobs] = await Promise.all([
        reading,
        kind === 'jobs' ? undefined : api<Run[]>(requestPath('bots', id, 'runs')),
        kind === 'chat' ? undefined : readJobs(id),
      ])
      if (!isCurrent()) return
      if (runs) set({ runs })
      if (jobs) showJobs(jobs)
      if (kind === 'all') retries.end()
    } catch (error) {
      if (isCurrent()) retries.schedule()
      await Promise.allSettled([reading])
      if (!history.isMissing()) throw error
    } finally {
      if (flight === ticket) {
        flight = null
        const next = takeFollowUp()
        if (next) refreshBot(next.id, next.kind).catch(app.fail)
      }
    }
  }

  /** Two parts asked for in turn, by the running refresh or since, become all. */
  function followUpKind(id: string, kind: ChatRefreshKind) {
    const recorded = followUp?.id === id ? followUp.kind : undefined
    if (recorded) return recorded === kind ? kind : 'all'
    return flight?.kind === 'all' || flight?.kind === kind ? kind : 'all'
  }

  function takeFollowUp() {
    const next = followUp
    followUp = null
    return next
  }

  /** The view of a conversation brings the way to read its messages, and wants all of them. */
  function openConversation(id: string, opened: OpenHistory) {
    history = opened
    retries.end()
    refreshBot(id).catch(app.fail)
    return () => {
      if (history === opened) history = closed
    }
  }

  return { refreshBot, refreshJobs, openConversation }
}
