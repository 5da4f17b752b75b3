import { expect, test } from 'vitest'
import type { Bot } from '#common/records/bot.ts'
import type { ChatPage } from '#common/records/chat-message.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

await signInPage({ account: 'lively' })
const { app } = await import('#renderer/app/app.ts')
const { ConversationProvider, useConversation } = await import('./conversation-data.tsx')

const Newest = () => useConversation().messages.at(-1)?.id

test('whoever comes for a message that has been deleted sees the newest ones', async () => {
  const { api } = app().account
  const bot = (await api<Bot[]>('/bots'))[0]?.id ?? ''
  const { messages } = await api<ChatPage>(`/bots/${bot}/messages?page=true&limit=1`)
  app().go({ section: 'bots', selected: bot, messageTarget: { bot, id: 'deleted' } })
  const { place } = mount(
    <ConversationProvider>
      <Newest />
    </ConversationProvider>,
  )
  await expect.poll(() => place.textContent).toBe(messages[0]?.id)
})
