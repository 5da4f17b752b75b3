/*
 * Draws the inside of one message according to its kind: connection and browser handoff messages
 * become a card alone, while the rest are markdown text, with choices below a question and a
 * folded JSON view below a result. Small wrappers gather what the cards and choices need from the
 * bots, the conversation and the app, and pass it on as props and callbacks. Answers leave through
 * `sending`, and a finished handoff returns as an updated message for the history.
 */
import { ChevronRight } from 'lucide-react'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { app } from '#renderer/app/app.ts'
import { useBots } from '#renderer/data/bots.ts'
import { dismissBrowser } from '#renderer/data/cloud-computer.ts'
import { t } from '#renderer/data/texts.ts'
import { BrowserHandoffCard } from '#renderer/tools/browser-handoff-card.tsx'
import { ConnectionCard } from '#renderer/tools/connection-card.tsx'
import { finishBrowserHandoff } from '#renderer/tools/finish-browser-handoff.ts'
import { useConversation } from '../conversation/conversation-data.tsx'
import { conversations, useConversations } from '../conversations.ts'
import { QuestionChoices } from '../questions/question-choices.tsx'
import { questionMovedOn } from '../questions/question-moved-on.ts'
import { MessageMarkdown } from './message-markdown.tsx'

type MessageBubbleProps = {
  message: ChatMessage
  /** Its text, without the header of a live meeting. */
  content: string
  botId: string
  answer?: ChatMessage
}

export function MessageBubble({ message, content, botId, answer }: MessageBubbleProps) {
  const { kind, data } = message
  switch (kind) {
    // For this kind and a handoff, `content` isn't shown; the card works from the message itself.
    case 'connection':
      return (
        <div className="bubble">
          <Connection message={message} botId={botId} />
        </div>
      )
    case 'browser_handoff':
      return (
        <div className="bubble">
          <Handoff message={message} botId={botId} />
        </div>
      )
    default:
      // The result is indented by two spaces. Without one, `JSON.stringify` gives undefined and
      // the `pre` stays empty.
      return (
        <div className="bubble">
          <MessageMarkdown content={content} />
          {kind === 'question' && <Choices message={message} answer={answer} />}
          {kind === 'result' && (
            <details className="message-result">
              <summary>
                <ChevronRight aria-hidden />
                {t('View result')}
              </summary>
              <pre>{JSON.stringify(data.result, null, 2)}</pre>
            </details>
          )}
        </div>
      )
  }
}

function Choices({ message, answer }: { message: ChatMessage; answer?: ChatMessage }) {
  const { visible } = useConversation()
  const sending = useConversations((state) => state.sending)
  // A begun answer is kept under its message's id outside this component, so it is there again
  // when the question is mounted anew.
  const { goOnWriting, begunAnswers } = conversations()
  return (
    <QuestionChoices
      options={message.data.options ?? []}
      multiSelect={message.data.multiSelect === true}
      allowCustom={message.data.allowCustom === true}
      movedOn={questionMovedOn(visible, message.id)}
      answer={answer?.content}
      begun={begunAnswers.get(message.id)}
      onBegin={(begun) => begunAnswers.set(message.id, begun)}
      disabled={sending}
      onAnswer={(value) => {
        // Runs before the answer goes out; whatever `answerQuestion` returns is handed on to the
        // choices.
        goOnWriting()
        return conversations().sending.answerQuestion(message, value)
      }}
      onDismiss={goOnWriting}
    />
  )
}

function Connection({ message, botId }: { message: ChatMessage; botId: string }) {
  // Empty when the bot isn't in the list.
  const name = useBots(({ list }) => list.find(({ id }) => id === botId)?.name ?? '')
  return <ConnectionCard message={message} botId={botId} botName={name} />
}

function Handoff({ message, botId }: { message: ChatMessage; botId: string }) {
  const { history } = useConversation()
  // A phone has a flag of its own for the browser; elsewhere the pane opens together with a
  // request for this message. The nonce lets a second request for the same message differ from the
  // first.
  return (
    <BrowserHandoffCard
      message={message}
      onOpen={() =>
        app().isPhone()
          ? app().set({ mobileBrowser: true })
          : app().set({ pane: true, browserRequest: { message, nonce: Date.now(), botId } })
      }
      onFinish={async (status) => {
        // The pressed button goes.
        conversations().goOnWriting()
        // It may still be connecting, and would come for nothing.
        dismissBrowser()
        // The history changes only once finishing has succeeded. If it rejects, the message stays
        // as it was and the card gets the rejection, though the browser has been dismissed
        // already.
        history.updateMessage(await finishBrowserHandoff(botId, message, status))
      }}
    />
  )
}
