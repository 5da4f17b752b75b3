/*
 * Supplies bots with ids that follow from their names, a stateful parent for list screens, and a
 * way to fill the service with the same bots.
 */
import { type ReactNode, useState } from 'react'
import type { Bot } from '#common/records/bot.ts'
import { sampleBot } from '#renderer/gallery/sample-bot.ts'

/** The service takes only UUIDs. */
export const idOf = (name: string) =>
  `00000000-0000-4000-8000-${[...name]
    .map((letter) => letter.charCodeAt(0).toString(16))
    .join('')
    .padStart(12, '0')
    .slice(-12)}`

/**
 * "Bo" gives an id ending in 00000000426f. Only the last twelve digits are kept, so long names
 * with the same six final letters would share an id.
 */
export const makeBot = (name: string, more: Partial<Bot> = {}): Bot =>
  sampleBot({ id: idOf(name), name, color: '#a68bfa', ...more })

type ListProps = { bots: Bot[]; onChange: (id: string, fields: Partial<Bot> | null) => void }

/** Keeps the bots like the shell: what a screen reports changes them. */
export function Shell({ start, children }: { start: Bot[]; children: (list: ListProps) => ReactNode }) {
  const [bots, setBots] = useState(start)
  // Null removes the bot; fields are laid over the old ones.
  const onChange: ListProps['onChange'] = (id, fields) =>
    setBots((all) =>
      fields
        ? all.map((bot) => (bot.id === id ? { ...bot, ...fields } : bot))
        : all.filter((bot) => bot.id !== id),
    )
  return children({ bots, onChange })
}

type Api = (path: string, method?: string, body?: unknown) => Promise<unknown>

/** Gives the signed-in user these bots and no others. */
export async function storeBots(api: Api, bots: Bot[]) {
  // Old bots go first, one request at a time. Only id and name are sent, so pins or dates exist
  // just in the caller's list.
  for (const { id } of (await api('/bots')) as Bot[]) await api(`/bots/${id}`, 'DELETE')
  for (const { id, name } of bots) await api('/bots', 'POST', { id, name })
}
