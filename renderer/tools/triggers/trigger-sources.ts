import { t } from '#renderer/data/texts.ts'

/** One kind of change in a connected account. Its words are in the user's language. */
export type TriggerSourceEntry = {
  /** As the service names it. */
  service: string
  readonly name: string
  readonly description: string
}

const mail = (service: string): TriggerSourceEntry => ({
  service,
  get name() {
    return t('New Emails')
  },
  get description() {
    return t('Notifies your AI team when a new email arrives')
  },
})

const calendar = (service: string, describe: () => string): TriggerSourceEntry => ({
  service,
  get name() {
    return t('Calendar Changes')
  },
  get description() {
    return describe()
  },
})

type SourceTable = Partial<Record<string, TriggerSourceEntry[]>>

function makeTable(google: TriggerSourceEntry, outlookCalendar: TriggerSourceEntry): SourceTable {
  const outlookMail = mail('outlook')
  return {
    // A slug comes from the service: none may name what every object has.
    __proto__: null as never,
    gmail: [mail('gmail')],
    googlecalendar: [google],
    outlook: [outlookMail, outlookCalendar],
    'microsoft-outlook-mail': [outlookMail],
    'microsoft-outlook-calendar': [outlookCalendar],
  }
}

/** What the accounts of an app can wake bots with, by the app's slug. */
export const sources = makeTable(
  calendar('google-calendar', () =>
    t('Notify your AI teammates when an event is created, updated or cancelled in your primary calendar.'),
  ),
  calendar('outlook-calendar', () =>
    t('Notify your AI teammates when a calendar event is created, updated or deleted.'),
  ),
)

/** The same on phones, where one bot hears of everything. */
export const connectorTriggerSources = makeTable(
  calendar('google-calendar', () => t('Runs when a calendar event is created, updated, or cancelled.')),
  calendar('outlook-calendar', () => t('Runs when a calendar event is created, updated, or deleted.')),
)

export const isMailService = (service: string) => service === 'gmail' || service === 'outlook'
