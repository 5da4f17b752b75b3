/** One message that two bots exchanged. */
export type ExchangeMessage = {
  id: string
  created_at: string
  from_bot: string
  sender_name: string
  /** "#" and six hexadecimal digits. */
  sender_color: string
  /** "worker" when a subagent session wrote it instead of the bot itself. */
  session_kind: string
  session_title?: string
  /** Markdown, or a JSON list of text blocks. */
  content: string
}

export type ExchangePage = {
  /** Oldest first. */
  messages: ExchangeMessage[]
  older_cursor: string | null
}
