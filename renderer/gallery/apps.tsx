/*
 * Shows the app catalogue, the details of single apps, and a bot's memory and terminal, each
 * inside its dialog. Catalogue screens get their answer as a prop, through an `api` function made
 * for that one view. The accounts, triggers, tools and bot data are registered with `pretend`
 * while the module loads. Those answers belong together through shared slugs and the bot's id, so
 * a change to one of these has to be made wherever it is used.
 */
import { type ReactElement, type ReactNode, useEffect, useState } from 'react'
import type { Plugin, PluginCatalogPage, PluginTool, TriggerRoute } from '#common/records/connected-apps.ts'
import type { Api } from '#renderer/data/create-api.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { ConnectorCredit } from '#renderer/kit/connector-credit.tsx'
import { Dialog } from '#renderer/kit/dialog.tsx'
import { createCatalogue } from '#renderer/tools/apps/catalogue.ts'
import { CatalogueBody } from '#renderer/tools/apps/catalogue-body.tsx'
import { CatalogueView } from '#renderer/tools/apps/marketplace.tsx'
import '#renderer/tools/apps/marketplace.css'
import { PluginDetails } from '#renderer/tools/apps/plugin-details.tsx'
import { CloudTerminal } from '#renderer/tools/bot/cloud-terminal.tsx'
import { Memory } from '#renderer/tools/bot/memory.tsx'
import { pretend } from './pretended-service.ts'
import { sampleBot } from './sample-bot.ts'

const nothing = () => {}

/**
 * Paths for a 24 by 24 box. The inner outlines, such as the lines on the page, become holes
 * through the even-odd fill rule set in `plugin`.
 */
const shapes = {
  letter: 'M3 4h18a2 2 0 0 1 2 2v12a2 2 0 0 1-2 2H3a2 2 0 0 1-2-2V6q0-2 2-2m1 3v2.5l8 5 8-5V7l-8 5z',
  page: 'M6 1h12a2 2 0 0 1 2 2v18a2 2 0 0 1-2 2H6a2 2 0 0 1-2-2V3q0-2 2-2m2 6v2h8V7zm0 4v2h8v-2zm0 4v2h5v-2z',
  steps: 'M2 22v-6h5v-5h5V6h5V2h5v20z',
  diamond: 'M12 1l10 11-10 11L2 12z',
}

/**
 * The first argument serves as both slug and name unless `more` replaces one of them. Without a
 * drawing the logo stays undefined, as for Weather.
 */
function plugin(
  slug: string,
  description: string,
  drawing?: [keyof typeof shapes, colour: string],
  more: Partial<Plugin> = {},
): Plugin {
  const svg =
    drawing &&
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24"><path fill="${drawing[1]}" fill-rule="evenodd" d="${shapes[drawing[0]]}"/></svg>`
  // Encoded because the markup's quotes, angle brackets and spaces don't belong in a URL as they
  // are.
  const logo = svg && `data:image/svg+xml,${encodeURIComponent(svg)}`
  return { slug, name: slug, description, logo, is_connected: false, is_no_auth: false, ...more }
}

/**
 * The slug is replaced while the name stays "Post". Accounts and triggers below refer to the slug,
 * not to the name.
 */
const post = plugin('Post', 'Read, sort and draft e-mail.', ['letter', 'firebrick'], {
  slug: 'outlook',
  is_connected: true,
  skills: ['microsoft'],
})
const pages = plugin('Pages', 'Search and write pages.', ['page', 'black'], { is_connected: true })
const steps = plugin('Steps', 'Create and follow issues.', ['steps', 'slateblue'], { is_connected: true })
/**
 * Neither connected nor described, for the details of an app that is still to be added.
 */
const boxes = plugin('Boxes', '', ['diamond', 'royalblue'])
const documents = [
  pages,
  boxes,
  plugin('Sheets', 'Read and fill in tables with formulas, links between them and long histories.', [
    'page',
    'seagreen',
  ]),
  plugin('Weather', 'Forecasts for the next ten days, hour by hour.', undefined, { is_no_auth: true }),
]
/**
 * `total` may exceed the items sent along: Documents counts 23 but brings four.
 */
const home: PluginCatalogPage = {
  groups: [
    { name: 'Calendar and mail', total: 1, items: [post] },
    { name: 'Documents', total: 23, items: documents },
    { name: 'Teamwork', total: 1, items: [steps] },
  ],
  connected_count: 3,
  connected_preview: [post, pages, steps],
}

/**
 * Asks for the layout once and hands it to the children, so that dialog and content agree. In the
 * phone layout the dialog leaves out its own close button, the credit and the focus on the input.
 */
function AppsDialog({ children }: { children: (mobile: boolean) => ReactNode }) {
  const mobile = usePhoneLayout()
  return (
    <Dialog title="Apps" className="marketplace" focusInput={!mobile} showClose={!mobile} onClose={nothing}>
      {!mobile && <ConnectorCredit onError={nothing} />}
      {children(mobile)}
    </Dialog>
  )
}

type ListsProps = { query?: string; section?: string; answer: PluginCatalogPage | Error }

