import type { Bot } from '#common/records/bot.ts'

export type NewChatOption = { kind: 'create'; name: string } | { kind: 'bot'; bot: Bot }

/** Whom a new chat can go to: a bot to be made, unless one has that very name, and those whose names match. */
export function newChatOptions(bots: readonly Bot[], query: string): NewChatOption[] {
  const name = query.trim()
  const wanted = name.toLowerCase()
  const matches = bots
    .filter((bot) => bot.name.toLowerCase().includes(wanted))
    .map((bot) => ({ kind: 'bot', bot }) as const)
  const isTaken = name !== '' && bots.some((bot) => bot.name.toLowerCase() === wanted)
  return isTaken ? matches : [{ kind: 'create', name }, ...matches]
}

/** The option that Enter takes: the one moved to, else the first bot that was asked for by name. */
export function activeOption(options: readonly NewChatOption[], query: string, chosen: number | null) {
  const prefersMatch = query.trim() !== '' && options[0]?.kind === 'create'
  return Math.min(chosen ?? (prefersMatch ? 1 : 0), options.length - 1)
}
