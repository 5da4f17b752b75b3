/*
 * Writes in a new chat, unmounts and mounts the screen again, and finds the text still there
 * because it lives in the conversations store. Choosing a bot then has to carry that text over to
 * the bot's own draft.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { app } from '#renderer/app/app.ts'
import { conversations } from '#renderer/conversations/conversations.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { testBot } from '#renderer/workspace.test-support.ts'
import { NewChatScreen } from './new-chat-screen.tsx'

test('what was begun in a new chat waits there until a bot is chosen for it', async () => {
  app().bots.add(testBot('Otto'))
  const message = page.getByLabelText('Message Bot')
  const { unmount } = mount(<NewChatScreen />)
  await userEvent.fill(message, 'Hello')
  unmount()
  mount(<NewChatScreen />)
  await expect.element(message).toHaveValue('Hello')
  await userEvent.fill(page.getByRole('combobox'), 'Otto')
  await userEvent.keyboard('{Enter}')
  // The emptied draft stays as an empty string under `new`; a missing key would fail here.
  await expect.poll(() => conversations().get().drafts).toEqual({ new: '', Otto: 'Hello' })
})