/** A view of the catalogue for which the service has this answer. */
function Lists({ query = '', section = '', answer }: ListsProps) {
  // Created once per mounted view, so the catalogue keeps its state between renders. It also keeps
  // the first `answer`; a later one would need a new mount.
  const [catalogue] = useState(() => {
    // Gives the same answer whatever is asked. An Error is thrown inside the async function and so
    // arrives as a rejected promise, like a failed request.
    const api = async () => {
      if (answer instanceof Error) throw answer
      return answer
    }
    const connectApp = async () => ({})
    return createCatalogue({ api: api as Api, connectApp, openExternal: async () => {}, onError: nothing })
  })
  useEffect(() => {
    // Query and section have to be set before the start, so that the catalogue begins with them.
    // What `start` returns is React's clean-up, run before the next start and on unmounting.
    catalogue.store.setState({ query, section })
    return catalogue.start()
  }, [catalogue, query, section])
  return (
    <AppsDialog>
      {(mobile) => (
        <CatalogueView catalogue={catalogue} mobile={mobile} onError={nothing} onClose={nothing}>
          <CatalogueBody catalogue={catalogue} onOpen={nothing} />
        </CatalogueView>
      )}
    </AppsDialog>
  )
}

const Details = ({ app }: { app: Plugin }) => (
  <AppsDialog>
    {(mobile) => (
      <PluginDetails
        plugin={app}
        mobile={mobile}
        revision={0}
        onBack={nothing}
        onClose={nothing}
        onConnect={nothing}
        onAccountsChanged={nothing}
        onError={nothing}
      />
    )}
  </AppsDialog>
)

/**
 * The id doubles as the e-mail address. The same address may appear under two services, so only id
 * and service together tell these accounts apart.
 */
const account = (id: string, service_slug: string) => ({
  id,
  status: 'ACTIVE',
  service_slug,
  user_info: { email: id },
})
pretend('/accounts', {
  items: [
    account('mira@foliotill.example', 'outlook'),
    account('orders@foliotill.example', 'outlook'),
    account('mira@foliotill.example', 'Steps'),
  ],
})

/**
 * An enabled, active route to the sample bot unless `more` says otherwise. The second route below
 * keeps the account but has another service and a failed status with its error.
 */
const route = (
  connected_account_id: string,
  service: string,
  more: Partial<TriggerRoute> = {},
): TriggerRoute => ({
  connected_account_id,
  service,
  enabled: true,
  recipients: [{ bot_id: 'marlowe' }],
  status: 'active',
  ...more,
})
pretend('/triggers', [
  route('mira@foliotill.example', 'outlook'),
  route('mira@foliotill.example', 'outlook-calendar', { status: 'failed', error: 'The calendar is gone.' }),
])

/**
 * The last tool has no label, and the second a very long description, so the list shows both
 * cases.
 */
const tools: PluginTool[] = [
  {
    name: 'CREATE',
    label: 'Create issue',
    description: 'Opens a new issue in a team, with a title, a description and labels.',
  },
  {
    name: 'UPDATE',
    label: 'Update issue',
    description:
      'Changes the state, priority, estimate, assignee or due date of an issue, moves it to another team or project, and links it to the issues that it blocks or that block it, one after another.',
  },
  { name: 'DELETE', label: 'Delete issue', description: 'Moves an issue to the trash.' },
  { name: 'STEPS_LIST_CYCLES', description: 'Lists a team’s cycles with their dates.' },
]
// The path holds the slug, which for this app equals its name, since nothing replaced it.
pretend('/plugins/Steps/tools', tools)

/**
 * This id appears again in the memory and terminal paths and as the recipient of the routes.
 */
const marlowe = sampleBot({ id: 'marlowe', name: 'Marlowe', color: '#7cbdb5' })
pretend('/bots', [marlowe])
pretend('/bots/marlowe/memory', {
  own: `Mira runs **Foliotill**, which makes tills for bookshops.

- Answers in short sentences; no greetings before 9:00
- Orders go to [orders@foliotill.example](mailto:orders@foliotill.example), never to her own address

## Open questions

1. Who takes Saturdays in spring?
`,
  global: `| Shop | Opens |
| --- | --- |
| Cambridge | 9:00 |
| Ely | 10:00 |
`,
})

// Connecting and executing have fixed answers; the output stays the same whatever is typed.
pretend('/bots/marlowe/terminal/connect', { generation: 'one', reused: true, workspace: 'marlowe-7f3a' })
pretend('/bots/marlowe/terminal/execute', {
  stdout: 'cambridge.csv  1204 titles\nely.csv         488 titles\n',
  stderr: '',
  exit_code: 0,
})

/**
 * Only the category's answer has a `next_cursor`, meaning that more can be loaded. The three
 * detail screens differ by their app: one unconnected, one with two accounts and a failed trigger,
 * one with tools.
 */
export const appScreens: Record<string, ReactElement> = {
  'apps-home': <Lists answer={home} />,
  'apps-category': <Lists section="Documents" answer={{ items: documents, next_cursor: 'more' }} />,
  'apps-connected': <Lists section="connected" answer={{ items: [post, pages, steps] }} />,
  'apps-not-found': <Lists query="telegraph" answer={{ items: [] }} />,
  'apps-failed': <Lists answer={new Error('The service did not answer in time. Please try again.')} />,
  'apps-to-add': <Details app={boxes} />,
  'apps-accounts': <Details app={post} />,
  'apps-tools': <Details app={steps} />,
  'bot-memory': (
    <Dialog title="Memory" className="bot-memory" focusInput={false} onClose={nothing}>
      <Memory bot={marlowe} onError={nothing} />
    </Dialog>
  ),
  'bot-terminal': (
    <Dialog title="Shared terminal" className="cloud-terminal" onClose={nothing}>
      <CloudTerminal bot={marlowe} onError={nothing} />
    </Dialog>
  ),
}
