import { useEffect, useEffectEvent, useMemo, useSyncExternalStore } from 'react'
import type { Run } from '#common/records/run.ts'
import { botActivity, botExecutions, mainActivityRun } from '#renderer/data/bot-activity.ts'
import { workerTransport } from '#renderer/data/client.ts'
import { registerChatSubmission, type TransportOf } from '#renderer/data/runs.ts'
import { createConversationStream, type StreamedMessage, type Typing } from './conversation-stream.ts'
import { createWorkerLine } from './worker-line.ts'

type Id = string | null | undefined
type Refresh = () => Promise<unknown>

type PublicBotStream = {
  messages: readonly StreamedMessage[]
  /** Of the run being followed. */
  typing: Typing | null
  /** What the bot, or one of its workers, is doing. */
  activity: string | null
  isLoading: boolean
  /** The run being followed has ended. */
  finished: boolean
}

export type BotStreamState = PublicBotStream & { mainBusy: boolean; workerBusy: boolean }

/** Shows the open conversation live. `refresh` reads its saved messages again. */
export function useBotStream(owner: Id, bot: Id, runs: readonly Run[], refresh: Refresh): BotStreamState {
  const run = useMainExecution(bot, mainActivityRun(runs)?.id)
  const main = usePublicBotStream(owner, bot, run, true, workerTransport, refresh)
  return { ...main, ...useExecutionActivity(owner, bot, true, workerTransport, main) }
}

/** The run in which the bot itself is at work, or `fallback` while none is known to go on. */
function useMainExecution(bot: Id, fallback: Id) {
  return useExecutions(bot).find(({ role }) => role === 'main')?.run_id ?? fallback
}

function useExecutions(bot: Id) {
  const threads = useSyncExternalStore(botActivity.subscribe, botActivity.getSnapshot)
  return useMemo(() => (bot ? botExecutions(threads, bot) : []), [threads, bot])
}

/** Follows one run of a bot, and sends the messages to the bot meanwhile. */
function usePublicBotStream(
  owner: Id,
  bot: Id,
  run: Id,
  enabled: boolean,
  transport: TransportOf,
  refresh: Refresh,
): PublicBotStream {
  const stream = useMemo(() => createConversationStream(owner ?? '', bot ?? ''), [owner, bot])
  const state = useSyncExternalStore(stream.subscribe, stream.getSnapshot)
  const refreshNow = useEffectEvent(refresh)

  useEffect(() => {
    if (owner && bot) return registerChatSubmission(owner, bot, stream.submit)
  }, [owner, bot, stream])

  const followed = owner && bot && enabled ? run : null
  useEffect(() => {
    if (followed) return stream.follow({ run: followed, transport, refresh: () => refreshNow() })
  }, [stream, followed, transport])

  const finished = Boolean(followed) && state.run === followed && state.finished
  return {
    messages: state.messages,
    typing: followed && state.typing?.run === followed ? state.typing : null,
    activity: state.run === followed ? state.activity : null,
    isLoading: Boolean(followed) && !finished,
    finished,
  }
}

/** Tells what the bot is doing: its own step while it is at work itself, else the newest one of its workers. */
function useExecutionActivity(
  owner: Id,
  bot: Id,
  enabled: boolean,
  transport: TransportOf,
  main: Pick<PublicBotStream, 'isLoading' | 'activity'>,
) {
  const line = useMemo(() => createWorkerLine(owner ?? '', bot ?? ''), [owner, bot])
  const workerActivity = useSyncExternalStore(line.subscribe, line.getSnapshot)
  const executions = useExecutions(enabled && owner ? bot : null)
  const workers = useMemo(() => executions.filter(({ role }) => role === 'worker'), [executions])
  const mainBusy = main.isLoading || executions.some(({ role }) => role === 'main')

  useEffect(() => line.follow({ workers, mainBusy, transport }), [line, workers, mainBusy, transport])
  useEffect(() => line.stop, [line])

  return { mainBusy, workerBusy: workers.length > 0, activity: mainBusy ? main.activity : workerActivity }
}
