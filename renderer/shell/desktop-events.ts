import type { AppNotice, NotificationTarget, RecordingNavigateTarget } from '#bridge/contract.ts'
import { type App, app } from '#renderer/app/app.ts'
import { meetingTarget, type Place } from '#renderer/app/place.ts'
import { type Conversations, conversations } from '#renderer/conversations/conversations.ts'
import { dismissBrowser } from '#renderer/data/cloud-computer.ts'
import { desktop } from '#renderer/data/desktop.ts'
import { type Meetings, meetings } from '#renderer/meetings/meetings.ts'

type Parts = {
  app: App
  conversations: Pick<Conversations, 'set'>
  meetings: Pick<Meetings, 'set' | 'agenda'>
}

/** Shows a notice inside the page; `open` follows it, where it leads anywhere. */
type ShowNotice = (notice: AppNotice, bot: ReturnType<App['bots']['find']>, open?: () => void) => unknown

/** The assistant that writes about all meetings has no conversation here. */
const insights = 'ai-insights'

type Ways = {
  showNotice: ShowNotice
  /** Takes a bot's browser off the window, which hides all else. */
  dismissBrowser: () => void
}

/** Turns what the desktop app's main process says into the place that the window shows. */
export function createDesktopEvents(
  parts: () => Parts,
  desktop: App['desktop'],
  { showNotice, dismissBrowser }: Ways,
) {
  /** Comes from outside the page: a cloud browser that covers it gives way. */
  function arriveAt(place: Partial<Place>) {
    const { app } = parts()
    dismissBrowser()
    app.go(place)
  }

  function openRecordingPage(target: RecordingNavigateTarget) {
    const { app, conversations, meetings } = parts()
    dismissBrowser()
    switch (target.page) {
      case 'bots': {
        const { id, liveMeeting } = target
        arriveAt({ section: 'bots', selected: id })
        if (!liveMeeting) return
        const reference = { kind: 'meeting' as const, ...liveMeeting }
        return conversations.set({ liveSelection: { bot: id, reference }, reply: null })
      }
      case 'permissions':
      case 'recording-permissions':
        app.set({ modal: null })
        return meetings.set({ recordingPermissions: target.page === 'permissions' ? 'setup' : 'start' })
      case 'calendar':
      case 'settings-meetings':
        return app.set({ settingsTab: 'meetings', modal: 'settings' })
      case 'invite-meeting':
        return app.set({ modal: 'invite-assistant' })
      default:
        return app.go({
          section: 'meetings',
          meetingTarget: target.id ? meetingTarget(target.id) : null,
        })
    }
  }

  function returnFromConnector(slug: string, bot?: string, destination?: string) {
    const { app, meetings } = parts()
    if (!app.account.id) return
    dismissBrowser()
    if (destination === 'meetings') {
      meetings.agenda.connectionReturned()
      app.go({ section: 'meetings' })
    } else if (bot) {
      app.go({ section: 'bots', selected: bot })
    } else if (!slug.endsWith('-meetings')) {
      // The onboarding and the settings, which connect calendars for meetings, see by themselves that it worked.
      app.set({ returnedConnector: { slug, time: Date.now() }, modal: 'plugins' })
    }
  }

  function announce(notice: AppNotice) {
    const { app } = parts()
    if (notice.owner !== app.account.id || notice.bot === insights) return
    const open = () => {
      if (notice.owner !== parts().app.account.id) return
      if (notice.bot) openMessage({ bot: notice.bot, id: notice.id })
      else arriveAt({ section: 'meetings', meetingTarget: meetingTarget(notice.id) })
    }
    // Of a recording that didn't start there is nothing to see.
    showNotice(notice, app.bots.find(notice.bot), notice.id ? open : undefined)
  }

  function openMessage(target: NotificationTarget) {
    if (!parts().app.account.id || target.bot === insights) return
    arriveAt({ section: 'bots', selected: target.bot, messageTarget: target })
  }

  /** Listens until the returned function is called. Members that the main process doesn't serve are skipped. */
  return function listen() {
    const endings = [
      desktop?.onRecordingNavigate?.(openRecordingPage),
      desktop?.onOpenSettings?.(() => {
        dismissBrowser()
        parts().app.set({ settingsTab: 'general', modal: 'settings' })
      }),
      desktop?.onConnectorReturn?.(returnFromConnector),
      desktop?.onAppNotification?.(announce),
      desktop?.onNotificationOpen?.(openMessage),
    ]
    return () => {
      for (const end of endings) end?.()
    }
  }
}

export const followDesktop = createDesktopEvents(
  () => ({ app: app(), conversations: conversations(), meetings: meetings() }),
  desktop,
  {
    async showNotice(notice, bot, open) {
      const { showNotice } = await import('#renderer/conversations/notifications/show-notice.tsx')
      showNotice({ ...notice, kind: notice.bot ? 'message' : 'meeting' }, bot, open)
    },
    dismissBrowser,
  },
)
