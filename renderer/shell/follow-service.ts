/*
 * Turns live events from the service into refreshes of the bot list, the open conversation, the
 * settings and the desktop tray's agenda. Events arrive in batches, and a null batch counts as
 * concerning everything. Watchers that belong to a user start when the owner changes to somebody
 * signed in and are ended together, while those on the state and on accepted messages last as long
 * as the whole following. Every start returns its own ending.
 */
import type { ThreadEvent, ThreadEventType } from '#common/records/thread-event.ts'
import { conversationOnView } from '#renderer/app/places.ts'
import { watchState } from '#renderer/app/watch-state.ts'
import { chatRefreshKind } from '#renderer/conversations/conversation-refresh.ts'
import { createMessageNotifier } from '#renderer/conversations/notifications/message-notifier.ts'
import { isMainViewWatched } from '#renderer/conversations/notifications/page-attention.ts'
import { connectEvents, watchEvents, watchUpdates } from '#renderer/data/events.ts'
import { createMeetingFailureAlerts } from '#renderer/data/meeting-failure-alerts.ts'
import { botOfPath } from '#renderer/data/outbox/outbox-entry.ts'
import { createRecordingRemovalAlerts } from '#renderer/data/recording-removal-alerts.ts'
import type { App } from './create-app.ts'
import { followState } from './follow-state.ts'

const botEvents: ThreadEventType[] = ['bots', 'messages', 'runs', 'jobs', 'exchanges', 'account']
const agendaEvents: ThreadEventType[] = [
  'calendar',
  'connectors',
  'recording-preferences',
  'meetings',
  'recordings',
  'onboarding',
]

/** Whether the desktop app's tray has to read its agenda again. */
export function refreshesRecordingAgenda({ event_type }: ThreadEvent) {
  return agendaEvents.includes(event_type)
}

/** Which bots a batch of live events concerns; null when all of them. */
export function affectedBots(batch: readonly ThreadEvent[] | null) {
  // An event without a bot can't be narrowed down, and an account change or a deletion affects the
  // list as a whole, so one such event widens the entire batch.
  const concernsAll = (event: ThreadEvent) =>
    !event.bot_id || event.event_type === 'account' || isDeletion(event)
  if (!batch || batch.some(concernsAll)) return null
  // Both sides of an exchange are concerned. Events for a with peer b and for b without a peer
  // give ['a', 'b']: the Set removes the repeat and the filter the missing peer.
  return [...new Set(batch.flatMap(({ bot_id, peer_bot_id }) => [bot_id, peer_bot_id]))].filter(
    (id): id is string => Boolean(id),
  )
}

/** Whether a bot was deleted, here or elsewhere. */
function isDeletion({ event_type, operation }: ThreadEvent) {
  return event_type === 'bots' && operation === 'DELETE'
}

/** Keeps the state in step with the service while somebody is signed in. Ends with the returned function. */
export function followService(app: App) {
  const { store, services, get, owner, fail, botList, conversation, desktopEvents, settings } = app
  const { api, desktop } = services

  function refreshAfter(batch: readonly ThreadEvent[] | null) {
    const bots = affectedBots(batch)
    const { selected } = get()
    // A deleted bot may still be selected when its event arrives; its conversation must not be
    // requested again.
    const isGone = batch?.some((event) => isDeletion(event) && event.entity_id === selected)
    // `bots` is null when all are concerned, which includes the selected one. With 'a' selected, a
    // batch for only 'b' refreshes the list but no conversation.
    const concernsSelected = selected && !isGone && (!bots || bots.includes(selected))
    // Both reads start at once and each reports its own failure, so one failing doesn't hide the
    // result of the other.
    return Promise.all([
      botList.refresh(bots ?? undefined).catch(fail),
      concernsSelected && conversation.refreshBot(selected, chatRefreshKind(batch)).catch(fail),
    ])
  }

  /** What belongs to one signed-in user, whatever happens to the token. */
  function followUser() {
    const { session } = get()
    if (!session) return
    const client = services.backend()
    const failures = createMeetingFailureAlerts(api, services.meetingFailed)
    const removals = createRecordingRemovalAlerts(api, services.recordingRemoved)
    // Undefined in a browser or where the bridge lacks `notifyMessage`; the list below then gets
    // empty endings in its place.
    const notifier = desktop?.notifyMessage && createDesktopNotifier(session.user.id)
    const endings = [
      notifier ? watchEvents(notifier.event) : () => {},
      notifier?.close ?? (() => {}),
      desktopEvents.followRecording(),
      connectEvents(client, session),
      watchEvents((event) => {
        failures.event(event)
        removals.event(event)
      }),
      failures.close,
      removals.close,
      watchUpdates(refreshAfter, ({ event_type }) => botEvents.includes(event_type)),
      watchUpdates(
        (batch) => settings.sync({ isAnswerToEvent: batch !== null }),
        ({ event_type }) => event_type === 'settings',
      ),
      watchUpdates(() => desktop?.refreshRecordingAgenda?.(), refreshesRecordingAgenda),
    ]
    return () => {
      for (const end of endings) end()
    }
  }

  /** Tells the main process of new messages; it decides how they are shown. */
  function createDesktopNotifier(user: string) {
    return createMessageNotifier(
      user,
      api,
      async (notification) => {
        // Loaded on demand, so the code that draws the avatar is fetched only once there is a
        // notification to show.
        const { withDesktopLook } = await import(
          '#renderer/conversations/notifications/notification-avatar.ts'
        )
        await desktop?.notifyMessage?.(await withDesktopLook(notification))
      },
      {
        bots: () => get().storedBots,
        // Both must hold: the bot's conversation is the one on view, and the main view is being
        // watched. Both are asked at the time of the call.
        viewed: (bot) => conversationOnView(get()) === bot && isMainViewWatched(),
      },
    )
  }

  // What is watched is the owner's id and not the session object, because a session can be
  // replaced for the same user.
  const endings = [
    watchState(store, () => [owner()], followUser),
    followState(app),
    services.onMessageAccepted(({ owner: sender, path }) => {
      const bot = botOfPath(path)
      // A message may be accepted after its sender has left. It must not cause reads under the
      // account that is signed in now, and a path without a bot has nothing to refresh.
      if (!bot || sender !== owner()) return
      botList.refresh([bot]).catch(fail)
      conversation.refreshBot(bot, 'chat').catch(fail)
    }),
  ]
  return () => {
    for (const end of endings) end()
  }
}
