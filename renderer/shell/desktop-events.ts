import type {
  AppNotice,
  NotificationTarget,
  RecordingNavigateTarget,
  RecordingStateSnapshot,
} from '#bridge/contract.ts'
import type { AppContext } from '#renderer/app/context.ts'
import { type createNavigation, meetingTarget } from '#renderer/app/navigation.ts'

type Navigation = Pick<ReturnType<typeof createNavigation>, 'arriveAt' | 'openSection'>

/** The assistant that writes about all meetings has no conversation here. */
const insights = 'ai-insights'

/** Turns what the desktop app's main process says into the place that the window shows. */
export function createDesktopEvents({ services, get, set, owner }: AppContext, { arriveAt }: Navigation) {
  const { desktop, showNotice } = services

  function openRecordingPage(target: RecordingNavigateTarget) {
    switch (target.page) {
      case 'bots': {
        const { id, liveMeeting } = target
        const live = liveMeeting && {
          liveSelection: { bot: id, reference: { kind: 'meeting' as const, ...liveMeeting } },
          reply: null,
        }
        return arriveAt({ ...live, section: 'bots', selected: id, messageTarget: null })
      }
      case 'permissions':
        return set({ modal: null, recordingPermissions: 'setup' })
      case 'recording-permissions':
        return set({ modal: null, recordingPermissions: 'start' })
      case 'calendar':
      case 'settings-meetings':
        return set({ settingsTab: 'meetings', modal: 'settings' })
      case 'invite-meeting':
        return set({ modal: null })
      default:
        return set({
          modal: null,
          section: 'meetings',
          meetingTarget: target.id ? meetingTarget(target.id) : null,
        })
    }
  }

  function returnFromConnector(slug: string, bot?: string, destination?: string) {
    if (!owner()) return
    if (destination === 'meetings') {
      services.calendarConnectionReturned()
      set({ modal: null, section: 'meetings', meetingTarget: null })
    } else if (bot) {
      set({ modal: null, section: 'bots', selected: bot })
    } else {
      set({ returnedConnector: { slug, time: Date.now() }, modal: 'plugins' })
    }
  }

  function announce(notice: AppNotice) {
    if (notice.owner !== owner() || notice.bot === insights) return
    const bot = get().storedBots.find(({ id }) => id === notice.bot)
    showNotice(notice, bot, () => {
      if (notice.owner !== owner()) return
      if (notice.bot) openMessage({ bot: notice.bot, id: notice.id })
      else arriveAt({ section: 'meetings', meetingTarget: meetingTarget(notice.id) })
    })
  }

  function openMessage(target: NotificationTarget) {
    if (!owner() || target.bot === insights) return
    arriveAt({ section: 'bots', selected: target.bot, messageTarget: target })
  }

  /** Follows what this computer records, for questions about the meeting in progress. */
  function followRecording() {
    let isKnown = false
    const take = (liveRecording: RecordingStateSnapshot) => {
      isKnown = true
      set({ liveRecording })
    }
    const end = desktop?.onRecordingState?.(take)
    desktop
      ?.recordingState?.()
      // What has been told meanwhile is newer.
      .then((recording) => isKnown || take(recording))
      // Without an answer the next change tells.
      .catch(() => {})
    return () => {
      isKnown = true
      end?.()
    }
  }

  /** Listens until the returned function is called. Members that the main process doesn't serve are skipped. */
  function listen() {
    const endings = [
      desktop?.onRecordingNavigate?.(openRecordingPage),
      desktop?.onOpenSettings?.(() => set({ settingsTab: 'general', modal: 'settings' })),
      desktop?.onConnectorReturn?.(returnFromConnector),
      desktop?.onAppNotification?.(announce),
      desktop?.onNotificationOpen?.(openMessage),
    ]
    return () => {
      for (const end of endings) end?.()
    }
  }

  return { listen, followRecording }
}
