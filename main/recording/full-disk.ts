/** How the encoder tells of a full disk: with a torn file, and an exit code that may well claim success. */
export const fullDisk = /No space left on device|not enough space on the disk/i
