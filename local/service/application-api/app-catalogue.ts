/*
 * Builds the catalogue of outside apps once, when the module loads. Each entry passes through one
 * function that fills in defaults, turns a drawn sign into a logo and derives the tools from the
 * finished record. The entries are shared by all users, so whether an app is connected has to be
 * worked out per account on a copy. A longer catalogue starts from the same entries and adds
 * invented ones.
 */
import type { Plugin, PluginTool } from '#common/records/connected-apps.ts'
import { drawLogo, type LogoShape } from '../app-logos.ts'

/**
 * The connectors' routes take category and tools off again before they send an app, and serve the
 * tools by a route of their own.
 */
export type CatalogueApp = Plugin & { category: string; tools: PluginTool[] }

const colours = { red: '#d9534f', blue: '#3f7de0', navy: '#2b6cb0', black: '#191919', green: '#2f9e60' }
const more = { violet: '#8e44ad', amber: '#e0a52e', coral: '#e07a5f', indigo: '#5c62cc' }
const colourOf = { ...colours, ...more }

/**
 * A logo can't be given directly, because the spread of the details would put it over the drawn
 * one. The types also hold draw to known shapes and colours.
 */
type Detail = Partial<Plugin> & { logo?: never; draw?: [LogoShape, keyof typeof colourOf] }

function app(category: string, slug: string, name: string, description: string, detail: Detail = {}) {
  // Taken out here so that draw doesn't end up in the record through the spread below.
  const { draw, ...known } = detail
  // The encoding is needed because the "#" of a colour would otherwise start a fragment and cut
  // the picture off. Without draw, the logo stays undefined.
  const logo = draw && `data:image/svg+xml,${encodeURIComponent(drawLogo(draw[0], colourOf[draw[1]]))}`
  // Details come after the defaults and win over them, as with Slack, which allows one account
  // only. The empty tools come last and are filled once slug and name are in place.
  const record: CatalogueApp = {
    slug,
    name,
    description,
    category,
    logo,
    is_connected: false,
    is_no_auth: false,
    skills: [],
    execution_mode: 'tools',
    supports_multiple_accounts: true,
    ...known,
    tools: [],
  }
  // Apps with skills get no tools: Gmail has none, while Slack and Weather, whose skills are
  // empty, get the general set.
  record.tools = record.skills?.length ? [] : toolsOf(record)
  return record
}

/** What bots can do with an app, in the words that fit most of them. */
function toolsOf({ slug, name }: Plugin): PluginTool[] {
  // Tool names are made from the slug, with each hyphen replaced: "alder-accounting-2" gives
  // "ALDER_ACCOUNTING_2_SEARCH". Unique slugs therefore give unique tool names.
  const tool = (key: string, label: string, description: string) => ({
    name: `${slug.toUpperCase().replaceAll('-', '_')}_${key}`,
    label,
    description,
  })
  return [
    tool('SEARCH', 'Search', `Finds entries in ${name} by words, people and dates.`),
    tool('READ', 'Read an entry', `Opens one entry of ${name} with everything that belongs to it.`),
    tool('CREATE', 'Create an entry', `Adds a new entry, with a title, a text and whom it concerns.`),
    tool('UPDATE', 'Change an entry', `Changes the title, the text, the state or the owner of an entry.`),
    tool('COMMENT', 'Comment', `Writes a comment below an entry, in the user’s name.`),
    tool('DELETE', 'Delete an entry', `Removes an entry for good. Bots ask before they do.`),
  ]
}

/**
 * The entries for Google pass this as their whole detail and so have no logo. Those for Microsoft
 * spread theirs to add a sign.
 */
const google = { skills: ['google'], execution_mode: 'skill' }
const microsoft = { skills: ['microsoft'], execution_mode: 'skill' }
const agenda = 'See your agenda, and know when to record a meeting.'

