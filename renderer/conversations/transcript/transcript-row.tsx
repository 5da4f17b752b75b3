import { type ComponentProps, memo } from 'react'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { useLocale } from '#renderer/data/texts.ts'
import { ErrorBoundary } from '#renderer/kit/error-boundary.tsx'
import { MessageRow } from '../message/message-row.tsx'
import { messageDate } from '../message-date.ts'
import { ExchangeRow } from './exchange-row.tsx'
import { JobRow } from './job-row.tsx'
import { beginsStretch } from './transcript-messages.ts'

type TranscriptRowProps = ComponentProps<typeof MessageRow> & {
  /** The bot's messages with other bots that this row stands for. */
  exchanges?: readonly ChatMessage[]
  previousTime?: string
  previousRole?: ChatMessage['role']
  /** The date and the time zone: with either, days are called and times read otherwise. */
  today: string
  /** The answer to a question shows among its choices. */
  isHidden: boolean
}

/** One row of a transcript, with the date above it where a new stretch begins. Renders only when it changes. */
export const TranscriptRow = memo(function TranscriptRow(props: TranscriptRowProps) {
  const { exchanges, previousTime, previousRole, today: _, isHidden, ...row } = props
  const { kind, role, created_at } = row.message
  const isNewStretch = beginsStretch(previousTime, created_at)
  const isNewTurn = !isNewStretch && previousRole !== role
  return (
    <div className={isNewTurn ? 'transcript-row new-turn' : 'transcript-row'}>
      {isNewStretch && <DateSeparator time={created_at} />}
      {/* A message that can't be drawn takes none of the others along. */}
      <ErrorBoundary>
        {exchanges ? (
          <ExchangeRow exchanges={exchanges} />
        ) : kind === 'job' ? (
          <JobRow message={row.message} />
        ) : isHidden ? null : (
          <MessageRow {...row} />
        )}
      </ErrorBoundary>
    </div>
  )
})

function DateSeparator({ time }: { time: string }) {
  useLocale()
  return <h2 className="date-separator">{messageDate(time)}</h2>
}
