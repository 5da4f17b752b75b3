/** The largest file that a message takes along. */
export const MAX_ATTACHMENT_BYTES = 25 * 1024 * 1024

/** A file of a message, as the services write it. Note the one camelCase name among the others. */
export type Attachment = {
  name: string
  mimeType: string
  /** Bytes. */
  size: number
  path: string
  /** Where the service stored the file: "/…/…/…/{bot id}/…". */
  workspace?: string
  attachment_id?: string
  upload_status?: 'pending' | 'ready' | 'error'
  /** The bot can see the file's image. */
  vision_ready?: boolean
  /** What the bot sees is a preview that the client prepared. */
  client_prepared?: boolean
}
