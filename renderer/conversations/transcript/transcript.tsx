/*
 * Lays out a conversation as a scrolling region: a button for older messages, blocks of rows by
 * quarter of an hour, and notes on what the bot or the outbox is doing. The shared conversation
 * data supplies the rows; lookups built here add to each its answer, the text it replies to and a
 * failure to send. Each block tells its rows whether they are near the view, and so whether they
 * get their actions. After a change at the end, the history is asked to follow it. New answers are
 * also put into a hidden status element outside the region.
 */
import { MessageCircleOff } from 'lucide-react'
import { Fragment, useLayoutEffect, useMemo, useState } from 'react'
import { createPortal } from 'react-dom'
import { plainTextPreview } from '#common/message-text/plain-text-preview.ts'
import type { Bot } from '#common/records/bot.ts'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { app, useApp } from '#renderer/app/app.ts'
import { chatErrorMessage } from '#renderer/data/error-message.ts'
import { isWaiting } from '#renderer/data/outbox.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { deviceTimezone } from '#renderer/data/preferences.ts'
import { t } from '#renderer/data/texts.ts'
import { Avatar } from '#renderer/kit/avatar.tsx'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { NoContent } from '#renderer/kit/no-content.tsx'
import { useToday } from '#renderer/kit/use-today.ts'
import { useConversation } from '../conversation/conversation-data.tsx'
import { conversations, useConversations } from '../conversations.ts'
import { FailedMessage } from '../message/failed-message.tsx'
import { useChatErrorToasts } from './chat-errors.ts'
import { MessageBlock } from './message-block.tsx'
import { splitByQuarterHour } from './transcript-messages.ts'
import { TranscriptRow } from './transcript-row.tsx'
import { useBotTyping } from './use-bot-typing.ts'
import { useMessageEntrance } from './use-message-entrance.ts'
import { useMessageTarget } from './use-message-target.ts'
import { WorkingIndicator } from './working-indicator.tsx'

/** The messages of one conversation, newest last. */
export function Transcript({ bot }: { bot: Bot }) {
  // The notes and the dots at the bottom belong to the newest message, so each of them also asks
  // for hasNewest.
  const { history, hasNewest, messages, outgoing, visible, rows } = useConversation()
  const mobile = usePhoneLayout()
  const { typing, activityLabel } = useBotTyping(bot)
  const shouldAnimate = useMessageEntrance(bot.id)
  // True on a phone with the bots section open and neither a modal nor a pane over it.
  const feedbackEnabled = useApp(
    ({ section, modal, pane }) => mobile && section === 'bots' && !modal && !pane,
  )
  // The run has to be waiting and to carry browser_wait; one without the other brings no note.
  const waitsForBrowser = useConversations(({ runs }) =>
    runs.some(({ status, payload }) => status === 'waiting' && payload?.browser_wait),
  )
  // Typing, failures and other state render this component too; the blocks are kept until the rows
  // change.
  const blocks = useMemo(() => splitByQuarterHour(rows), [rows])
  const answers = useMemo(() => firstAnswers(messages, visible), [messages, visible])
  // A reply to a message that isn't in this map gets an empty text, which differs from undefined,
  // the value for a message that replies to nothing.
  const texts = useMemo(() => new Map(messages.map(({ id, content }) => [id, content])), [messages])
  // Keyed by the id of the outbox entry, which is also the id of the message drawn for it.
  const failed = new Map(
    outgoing
      .filter(({ state }) => state === 'failed' || state === 'refused')
      .map((entry) => [entry.id, entry]),
  )
  // Rows are memoized and don't read this value. It is passed so that a new day or another time
  // zone changes a prop and has them drawn again.
  const today = `${useToday()} ${deviceTimezone()}`

  // The callback is defined outside the component, so it is the same function in every render.
  useChatErrorToasts(bot.id, messages, showConversationError)
  useMessageTarget(messages)

  // A new last message, the typing dots and a failure notice can each add height at the bottom.
  // Running before the browser paints, the effect lets the view follow without a visible jump.
  const last = visible.at(-1)?.id
  // biome-ignore lint/correctness/useExhaustiveDependencies: what appears at the end is the reason to follow it.
  useLayoutEffect(() => {
    history.follow()
  }, [last, typing, failed.size])

  return (
    // biome-ignore lint/a11y/useSemanticElements: the region is also what scrolls.
    <div
      ref={history.scroll}
      className="message-scroll"
      role="region"
      aria-label={t('Conversation transcript')}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it.
      tabIndex={0}
      onScroll={history.onScroll}
    >
      <AnswerAnnouncement key={bot.id} from={bot.name} messages={history.messages} />
      <div className="transcript">
        {history.hasMore && (
          <button
            type="button"
            className="history-load button quiet small"
            // Disabled, it would be skipped by the Tab key, or lose the focus.
            aria-disabled={history.loadingOlder}
            onClick={history.loadOlder}
          >
            {history.loadingOlder ? (
              <LoadingSpinner label={t('Loading older messages')} />
            ) : (
              history.historyError || t('Load older messages')
            )}
          </button>
        )}
        {!history.messages.length && <NoMessages bot={bot} />}
        {blocks.map(({ quarter, rows }) => (
          <MessageBlock key={quarter} rowCount={rows.length}>
            {(isNearView) =>
              rows.map(({ row: { message, exchanges }, previous }) => {
                const failure = failed.get(message.id)
                // The request_id comes first in the key so that a sent message keeps its element
                // when the saved one, with another id, takes its place. The time before a row is
                // that of its neighbour's last exchange, if it has any: a group that began at
                // 10:00 and ended at 10:40 leaves ten minutes of silence before a row from 10:50,
                // not fifty.
                return (
                  <Fragment key={message.request_id || message.id}>
                    <TranscriptRow
                      message={message}
                      exchanges={exchanges.length ? exchanges : undefined}
                      previousTime={(previous?.exchanges.at(-1) ?? previous?.message)?.created_at}
                      previousRole={previous?.message.role}
                      today={today}
                      isHidden={answers.hidden.has(message.id)}
                      botId={bot.id}
                      botName={bot.name}
                      answer={answers.byQuestion.get(message.id)}
                      repliedTo={message.reply_to ? (texts.get(message.reply_to) ?? '') : undefined}
                      isEntering={mobile && shouldAnimate(message)}
                      hasActions={isNearView}
                      feedbackEnabled={feedbackEnabled}
                    />
                    {failure && <FailedMessage entry={failure} />}
                  </Fragment>
                )
              })
            }
          </MessageBlock>
        ))}
        {hasNewest && waitsForBrowser && (
          <p className="transcript-note">{t('Waiting for the shared browser…')}</p>
        )}
        <div className="working-place">
          <WorkingIndicator visible={hasNewest && typing} activity={activityLabel} />
          {hasNewest && outgoing.some(isWaiting) && !typing && (
            <p className="sending-note">{t('Sending…')}</p>
          )}
        </div>
      </div>
    </div>
  )
}

