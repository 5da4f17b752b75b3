import type { LiveChatMessage, LiveMeetingState } from '#bridge/contract.ts'
import type { Attachment } from '#common/records/attachment.ts'
import { requestPath } from '#common/request-path.ts'
import type { Clock } from '../../clock.ts'
import type { Api } from './meeting-requests.ts'

/** Changes come in bursts: one look shows them all. */
const refreshDelay = 250
/** While the bot works, its answer is looked for also without news of it: they may be cut off. */
const workingDelay = 10_000

type Options = {
  /** The recording's. */
  id: string
  api: Api
  clock: Clock
  state: Readonly<LiveMeetingState>
  show: (change: Partial<LiveMeetingState>) => void
  /** The run to be followed now. */
  followRun: (run: string | undefined) => void
}

type Chat = { messages: LiveChatMessage[]; runs?: { id: string; status: string }[] }
type Question = { content: string; requestId: string; attachments: Attachment[] }

/** Questions about the meeting and the bot's answers: what the service has, and what is on its way there. */
export function createLiveChat({ id, api, clock, state, show, followRun }: Options) {
  /** By message id. `accepted` counts the questions that the service has taken. */
  const pending = new Map<string, { message: LiveChatMessage; accepted?: number }>()
  let lastAccepted = 0
  let isServiceWorking = false
  let hasQuestions = false
  let isStopped = false
  let refreshing: Promise<void> | undefined
  let isRefreshWanted = false
  let stopDelay: (() => void) | undefined
  let stopLooking = () => {}

  const waiting = () => [...pending.values()].map(({ message }) => message)

  async function load() {
    const before = lastAccepted
    const { messages: saved, runs } = Object(await api(requestPath('recordings', id, 'live-chat'))) as Chat
    // Nothing that was said may go for the sake of another answer. Runs may be missing where there are none.
    if (!Array.isArray(saved)) throw new Error('No live chat')
    for (const [question, { accepted }] of pending) {
      // What the service took before it was asked for the chat would be in there.
      const isKnown = accepted !== undefined && accepted <= before
      if (isKnown || saved.some((message) => message.id === question)) pending.delete(question)
    }
    const run = runs?.find(({ status }) => status === 'running') ?? runs?.[0]
    isServiceWorking = run !== undefined
    show({
      messages: [...saved, ...waiting()],
      replies: saved.filter(({ role }) => role === 'assistant'),
      ...(!run && { activity: '' }),
    })
    followRun(run?.id)
  }

  async function refresh() {
    isRefreshWanted = true
    refreshing ??= (async () => {
      while (isRefreshWanted) {
        isRefreshWanted = false
        // The next change tries again; until then the old messages stay.
        await load().catch(() => undefined)
        show({ working: isServiceWorking || pending.size > 0 })
      }
      refreshing = undefined
      stopLooking()
      if (state.working && !isStopped) stopLooking = clock.after(workingDelay, () => void refresh())
    })()
    await refreshing
  }

  return {
    /** Shows the question at once, and takes it back when `send` fails. */
    async ask({ content, requestId, attachments }: Question, send: () => Promise<unknown>) {
      hasQuestions = true
      const message: LiveChatMessage = {
        id: `user:${requestId}`,
        role: 'user',
        content,
        attachments,
        created_at: new Date(clock.now()).toISOString(),
      }
      const question: { message: LiveChatMessage; accepted?: number } = { message }
      const others = () => (state.messages ?? []).filter((one) => one.id !== message.id)
      pending.set(message.id, question)
      show({ messages: [...others(), message], working: true, activity: 'Preparing reply' })
      try {
        const answer = await send()
        lastAccepted += 1
        question.accepted = lastAccepted
        return answer
      } catch (error) {
        pending.delete(message.id)
        show({ messages: others() })
        throw error
      } finally {
        void refresh()
      }
    },
    /** Questions of an earlier run of the app may be there. */
    expectQuestions() {
      hasQuestions = true
    },
    refreshSoon() {
      if (!hasQuestions) return
      stopDelay ??= clock.after(refreshDelay, () => {
        stopDelay = undefined
        void refresh()
      })
    },
    stop() {
      isStopped = true
      stopDelay?.()
      stopLooking()
    },
  }
}
