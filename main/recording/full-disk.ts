import { t } from '../texts.ts'

/** How the encoder tells of a full disk: with a torn file, and an exit code that may well claim success. */
export const fullDisk = /No space left on device|not enough space on the disk/i

export function isFullDisk(error: unknown) {
  const { code, stderr = '' } = error as { code?: unknown; stderr?: string }
  return code === 'ENOSPC' || fullDisk.test(stderr)
}

/** Tells the user of a full disk in their own words, and of anything else as it came. */
export function tellOfFullDisk(error: unknown): never {
  if (!isFullDisk(error)) throw error
  throw new Error(t('Unable to save recording. Check available disk space.'), { cause: error })
}
