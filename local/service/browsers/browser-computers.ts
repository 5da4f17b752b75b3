import { randomUUID } from 'node:crypto'
import type { ServiceContext } from '../context.ts'
import type { ComputerState } from '../contract.ts'
import type { Account } from '../world.ts'

const hour = 3_600_000
const longestText = 60

type Field = { name: string; label: string; y: number; isSecret?: boolean }

const fieldsOf: Record<ComputerState['site'], Field[]> = {
  timetable: [{ name: 'station', label: 'Search for a station', y: 200 }],
  'sign-in': [
    { name: 'email', label: 'Email', y: 200 },
    { name: 'password', label: 'Password', y: 264, isSecret: true },
  ],
}

/** What a viewer draws. It tells nothing of who has control: the remote screen looks the same for everyone. */
type RemoteScreen = {
  site: ComputerState['site']
  signedInAs: string
  fields: (Field & { text: string; isFocused: boolean })[]
  pointer: { x: number; y: number } | null
}

/** What a viewer passes on. Keys are X11 keysyms, places are pixels of the remote screen. */
export type RemoteInput =
  { type: 'text'; text: string } | { type: 'key'; key: number } | { type: 'click'; x: number; y: number }

type Viewer = { show: (screen: RemoteScreen) => void; cut: () => void }

type Computer = {
  account: Account
  bot: string
  generation: string
  expires: number
  isControlled: boolean
  site: ComputerState['site']
  typed: Record<string, string>
  signedInAs: string
  focus: string
  pointer: RemoteScreen['pointer']
  viewers: Set<Viewer>
}

const backspace = 65288
const tab = 65289
const enter = 65293
/** A browser deletes an emoji whole. */
const lastCharacter = /(?:\p{RGI_Emoji}|.)$/sv

/** The cloud computers of all bots: a browser each, which the bot uses and its user may take over. */
function createComputers({ now, world }: ServiceContext) {
  const computers = new Map<string, Computer>()
  /** The key in a viewer's address stands for one generation of one computer. */
  const keys = new Map<string, { bot: string; generation: string }>()

  const running = (bot: string) => {
    const known = computers.get(bot)
    return known && known.expires > now() ? known : undefined
  }
  const announce = ({ account, bot }: Computer) =>
    world.announce(account.user.id, { type: 'resources', entity: bot, bot })

  function disconnect(bot: string) {
    for (const { cut } of computers.get(bot)?.viewers ?? []) cut()
  }

  function stop(bot: string) {
    const known = computers.get(bot)
    if (!known) return
    disconnect(bot)
    computers.delete(bot)
    announce(known)
  }

  /** The bot's computer, started if it isn't running. Using it keeps it alive. */
  function start(account: Account, bot: string) {
    const known = running(bot)
    if (known) {
      known.expires = now() + hour
      return known
    }
    disconnect(bot)
    const computer: Computer = {
      account,
      bot,
      generation: randomUUID(),
      expires: now() + hour,
      isControlled: false,
      site: 'timetable',
      typed: {},
      signedInAs: '',
      focus: '',
      pointer: null,
      viewers: new Set(),
    }
    computers.set(bot, computer)
    announce(computer)
    return computer
  }

  /** The computer begins anew: whoever watches the old one is cut off, and nobody controls the new one. */
  function restart(bot: string) {
    const known = computers.get(bot)
    if (!known) return
    disconnect(bot)
    computers.delete(bot)
    start(known.account, bot)
  }

  function screenOf({ site, typed, focus, pointer, signedInAs }: Computer): RemoteScreen {
    const fields = fieldsOf[site].map((field) => {
      const text = typed[field.name] ?? ''
      const shown = field.isSecret ? '•'.repeat(text.length) : text
      return { ...field, text: shown, isFocused: field.name === focus }
    })
    return { site, fields, pointer, signedInAs }
  }

  function show(computer: Computer) {
    for (const viewer of computer.viewers) viewer.show(screenOf(computer))
  }

  /** Where the bot goes with its browser. */
  function browse(account: Account, bot: string, site: ComputerState['site']) {
    const computer = start(account, bot)
    Object.assign(computer, { site, typed: {}, focus: fieldsOf[site][0]?.name ?? '', pointer: null })
    show(computer)
    return computer
  }

  function submit(computer: Computer) {
    const { email, password } = computer.typed
    if (computer.site !== 'sign-in' || !email || !password) return
    Object.assign(computer, { site: 'timetable', typed: {}, focus: 'station', signedInAs: email })
  }

  function press(computer: Computer, key: number) {
    const { typed, focus, site } = computer
    const names = fieldsOf[site].map(({ name }) => name)
    if (key === backspace) typed[focus] = (typed[focus] ?? '').replace(lastCharacter, '')
    else if (key === tab) computer.focus = names[(names.indexOf(focus) + 1) % names.length] ?? ''
    else if (key === enter) submit(computer)
  }

  /** A phone's keyboard has no Enter key, only line breaks. */
  function write(computer: Computer, text: string) {
    for (const [at, line] of text.split('\n').entries()) {
      if (at > 0) press(computer, enter)
      const { typed, focus } = computer
      if (focus) typed[focus] = ((typed[focus] ?? '') + line).slice(0, longestText)
    }
  }

  function click(computer: Computer, x: number, y: number) {
    computer.pointer = { x, y }
    const field = fieldsOf[computer.site].find((field) => y >= field.y && y <= field.y + 48)
    if (x < 96 || x > 716) return
    if (field) computer.focus = field.name
    else if (y >= 336 && y <= 384) submit(computer)
  }

  /** Lets a viewer see the computer that its key stands for; missing when that no longer runs. */
  function view(key: string, viewer: Viewer) {
    const { bot = '', generation } = keys.get(key) ?? {}
    const computer = running(bot)
    if (!computer || computer.generation !== generation) return undefined
    computer.viewers.add(viewer)
    viewer.show(screenOf(computer))
    return {
      /** What arrives without control is lost, as it is on a real remote screen. */
      take(input: RemoteInput) {
        if (!computer.isControlled || running(bot) !== computer) return
        if (input.type === 'click') click(computer, input.x, input.y)
        else if (input.type === 'key') press(computer, input.key)
        else write(computer, input.text)
        show(computer)
      },
      leave: () => void computer.viewers.delete(viewer),
    }
  }

  function createKey({ bot, generation }: Computer) {
    const key = randomUUID()
    keys.set(key, { bot, generation })
    return key
  }

  function isCurrent(key: string) {
    const known = keys.get(key)
    return known !== undefined && running(known.bot)?.generation === known.generation
  }

  /** What a test wants to know, passwords included. */
  function look(bot: string): ComputerState | null {
    const computer = running(bot)
    if (!computer) return null
    const { generation, isControlled, site, typed, focus, signedInAs, viewers } = computer
    return { generation, isControlled, site, typed: { ...typed }, focus, signedInAs, viewers: viewers.size }
  }

  return { running, start, stop, restart, disconnect, browse, view, createKey, isCurrent, look }
}

const computers = new WeakMap<ServiceContext, ReturnType<typeof createComputers>>()

/** The bots, their users and the viewers meet at the same computers. */
export function computersOf(context: ServiceContext) {
  const known = computers.get(context) ?? createComputers(context)
  computers.set(context, known)
  return known
}
