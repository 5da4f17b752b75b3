import type { Utterance } from '#common/records/meeting.ts'
import { documentOf } from '../application-api/requests.ts'
import type { Account } from '../world.ts'

/** What the services know of a meeting while it is recorded, and afterwards. */
export type LiveRecord = {
  /** Answers questions about the meeting. */
  bot: string
  /** What was said so far. */
  utterances: Utterance[]
  /** Request ids of the questions, oldest first. */
  questions: string[]
  /** The transcript as the questions brought it, by bot. */
  snapshots: Record<string, string>
}

const path = (recording: string) => `/recordings/${recording}/live`

/** Undefined until the meeting is transcribed. */
export const findLiveRecord = (account: Account, recording: string) =>
  account.documents.get(path(recording)) as LiveRecord | undefined

export const liveRecordOf = (account: Account, recording: string) =>
  documentOf<LiveRecord>(account, path(recording), () => ({
    bot: account.bots[0]?.id ?? '',
    utterances: [],
    questions: [],
    snapshots: {},
  }))