/** The outside apps that the local service offers to connect. */
export const apps = [
  app('Calendar and mail', 'gmail', 'Gmail', 'Read, sort and draft e-mail.', google),
  app('Calendar and mail', 'googlecalendar', 'Google Calendar', agenda, google),
  app('Calendar and mail', 'outlook', 'Outlook', 'Read, sort and draft e-mail.', {
    ...microsoft,
    draw: ['letter', 'navy'],
  }),
  app('Calendar and mail', 'microsoft-outlook-calendar', 'Outlook Calendar', agenda, {
    ...microsoft,
    draw: ['day', 'navy'],
  }),
  app('Documents', 'notion', 'Notion', 'Search and write pages.', {
    skills: ['notion'],
    execution_mode: 'skill',
    draw: ['page', 'black'],
  }),
  app('Documents', 'googledrive', 'Google Drive', 'Find, read and store files.', google),
  app('Documents', 'googledocs', 'Google Docs', 'Write and edit documents.', google),
  app('Documents', 'googlesheets', 'Google Sheets', 'Read and fill in tables.', google),
  app('Documents', 'googleslides', 'Google Slides', 'Make and change presentations.', google),
  app('Documents', 'dropbox', 'Dropbox', '', {
    skills: ['cloud-storage'],
    execution_mode: 'skill',
    draw: ['diamond', 'blue'],
  }),
  app('Documents', 'airtable', 'Airtable', 'Read and fill in tables with links between them.', {
    draw: ['table', 'amber'],
  }),
  app('Documents', 'weather', 'Weather', 'Forecasts for the next ten days, hour by hour.', {
    is_no_auth: true,
  }),
  app('Teamwork', 'slack', 'Slack', 'Read channels and post updates.', {
    supports_multiple_accounts: false,
    draw: ['dots', 'violet'],
  }),
  app('Teamwork', 'linear', 'Linear', 'Create and follow issues.', { draw: ['steps', 'indigo'] }),
  app('Teamwork', 'github', 'GitHub', 'Follow issues and pull requests.', {
    skills: ['github'],
    execution_mode: 'skill',
    draw: ['dots', 'black'],
  }),
  app('Teamwork', 'asana', 'Asana', 'Create and follow tasks.', { draw: ['dots', 'coral'] }),
  app('Customers', 'hubspot', 'HubSpot', 'Look up and update contacts and deals.', {
    draw: ['dots', 'amber'],
  }),
  app('Customers', 'stripe', 'Stripe', 'Look up payments and invoices.', { draw: ['steps', 'violet'] }),
  app('Customers', 'zendesk', 'Zendesk', 'Answer and sort the questions of customers.', {
    draw: ['page', 'green'],
  }),
]

const fields = [
  'Accounting',
  'Bookings',
  'Deliveries',
  'Forms',
  'Invoices',
  'Newsletters',
  'Payroll',
  'Shops',
]
const makers = ['Alder', 'Birch', 'Cedar', 'Dogwood', 'Elm', 'Fir', 'Hazel', 'Juniper', 'Larch', 'Maple']

/** The catalogue grown to `count` apps: hosted ones have many hundred. */
export function manyApps(count: number) {
  // A copy, so that the shared list doesn't grow. With a count at or below its length the loop
  // never runs and all of the apps come back, not fewer.
  const all = [...apps]
  for (let number = 0; all.length < count; number += 1) {
    // The field changes with each number, the maker after 8 and the edition after 80. So 0 is
    // "Alder Accounting", 8 is "Birch Accounting" and 80 is "Alder Accounting 2". No name repeats,
    // which matters because apps are looked up by the slug made from it.
    const field = fields[number % fields.length]
    const maker = makers[Math.floor(number / fields.length) % makers.length]
    const edition = Math.floor(number / fields.length / makers.length) + 1
    const name = edition > 1 ? `${maker} ${field} ${edition}` : `${maker} ${field}`
    const slug = name.toLowerCase().replaceAll(' ', '-')
    all.push(
      app('Everything else', slug, name, `${field} by ${maker}: look things up, add and change them.`, {
        draw: ['diamond', number % 2 ? 'green' : 'coral'],
      }),
    )
  }
  return all
}