type AnswerAnnouncementProps = { from: string; messages: readonly ChatMessage[] }

/** Reads the bot's answer to those who don't see it. */
function AnswerAnnouncement({ from, messages }: AnswerAnnouncementProps) {
  // Date.now is passed uncalled, so React runs it once, on mounting. The key by bot mounts the
  // component afresh for each conversation, and the time with it.
  const [openedAt] = useState(Date.now)
  const last = messages.at(-1)
  // An answer from 11:59 stays silent in a conversation opened at 12:00, and so does the user's
  // own message. Older messages loaded later leave the last one as it is.
  const isAnswered = last?.role === 'assistant' && Date.parse(last.created_at) > openedAt
  // Whoever reads the conversation itself finds each message once.
  return createPortal(
    <p className="visually-hidden" role="status">
      {/* Only what is new on the page is read out. */}
      {isAnswered && (
        <span key={last.id}>
          {t('Message from {{v0}}', { v0: from })}: {plainTextPreview(last.content)}
        </span>
      )}
    </p>,
    document.body,
  )
}

/** In place of messages: the wait for them, why they are missing, or who the user is about to write to. */
function NoMessages({ bot }: { bot: Bot }) {
  const { history, visible } = useConversation()
  const { initialLoading, readError, isRetrying } = history
  // Comes before the error, so that a retry shows the wait instead of the failure it is trying to
  // get over.
  if (initialLoading || isRetrying) return <NoContent waitingFor={t('Loading…')} />
  if (readError) {
    return (
      <NoContent
        icon={MessageCircleOff}
        error={t(chatErrorMessage(readError))}
        onRetry={() => void conversations().refreshBot(bot.id).catch(app().fail)}
      />
    )
  }
  // The history may be empty while the user's first message is already on its way; then that
  // message stands there and no introduction is needed.
  if (visible.length) return null
  return (
    <section className="empty-chat">
      <Avatar bot={bot} />
      <h2>{bot.name}</h2>
      <p>{bot.description || bot.label}</p>
    </section>
  )
}

function showConversationError(content: string) {
  app().showError(t(chatErrorMessage(content)))
}

/** The first answer to a question shows among its choices; later ones, and files, are messages like any other. */
function firstAnswers(messages: readonly ChatMessage[], visible: readonly ChatMessage[]) {
  // With a question q and the user's replies a1 and a2, a1 becomes the answer to q and its own row
  // is hidden, while a2 is drawn as a message. Had a1 an attachment, it would still be the answer
  // to q, but keep its row so that the file can be seen.
  const questions = new Set(messages.filter(({ kind }) => kind === 'question').map(({ id }) => id))
  const byQuestion = new Map<string, ChatMessage>()
  for (const message of visible) {
    // False or empty for messages of the bot and for those that reply to nothing. Replies to
    // messages other than questions drop out in the next check.
    const question = message.role === 'user' && message.reply_to
    if (question && questions.has(question) && !byQuestion.has(question)) byQuestion.set(question, message)
  }
  const plain = [...byQuestion.values()].filter(({ data }) => !data.attachments?.length)
  return { byQuestion, hidden: new Set(plain.map(({ id }) => id)) }
}
