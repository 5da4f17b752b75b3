import { useEffect, useEffectEvent, useMemo, useState, useSyncExternalStore } from 'react'
import type { Bot } from '#common/records/bot.ts'
import type { ActivityThread } from '#common/records/run.ts'
import type { TransportOf } from '../runs.ts'
import { botActivity, withBotActivity } from './bot-activity.ts'
import { followThread } from './follow-thread.ts'
import { observeThreads, type WatchEvents } from './observe-threads.ts'

const noThreads: readonly ActivityThread[] = []
const getNoThreads = () => noThreads
const neverChanges = () => () => {}

/** The bots, with those marked that are at work right now. */
export function useActivityBots(bots: readonly Bot[], enabled = true) {
  const threads = useSyncExternalStore(
    enabled ? botActivity.subscribe : neverChanges,
    enabled ? botActivity.getSnapshot : getNoThreads,
  )
  return useMemo(() => withBotActivity(bots, threads), [bots, threads])
}

type ObserverProps = { owner: string; transport: TransportOf; watch: WatchEvents }

/** Keeps `botActivity` fresh for the signed-in user. The page has exactly one. */
export function BotActivityObserver({ owner, transport, watch }: ObserverProps) {
  const threads = useSyncExternalStore(botActivity.subscribe, botActivity.getSnapshot)
  const [observer, setObserver] = useState<ReturnType<typeof observeThreads>>()

  useEffect(() => {
    const started = observeThreads({ activity: botActivity, owner, transport, watch })
    setObserver(started)
    return started.stop
  }, [owner, transport, watch])

  // Until the effect has run, the store still holds the threads of the user before.
  if (observer?.owner !== owner) return null
  return threads.map((thread) => (
    <ThreadObserver
      key={`${owner}:${thread.thread_id}`}
      {...{ owner, thread, transport }}
      onIdle={observer.discover}
    />
  ))
}

type ThreadProps = { owner: string; thread: ActivityThread; transport: TransportOf; onIdle: () => void }

/** Follows one thread for as long as it is busy. */
export function ThreadObserver({ owner, thread, transport, onIdle }: ThreadProps) {
  const { thread_id, bot_id } = thread
  const takeIn = useEffectEvent((state: ActivityThread) => {
    botActivity.set(state)
    if (state.status !== 'busy') onIdle()
  })
  useEffect(
    () =>
      followThread({
        owner,
        thread: thread_id,
        bot: bot_id,
        transport,
        changed: (state) => takeIn(state),
      }),
    [owner, thread_id, bot_id, transport],
  )
  return null
}
