/*
 * Mounts the conversation provider on a signed-in page and checks, through tiny components that
 * render plain text, which message counts as the newest and when a bot seems to type. The tests
 * share one account, app and outbox, so state set by one is still there for the next. Each polls
 * the text, since history, outbox and app state reach the screen at different times.
 */
import { expect, test } from 'vitest'
import type { Bot } from '#common/records/bot.ts'
import type { ChatPage } from '#common/records/chat-message.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

const { service } = await signInPage({ account: 'lively' })
/**
 * Loaded dynamically so that these modules are evaluated only once the page is signed in; static
 * imports would run before it.
 */
const { app } = await import('#renderer/app/app.ts')
const { enqueueMessage, messageOutbox } = await import('#renderer/data/outbox.ts')
const { conversations } = await import('../conversations.ts')
const { useBotTyping } = await import('../transcript/use-bot-typing.ts')
const { ConversationProvider, useConversation } = await import('./conversation-data.tsx')

const Newest = () => useConversation().visible.at(-1)?.content
function NewestAndTyping({ bot }: { bot: Bot }) {
  return `${useBotTyping(bot).typing ? 'Typing after' : 'Quiet after'} ${useConversation().visible.at(-1)?.content}`
}

test('whoever comes for a message that has been deleted sees the newest ones', async () => {
  const { api } = app().account
  const bot = (await api<Bot[]>('/bots'))[0]?.id ?? ''
  const { messages } = await api<ChatPage>(`/bots/${bot}/messages?page=true&limit=1`)
  // No message has this id. Once the history finds the target gone, the provider clears it, and
  // the newest message shows instead.
  app().go({ section: 'bots', selected: bot, messageTarget: { bot, id: 'deleted' } })
  const { place } = mount(
    <ConversationProvider>
      <Newest />
    </ConversationProvider>,
  )
  await expect.poll(() => place.textContent).toBe(messages[0]?.content)
})

test('what is on its way stands below the newest messages, not below an old one that its user goes to', async () => {
  const { api } = app().account
  const bot = (await api<Bot[]>('/bots')).at(-1)?.id ?? ''
  const { messages } = await api<ChatPage>(`/bots/${bot}/messages?page=true`)
  await service.next('POST /messages', { silence: 'request' })
  await enqueueMessage(`/bots/${bot}/messages`, { content: 'On its way', request_id: crypto.randomUUID() })
  app().go({ section: 'bots', selected: bot })
  const { place } = mount(
    <ConversationProvider>
      <Newest />
    </ConversationProvider>,
  )
  await expect.poll(() => place.textContent).toBe('On its way')
  // Going to the first message of the page sets a target, so visible holds the history alone and
  // the outgoing message drops out, though it is still in the outbox.
  app().set({ messageTarget: { bot, id: messages[0]?.id ?? '' } })
  await expect.poll(() => place.textContent).toBe(messages.at(-1)?.content)
})

test('a bot shows that it types while it may have the message, not once that was refused or taken back', async () => {
  const [bot] = await app().account.api<Bot[]>('/bots')
  if (!bot) throw new Error('No bot')
  const { messages } = await app().account.api<ChatPage>(`/bots/${bot.id}/messages?page=true`)
  // The refusal is held until release is called, which leaves time to see the bot typing while the
  // outcome is open.
  await service.next('POST /messages', { hold: true, status: 422 })
  const id = crypto.randomUUID()
  await enqueueMessage(`/bots/${bot.id}/messages`, { content: 'Hello', request_id: id })
  app().go({ section: 'bots', selected: bot.id })
  const { place } = mount(
    <ConversationProvider>
      <NewestAndTyping bot={bot} />
    </ConversationProvider>,
  )
  // The submission carries the request id of the queued message, which ties the typing to that
  // outbox entry.
  conversations().set({ typingSubmission: { bot: bot.id, id, created_at: new Date().toISOString() } })
  await expect.poll(() => place.textContent).toBe('Typing after Hello')
  await service.release()
  await expect.poll(() => messageOutbox.getSnapshot().find((entry) => entry.id === id)?.state).toBe('failed')
  // A failed entry stays in the outbox and so on screen; only the typing ends. Discarding it then
  // brings back the last saved message.
  await expect.poll(() => place.textContent).toBe('Quiet after Hello')
  messageOutbox.discard(id)
  await expect.poll(() => place.textContent).toBe(`Quiet after ${messages.at(-1)?.content}`)
})
