/** One AI bot of the user. */
export type Bot = {
  id: string
  name: string
  description: string
  /** Subtitle shown when there is no preview. */
  label: string
  /** Preview of the last message. */
  preview: string
  unread: number
  pinned: boolean
  pinned_at: string | null
  hidden: boolean
  /** "#" and six hexadecimal digits. */
  color: string
  /** Image address or PNG data address; empty for none. */
  avatar: string
  created_at: string
  updated_at: string
  /** Known to the client only: the bot works right now. */
  busy?: boolean
}
