import type { Bot } from '#common/records/bot.ts'

/** A bot of which only that is said what its screen shows. */
export const sampleBot = (bot: Pick<Bot, 'id' | 'name' | 'color'> & Partial<Bot>): Bot => ({
  description: '',
  label: '',
  preview: '',
  unread: 0,
  pinned: false,
  pinned_at: null,
  hidden: false,
  avatar: '',
  created_at: '2026-01-01T09:00:00Z',
  updated_at: '2026-01-01T09:00:00Z',
  ...bot,
})
