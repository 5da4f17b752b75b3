/*
 * Runs the chat hook in a mounted, scrollable transcript, with conversations read through the
 * signed-in account. Signing in comes before the dynamic imports, as static ones would be
 * evaluated ahead of it. Each render's result is collected, so the test can check single frames as
 * well as the final state.
 */
import { expect, it } from 'vitest'
import type { Bot } from '#common/records/bot.ts'
import type { ChatPage } from '#common/records/chat-message.ts'
import { requestPath } from '#common/request-path.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

const { owner } = await signInPage({ account: 'lively' })
const { account } = await import('./account.ts')
const { api } = account()
const { useChatHistory } = await import('./chat-history.ts')

type History = ReturnType<typeof useChatHistory>

/**
 * Fixed heights, 300 for the view and 40 for a message, let the test calculate every scroll
 * position.
 */
function Transcript({ bot, rendered }: { bot: string; rendered: (history: History) => void }) {
  const history = useChatHistory(owner, bot)
  rendered(history)
  return (
    <div ref={history.scroll} onScroll={history.onScroll} style={{ height: 300, overflow: 'auto' }}>
      <div>
        {history.messages.map(({ id }) => (
          <p key={id} id={id} style={{ height: 40, margin: 0 }} />
        ))}
      </div>
    </div>
  )
}

/** Bots with more than a page of messages. */
async function findTalkativeBots() {
  const bots = await api<Bot[]>('/bots')
  const pages = await Promise.all(
    bots.map(({ id }) => api<ChatPage>(`${requestPath('bots', id, 'messages')}?page=true&limit=100`)),
  )
  // `has_more` after 100 messages means at least 101, enough for the two pages of 50 that the test
  // loads.
  return bots.filter((_, index) => pages[index]?.has_more).map(({ id }) => id)
}

it('follows the newest message, holds its place under older ones and opens again in the first frame', async () => {
  // Without such a bot `long` is empty, nothing counts as chosen, and the check of
  // `initialLoading` below fails.
  const [long = ''] = await findTalkativeBots()
  const renders: History[] = []
  const rendered = (history: History) => void renders.push(history)
  const latest = () => renders.at(-1) as History
  const { place, render } = mount(<Transcript bot={long} rendered={rendered} />)
  expect(latest()).toMatchObject({ messages: [], initialLoading: true })

  await latest().refresh()
  await expect.poll(() => latest().messages).toHaveLength(50)
  const transcript = place.firstElementChild as HTMLElement
  expect(transcript.scrollTop).toBe(50 * 40 - 300)
  expect(latest()).toMatchObject({ initialLoading: false, showScrollToBottom: false })

  const first = document.getElementById(latest().messages[0]?.id ?? '') as HTMLElement
  // Near enough to the top for `onScroll` to load older messages.
  transcript.scrollTop = 150
  await expect.poll(() => latest().messages).toHaveLength(100)
  // The first message was 150 above the view's edge and must stay there, though 50 new ones add
  // 2000 above it.
  expect(first.getBoundingClientRect().top - transcript.getBoundingClientRect().top).toBe(-150)
  expect(latest().showScrollToBottom).toBe(true)
  const beforeGliding = renders.length
  latest().scrollToBottom(true)
  await expect.poll(() => transcript.scrollTop).toBe(100 * 40 - 300)
  // Looks at every render on the way down, so a button that flickers is noticed too.
  const whileGliding = renders.slice(beforeGliding).map(({ showScrollToBottom }) => showScrollToBottom)
  expect(new Set(whileGliding)).toEqual(new Set([false]))

  // A script's scrolling is told a frame late. What arrives in that frame still takes the transcript to its end.
  await expect
    .poll(() => {
      transcript.scrollTop = 1_000
      return latest().showScrollToBottom
    })
    .toBe(true)
  render(<Transcript bot="another" rendered={rendered} />)
  const before = renders.length
  render(<Transcript bot={long} rendered={rendered} />)
  // The first render after coming back already has the newest 50 of the 100 messages, from the
  // cache's memory.
  expect(renders[before]).toMatchObject({ initialLoading: false })
  expect(renders[before]?.messages).toHaveLength(50)
  expect(transcript.scrollTop).toBe(50 * 40 - 300)
})
