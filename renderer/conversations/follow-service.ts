import type { ThreadEvent } from '#common/records/thread-event.ts'
import { conversationOnView } from '#renderer/app/place.ts'
import { endWith } from '#renderer/app/watch.ts'
import { ofType, watchEvents, watchUpdates } from '#renderer/data/events.ts'
import { botOfPath, messageOutbox, onMessageAccepted } from '#renderer/data/outbox.ts'
import { t } from '#renderer/data/texts.ts'
import { takeBackToast } from '#renderer/kit/take-back-toast.ts'
import { chatRefreshKind } from './conversation-refresh.ts'
import type { Conversations } from './conversations.ts'
import { createMessageNotifier } from './notifications/message-notifier.ts'
import { isMainViewWatched } from './notifications/page-attention.ts'

const changesBots = ofType('bots', 'messages', 'runs', 'jobs', 'connectors', 'exchanges', 'account')

/** Which bots a batch of live events concerns; null when all of them. */
export function affectedBots(batch: readonly ThreadEvent[] | null) {
  const concernsAll = (event: ThreadEvent) =>
    !event.bot_id || event.event_type === 'account' || isDeletion(event)
  if (!batch || batch.some(concernsAll)) return null
  return [...new Set(batch.flatMap(({ bot_id, peer_bot_id }) => [bot_id, peer_bot_id]))].filter(
    (id): id is string => Boolean(id),
  )
}

/** Whether a bot was deleted, here or elsewhere. */
function isDeletion({ event_type, operation }: ThreadEvent) {
  return event_type === 'bots' && operation === 'DELETE'
}

/** Keeps bots and conversations in step with the service. */
export function followService({ app, refreshBot }: Conversations) {
  const { account, bots, fail } = app
  const { signal } = account
  if (!account.id) return

  async function refreshAfter(batch: readonly ThreadEvent[] | null) {
    const affected = affectedBots(batch)
    const { selected } = app.get()
    const isGone = batch?.some((event) => isDeletion(event) && event.entity_id === selected)
    const concernsSelected = selected && !isGone && (!affected || affected.includes(selected))
    const refreshed = bots.refresh(affected ?? undefined).catch(fail)
    // An account that is being deleted elsewhere has no conversations left to read.
    if (batch?.some(({ event_type }) => event_type === 'account')) await refreshed
    if (concernsSelected && bots.get().isReady) await refreshBot(selected, chatRefreshKind(batch)).catch(fail)
    await refreshed
  }

  endWith(
    signal,
    watchUpdates(refreshAfter, changesBots),
    onMessageAccepted(({ owner, path }) => {
      const bot = botOfPath(path)
      if (!bot || owner !== account.id) return
      bots.refresh([bot]).catch(fail)
      refreshBot(bot, 'chat').catch(fail)
    }),
  )
  tellFailures(app)
  announceMessages(app)
}

/** A message's own conversation says that it has failed. Whoever is elsewhere would take it for sent. */
function tellFailures({ account, bots, get, showError }: Conversations['app']) {
  let pending: readonly string[] = []
  /** What was told, by the conversation that it led to. */
  const told = new Map<string, string>()

  function compare() {
    const entries = messageOutbox.getSnapshot()
    const failed = entries.filter(({ state }) => state === 'failed')
    for (const { path } of failed.filter(({ id }) => pending.includes(id))) {
      const bot = bots.find(botOfPath(path))
      if (!bot || bot.id === conversationOnView(get())) continue
      const failure = t('Could not send to {{v0}}. Retry your message.', { v0: bot.name })
      told.set(path, failure)
      showError(failure)
    }
    // Its user has sent it again, or taken it back.
    for (const [path, failure] of told) {
      if (failed.some((entry) => entry.path === path)) continue
      told.delete(path)
      takeBackToast(failure)
    }
    pending = entries.filter(({ state }) => state === 'pending').map(({ id }) => id)
  }

  compare()
  endWith(account.signal, messageOutbox.subscribe(compare))
}

/** Tells the main process of new messages; it decides how they are shown. In a browser, the page does this. */
function announceMessages({ account, bots, desktop, get }: Conversations['app']) {
  if (!account.id || !desktop?.notifyMessage) return
  const notifier = createMessageNotifier(
    account.id,
    account.api,
    async (notification) => {
      const { withDesktopLook } = await import('./notifications/notification-avatar.ts')
      await desktop.notifyMessage?.(await withDesktopLook(notification))
    },
    {
      bots: () => bots.get().list,
      viewed: (bot) => conversationOnView(get()) === bot && isMainViewWatched(),
    },
  )
  endWith(account.signal, watchEvents(notifier.event), notifier.close)
}
