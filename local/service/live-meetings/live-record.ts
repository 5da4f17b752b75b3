import type { Utterance } from '#common/records/meeting.ts'
import { documentOf } from '../application-api/requests.ts'
import type { Account } from '../world.ts'

/** What the services know of a meeting while it is recorded, and afterwards. */
export type LiveRecord = {
  /** Answers questions from the recording's overlay. */
  bot: string
  /** What was said so far. */
  utterances: Utterance[]
  /** By request id, oldest first. */
  questions: { request: string; bot: string }[]
  /** The turns that questions have brought to each bot, by their keys. */
  read: Record<string, Record<string, string>>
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
    read: {},
  }))
