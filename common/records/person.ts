/** Someone of the user's people directory. */
export type Person = {
  /** A UUID when the person is stored in the directory; anything else is read-only. */
  id: string
  name: string
  email: string | null
  /** "#" and six hexadecimal digits. */
  color?: string
  photo_url?: string
  is_self: boolean
  deleted_at?: string | null
  /** Further ids that denote this person. */
  aliases?: string[]
  meeting_ids?: string[]
  /** The meeting that the person came from. */
  meeting_title?: string
}
