/*
 * Draws one sound row and two with broken data side by side, and expects an error in place of each
 * broken one alone. The rows are real, inside a real conversation provider on a signed-in page.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

test('a message that can’t be drawn takes none of the others along', async () => {
  // React logs what an error boundary catches, which would fill the output of the test.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await signInPage()
  // A static import would load these modules before signInPage has run.
  const { ConversationProvider } = await import('../conversation/conversation-data.tsx')
  const { TranscriptRow } = await import('./transcript-row.tsx')
  const message = (kind: ChatMessage['kind'], content: string, data: object) =>
    ({ id: content, role: 'assistant', kind, content, created_at: '2026-05-04', data }) as ChatMessage
  const row = {
    botId: 'ada',
    botName: 'Ada',
    today: '',
    isHidden: false,
    isEntering: false,
    hasActions: false,
    feedbackEnabled: false,
  }
  // The null option breaks the second question. The job's title is an object, which is truthy and
  // so wins over the content, but React can't draw it.
  mount(
    <ConversationProvider>
      <TranscriptRow {...row} message={message('question', 'Tea?', { options: ['Yes'] })} />
      <TranscriptRow {...row} message={message('question', 'Coffee?', { options: [null] })} />
      <TranscriptRow {...row} message={message('job', 'Lunch', { title: {} })} />
    </ConversationProvider>,
  )
  await expect.element(page.getByRole('article').getByText('Tea?')).toBeVisible()
  await expect
    .poll(() =>
      page
        .getByRole('alert')
        .elements()
        .map(({ textContent }) => textContent),
    )
    .toEqual(Array(2).fill('Something went wrong. Please try again.Try again'))
})
