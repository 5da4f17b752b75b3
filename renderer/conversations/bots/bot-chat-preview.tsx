/*
 * Shows the latest messages of one bot read-only, scrolled to the end. usePreview fetches them
 * whenever the bot's id changes and reports a loading, failed or loaded phase, from which
 * BotChatPreview picks what to render. Each result is tagged with the id it belongs to, so one
 * bot's messages do not appear under another's name. Bubble renders a message without live links
 * or pictures.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { readableFileName } from '#common/readable-file-name.ts'
import type { Bot } from '#common/records/bot.ts'
import type { ChatMessage, ChatPage } from '#common/records/chat-message.ts'
import { requestPath } from '#common/request-path.ts'
import { account } from '#renderer/data/account.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { Avatar } from '#renderer/kit/avatar.tsx'
import { type Components, Markdown } from '#renderer/kit/markdown.ts'
import { filesOf, latestChatMessages } from './latest-chat-messages.ts'
import './bot-chat-preview.css'

type Preview = { phase: 'loading' } | { phase: 'failed' } | { phase: 'loaded'; messages: ChatMessage[] }

/** A glimpse of a conversation: it can be read, not used. */
export function BotChatPreview({ bot }: { bot: Bot }) {
  useLocale()
  const preview = usePreview(bot.id)
  const chat = useRef<HTMLDivElement>(null)
  // Scrolls before the browser paints, so the top of the list does not flash first. A loaded
  // preview is the same state object on later renders, so these do not pull the reader back down.
  useLayoutEffect(() => {
    if (preview.phase === 'loaded') chat.current?.scrollTo(0, chat.current.scrollHeight)
  }, [preview])

  return (
    <section className="bot-chat-preview" aria-label={t('Preview of {{v0}}', { v0: bot.name })}>
      <header>
        <Avatar bot={bot} />
        <b>{bot.name}</b>
      </header>
      <div ref={chat}>
        {preview.phase === 'loading' && <p role="status">{t('Loading preview…')}</p>}
        {preview.phase === 'failed' && <p>{t('Couldn’t load the preview. Open the chat to retry.')}</p>}
        {preview.phase === 'loaded' && !preview.messages.length && <p>{t('No messages yet.')}</p>}
        {preview.phase === 'loaded' &&
          preview.messages.map((message) => <Bubble key={message.id} message={message} />)}
      </div>
    </section>
  )
}

function usePreview(id: string) {
  const [preview, setPreview] = useState<Preview & { of?: string }>({ phase: 'loading' })
  useEffect(() => {
    let isCurrent = true
    const show = (next: Preview) => isCurrent && setPreview({ ...next, of: id })
    // The answer may be a page object or a bare array of messages; both end up as one list. A
    // refused request or one that runs past ten seconds becomes the failed phase.
    account()
      .api<ChatPage | ChatMessage[]>(
        `${requestPath('bots', id, 'messages')}?page=true&limit=50`,
        'GET',
        undefined,
        { timeoutMs: 10_000 },
      )
      .then(
        (answer) =>
          show({
            phase: 'loaded',
            messages: latestChatMessages(Array.isArray(answer) ? answer : answer.messages),
          }),
        () => show({ phase: 'failed' }),
      )
    // The request itself goes on after a change of id or an unmount; its late answer is merely
    // dropped by show.
    return () => {
      isCurrent = false
    }
  }, [id])
  // Just after id changes, the state still holds the previous bot's result until the new answer
  // arrives. The tag differs then, as it does at first when it is undefined, and loading is
  // returned instead.
  return preview.of === id ? preview : ({ phase: 'loading' } as const)
}

/**
 * Replaces a link by its text and an image by its alternative text, so the preview offers nothing
 * to press and loads no pictures from message content.
 */
const plainParts: Components = {
  a: ({ children }) => children,
  img: ({ alt }) => alt || t('Image'),
}

function Bubble({ message }: { message: ChatMessage }) {
  return (
    <div className={message.role}>
      <Markdown components={plainParts}>{message.content}</Markdown>
      {filesOf(message).map((file, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes.
        <p key={index}>📎 {readableFileName(file.name ?? '') || t('Attachment')}</p>
      ))}
    </div>
  )
}
