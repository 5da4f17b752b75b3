import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

test('a message that can’t be drawn takes none of the others along', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await signInPage()
  const { ConversationProvider } = await import('../conversation/conversation-data.tsx')
  const { TranscriptRow } = await import('./transcript-row.tsx')
  const question = (id: string, options: unknown) =>
    ({
      id,
      role: 'assistant',
      kind: 'question',
      content: id,
      created_at: '2026-05-04',
      data: { options },
    }) as ChatMessage
  const row = {
    botId: 'ada',
    botName: 'Ada',
    today: '',
    isHidden: false,
    isEntering: false,
    hasActions: false,
    feedbackEnabled: false,
  }
  mount(
    <ConversationProvider>
      <TranscriptRow {...row} message={question('Tea?', ['Yes'])} />
      <TranscriptRow {...row} message={question('Coffee?', [null])} />
    </ConversationProvider>,
  )
  await expect.element(page.getByRole('article').getByText('Tea?')).toBeVisible()
  await expect
    .element(page.getByRole('alert').getByText('Something went wrong. Please try again.'))
    .toBeVisible()
})
