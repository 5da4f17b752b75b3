import { join } from 'node:path'
import type { AppNotice, MeetingPlatform } from '#bridge/contract.ts'
import { urlPlatform } from '#common/meeting-hosts.ts'
import type { CalendarEvent } from '#common/records/calendar.ts'
import type { MeetingNotificationItem } from '#common/records/meeting-notification-item.ts'
import { type Clock, systemClock } from '../clock.ts'
import type { Program } from '../program.ts'
import { createStateFile, type StateFile } from '../state-file.ts'
import { getLocale, t } from '../texts.ts'
import { createSystemNotices } from './system-notices.ts'

const minute = 60_000
const day = 24 * 60 * minute
/** How long a notice counts as shown, should the service still list it. */
const longestMemory = 14 * day
/** The agenda is read again long before later reminders are due. */
const furthestReminder = 7 * day

const platformNames: Partial<Record<MeetingPlatform, string>> = {
  google_meet: 'Google Meet',
  teams: 'Microsoft Teams',
  zoom: 'Zoom',
}

type Notice = {
  /** Shown once only. */
  key: string
  title: string
  body: string
  open: () => void
  /** A button that does what a click on the notice does. */
  actionLabel?: string
  /** Given, the notice may also show inside the main window. */
  meetingId?: string
}

/** When each notice was shown to a user. */
type Receipts = { owner: string; file: StateFile; loaded: Promise<void>; seen?: Map<string, number> }

type Surroundings = Pick<Program, 'electron' | 'outsideLinks' | 'notificationPreference'>

/** Reminds a user of meetings and tells what has become of them, each thing once, even after a restart. */
export class MeetingNotifications {
  readonly #foreground: (notice: AppNotice) => boolean
  readonly #program: Surroundings
  readonly #clock: Clock
  readonly #notices: ReturnType<typeof createSystemNotices>
  readonly #files = new Map<string, StateFile>()
  #reminders: (() => void)[] = []
  #receipts: Receipts | undefined

  /** `foreground` shows the notice inside the main window, or answers false. */
  constructor(foreground: (notice: AppNotice) => boolean, program: Surroundings, clock: Clock = systemClock) {
    this.#foreground = foreground
    this.#program = program
    this.#clock = clock
    this.#notices = createSystemNotices(program.electron)
  }

  /** Whose meetings are told of. Notices of another account must not be handed over. */
  get owner() {
    return this.#receipts?.owner
  }

  /** Where it is kept what the user has been shown. */
  path(owner: string) {
    // An id is any text that the service sends, also one that would lead out of the folder.
    const name = `meeting-notifications-${encodeURIComponent(owner)}.json`
    return join(this.#program.electron.app.getPath('userData'), name)
  }

  /** Resolves once it is known what this user has been shown. */
  async setOwner(owner: string | undefined) {
    if (owner !== this.owner) {
      this.clear()
      this.#receipts = owner === undefined ? undefined : this.#load(owner)
    }
    await this.#receipts?.loaded
  }

  #load(owner: string) {
    const path = this.path(owner)
    const file = this.#files.get(path) ?? createStateFile(path)
    this.#files.set(path, file)
    const receipts: Receipts = {
      owner,
      file,
      loaded: file
        .read()
        // What can't be read counts as never shown.
        .catch(() => undefined)
        .then((stored) => {
          receipts.seen = new Map(stored && typeof stored === 'object' ? Object.entries(stored) : [])
        }),
    }
    return receipts
  }

  notify(notice: Notice) {
    const receipts = this.#receipts
    if (!receipts) return
    const { owner, seen } = receipts
    if (!seen) {
      void receipts.loaded.then(() => {
        if (this.#receipts === receipts) this.notify(notice)
      })
      return
    }
    const { key, title, body, open, actionLabel, meetingId } = notice
    if (seen.has(key)) return
    this.#remember(receipts, seen, key)

    if (!this.#program.notificationPreference.notificationsEnabled()) return
    if (meetingId !== undefined && this.#foreground({ owner, title, body, id: meetingId })) return
    this.#notices.show(
      { title, body, ...(actionLabel && { actions: [{ type: 'button', text: actionLabel }] }) },
      {
        choose: () => {
          if (this.owner === owner) open()
        },
      },
    )
  }

  #remember({ file }: Receipts, seen: Map<string, number>, key: string) {
    const now = this.#clock.now()
    seen.set(key, now)
    for (const [shown, time] of seen) if (!(now - time < longestMemory)) seen.delete(shown)
    file
      .write(Object.fromEntries(seen))
      .catch((error) => console.warn('Notification receipt could not be saved', error))
  }

  /** Takes the place of the reminders that were planned before. */
  agenda(events: readonly CalendarEvent[]) {
    this.#cancelReminders()
    for (const event of events) {
      const { allDay, meetingUrl: link = '', start } = event
      if (allDay || URL.parse(link)?.protocol !== 'https:') continue
      const remind = () => this.#remind(event, link)
      const delay = Date.parse(start) - minute - this.#clock.now()
      if (delay <= 0) remind()
      else if (delay < furthestReminder) this.#reminders.push(this.#clock.after(delay, remind))
    }
  }

  #remind(event: CalendarEvent, link: string) {
    if (!reminderDue(event, this.#clock.now())) return
    const platform = urlPlatform(link)
    const name = platform && platformNames[platform]
    const time = new Intl.DateTimeFormat(getLocale(), { hour: 'numeric', minute: '2-digit' })
    this.notify({
      key: `calendar:${reminderKey(event)}`,
      title: event.title,
      body: t('Starting at {{v0}}. Click to open {{v1}}.', {
        v0: time.format(new Date(event.start)),
        v1: name ?? t('the meeting'),
      }),
      open: () => this.#program.outsideLinks.follow(link),
      actionLabel: name ? t('Open {{v0}}', { v0: name }) : t('Open Meeting'),
    })
  }

  /** Tells what the service has made of meetings. `open` shows one in the main window. */
  ready(items: readonly MeetingNotificationItem[], open: (meetingId: string) => void) {
    for (const { kind, id, revision, title, event_key } of items) {
      if (kind === 'failed') {
        this.failed([{ id, title, event_key: event_key ?? `failed:${id}:${revision}` }], open)
        continue
      }
      this.notify({
        key: `notes:${id}:${revision}`,
        title,
        body: t('Meeting notes and action items are ready.'),
        open: () => open(id),
        meetingId: id,
      })
    }
  }

  failed(
    items: readonly { id: string; title: string; event_key: string }[],
    open: (meetingId: string) => void,
  ) {
    for (const { id, title, event_key } of items) {
      this.notify({
        key: event_key,
        title,
        body: t('Meeting processing failed. Open the meeting to retry.'),
        open: () => open(id),
        meetingId: id,
      })
    }
  }

  clear() {
    this.#cancelReminders()
    this.#notices.closeAll()
  }

  #cancelReminders() {
    for (const cancel of this.#reminders) cancel()
    this.#reminders = []
  }
}

/** The same meeting at another time is worth another reminder. */
const reminderKey = ({ id, start }: Pick<CalendarEvent, 'id' | 'start'>) => `${id}:${start}`

/** Whether a meeting starts within the next minute. */
function reminderDue({ start }: CalendarEvent, now: number) {
  const ahead = Date.parse(start) - now
  return ahead > 0 && ahead <= minute
}
