/*
 * Keeps the list of a user's bots: reading, making, changing and deleting them, and marking them
 * as read or unread. Names, colours and other settings pass through one checking function, which
 * works on a bot that isn't in the list yet or on a copy. A refused request therefore leaves the
 * stored bots alone. What does change is announced to the user's screens with the bot's id.
 */
import { Hono } from 'hono'
import type { Bot } from '#common/records/bot.ts'
import type { ServiceContext } from '../context.ts'
import type { Account } from '../world.ts'
import {
  documentOf,
  readBody,
  refuse,
  requireBot,
  requireId,
  requireText,
  type SignedIn,
} from './requests.ts'

const isColor = (value: unknown) => typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value)
/**
 * The empty string is allowed because it is what a new bot starts with. Anything else is judged by
 * how it begins.
 */
const isAvatar = (value: unknown) =>
  typeof value === 'string' && (value === '' || /^(data:image\/png;base64,|https?:\/\/)/.test(value))

/**
 * The given fields come last and replace the defaults. A new bot has the same time for created_at
 * and updated_at.
 */
export function makeBot(bot: Pick<Bot, 'id' | 'name'> & Partial<Bot>): Bot {
  const created = bot.created_at ?? new Date().toISOString()
  return {
    description: '',
    label: '',
    preview: '',
    unread: 0,
    pinned: false,
    pinned_at: null,
    hidden: false,
    color: '#a68bfa',
    avatar: '',
    created_at: created,
    updated_at: created,
    ...bot,
  }
}

/**
 * Writes field by field and may refuse halfway, with earlier fields already changed. Callers must
 * hand in a bot whose half-done state can be thrown away.
 */
function applyChanges(bot: Bot, changes: Record<string, unknown>) {
  const accept = <Name extends keyof Bot>(name: Name, isSound: (value: unknown) => boolean) => {
    // Tests for presence, not for a value: a missing field is left alone, but a null colour is
    // refused.
    if (!(name in changes)) return
    if (!isSound(changes[name])) refuse(422, `${name} is not valid.`)
    bot[name] = changes[name] as Bot[Name]
  }
  if ('name' in changes) bot.name = requireText(changes.name, 'name', 100)
  accept('color', isColor)
  accept('avatar', isAvatar)
  accept('hidden', (value) => typeof value === 'boolean')
  // The time of pinning moves only when the request speaks of pinning, so a new name or colour
  // leaves it alone.
  if ('pinned' in changes) {
    accept('pinned', (value) => typeof value === 'boolean')
    bot.pinned_at = bot.pinned ? new Date().toISOString() : null
  }
  bot.updated_at = new Date().toISOString()
}

export function bots({ world }: ServiceContext) {
  const routes = new Hono<SignedIn>()
  const announce = (account: Account, bot: string, operation: 'INSERT' | 'DELETE' = 'INSERT') =>
    world.announce(account.user.id, { type: 'bots', operation, entity: bot, bot })

  routes.get('/bots', (request) => {
    // Pinned bots come first, then the latest changed. ISO times in UTC sort correctly as text.
    // The sort makes a new array, so the account's own order stays.
    const all = request.var.account.bots.toSorted(
      (a, b) => Number(b.pinned) - Number(a.pinned) || b.updated_at.localeCompare(a.updated_at),
    )
    // Ids only filter: the answer keeps the sorted order, and unknown ids are left out without an
    // error.
    const ids = request.req.query('ids')?.split(',')
    return request.json(ids ? all.filter(({ id }) => ids.includes(id)) : all)
  })

  routes.post('/bots', async (request) => {
    const { account } = request.var
    const body = await readBody(request)
    const id = requireId(body.id, 'id')
    const known = account.bots.find((bot) => bot.id === id)
    // The client chooses the id, so a repeated request finds the bot it made before and gets it
    // back, without a duplicate or a second announcement.
    if (known) return request.json(known)
    const { name, color } = body
    const bot = makeBot({ id, name: '' })
    // A colour that wasn't sent must be left out entirely, since a key with undefined would count
    // as present and be refused. The name is always passed on, so that its check runs even when it
    // is missing.
    applyChanges(bot, color === undefined ? { name } : { name, color })
    account.bots.push(bot)
    announce(account, id)
    return request.json(bot)
  })

  routes.patch('/bots/:bot', async (request) => {
    const { account } = request.var
    const bot = requireBot(account, request.req.param('bot'))
    const changed = { ...bot }
    applyChanges(changed, await readBody(request))
    // Copies the result back into the same object, so that the list and whoever else holds this
    // bot see the change.
    Object.assign(bot, changed)
    announce(account, bot.id)
    return request.json(bot)
  })

  routes.delete('/bots/:bot', (request) => {
    const { account } = request.var
    const bot = requireBot(account, request.req.param('bot'))
    account.bots.splice(account.bots.indexOf(bot), 1)
    // These maps are keyed by the bot's id, while files have ids of their own and must be searched
    // for their bot. A Map may lose entries during a loop over it without others being skipped.
    for (const kept of [account.messages, account.jobs, account.runs]) kept.delete(bot.id)
    for (const file of account.files.values()) if (file.bot === bot.id) account.files.delete(file.id)
    announce(account, bot.id, 'DELETE')
    return request.json({})
  })

  // Marking as unread makes 0 into 1 but keeps a 5, so a real count isn't lost.
  for (const [mark, count] of [
    ['read', () => 0],
    ['unread', (unread: number) => Math.max(1, unread)],
  ] as const) {
    routes.post(`/bots/:bot/${mark}`, (request) => {
      const { account } = request.var
      const bot = requireBot(account, request.req.param('bot'))
      const unread = count(bot.unread)
      if (unread !== bot.unread) {
        bot.unread = unread
        announce(account, bot.id)
      }
      return request.json({})
    })
  }

  routes.get('/bots/:bot/memory', (request) => {
    const bot = requireBot(request.var.account, request.req.param('bot'))
    return request.json(
      documentOf(request.var.account, `/bots/${bot.id}/memory`, () => ({ own: '', global: '' })),
    )
  })

  return routes
}
