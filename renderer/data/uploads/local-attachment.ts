import type { Attachment } from '#common/records/attachment.ts'

/** A file of a message with the bytes that are still on this device. */
export type LocalAttachment = Attachment & {
  id?: string
  blob?: Blob
  /** The composer's name for `blob`. */
  file?: Blob
  status?: 'uploading' | 'ready' | 'error'
  /** This photo can't be made smaller here: only the whole file is sent. */
  preparationUnsupported?: boolean
}
