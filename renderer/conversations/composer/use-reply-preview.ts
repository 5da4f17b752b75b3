import { useLastShown } from '../use-last-shown.ts'

const closingTime = 220

/** What the composer's reply strip shows: the reply, and for a moment after it was dropped its last look. */
export function useReplyPreview<Reply>(reply: Reply | null | undefined, conversation: string) {
  return useLastShown(reply, closingTime, conversation).shown
}
