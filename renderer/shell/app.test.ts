import { describe, expect, onTestFinished, test, vi } from 'vitest'
import type { Bot } from '#common/records/bot.ts'
import { findMainBot } from '#renderer/app/places.ts'
import { type AppState, createAppStore } from '#renderer/app/state.ts'
import { mergeBots } from '#renderer/conversations/bot-list.ts'
import { chatRefreshKind } from '#renderer/conversations/conversation-refresh.ts'
import { testBot as bot, sessionOf, startTestApp } from './app.test-support.ts'
import { affectedBots } from './follow-service.ts'

describe('a change of account', () => {
  test('leaves nothing of the former one, whatever it had set', () => {
    const { app } = startTestApp()
    app.session.acceptSession(sessionOf('ada'))
    const fresh = app.get()
    const marked = Object.fromEntries(Object.keys(fresh).map((key) => [key, `of ada: ${key}`]))
    app.set({ ...(marked as unknown as AppState), session: fresh.session })

    app.session.acceptSession(sessionOf('ben'))
    const { ready, bootError, bootBusy, sidebarWidth, detailsWidth, ...account } = app.get()
    const start = createAppStore(false).getState()
    expect({ ...start, ...account }).toEqual({ ...start, session: sessionOf('ben') })
    expect(
      [ready, bootError, bootBusy, sidebarWidth, detailsWidth].every((value) => `${value}`.startsWith('of')),
    ).toBe(true)
    expect(app.services.clearCaches).toHaveBeenCalledExactlyOnceWith('http://service:ada:')
  })

  test('drops the answer that the former account was waiting for', async () => {
    const { app, answers } = startTestApp()
    app.session.acceptSession(sessionOf('ada'))
    let answer = (_bots: Bot[]) => {}
    answers['GET /bots'] = () => new Promise((resolve) => (answer = resolve))
    const refreshed = app.botList.refresh()
    await vi.waitFor(() => expect(app.get().workspaceReady).toBe(true))
    app.session.acceptSession(sessionOf('ben'))
    answer([bot('secret')])
    await refreshed
    expect(app.get()).toMatchObject({ storedBots: [], workspaceReady: false })
  })

  test('a new token of the same user changes nothing else', () => {
    const { app } = startTestApp()
    app.session.acceptSession(sessionOf('ada'))
    app.set({ drafts: { penny: 'Hello' } })
    app.session.acceptSession(sessionOf('ada', 'newer'))
    expect(app.get()).toMatchObject({ drafts: { penny: 'Hello' }, session: { access_token: 'newer' } })
  })

  test('a sign-out that the service refuses is told, and the bots come back', async () => {
    const { app, answers } = startTestApp({
      services: { endSession: async () => Promise.reject(new Error('Failed to fetch')) },
    })
    answers['GET /bots'] = [bot('penny')]
    app.session.acceptSession(sessionOf('ada'))
    await app.botList.refresh()
    await app.session.signOut()
    expect(app.services.showError).toHaveBeenCalledWith('Connection lost. Please try again.')
    expect(app.get().storedBots).toHaveLength(1)
  })
})

describe('first-run checks', () => {
  test.each([
    { onboarding: { completed: false }, phone: false, expected: { meetingSetup: true, section: 'meetings' } },
    { onboarding: { completed: false }, phone: true, expected: { meetingSetup: true, section: 'meetings' } },
    { onboarding: {}, phone: false, expected: { meetingSetup: false, section: 'bots' } },
    {
      onboarding: { completed: true, step: 'complete' },
      phone: false,
      expected: { meetingSetup: false, section: 'meetings' },
    },
  ])('$onboarding (phone: $phone) opens $expected', async ({ onboarding, phone, expected }) => {
    const { app, answers } = startTestApp({ phone })
    answers['GET /meeting-onboarding'] = onboarding
    app.session.acceptSession(sessionOf('ada'))
    await app.botList.refresh()
    expect(app.get()).toMatchObject({ ...expected, workspaceReady: true, setupReady: true })
  })

  test('are repeated until they have completed once, also by partial refreshes', async () => {
    const { app, answers, requests } = startTestApp()
    app.session.acceptSession(sessionOf('ada'))
    answers['GET /account/provisioning'] = new Error('Out of order')
    await expect(app.botList.refresh()).rejects.toThrow('Out of order')
    expect(app.get().workspaceReady).toBe(false)
    answers['GET /account/provisioning'] = { status: 'ready' }
    await app.botList.refresh(['penny'])
    await app.botList.refresh(['penny'])
    expect(requests.filter((request) => request === 'POST /account/initialize')).toHaveLength(2)
  })

  test('a pending deletion ends the refresh', async () => {
    const { app, answers, requests } = startTestApp()
    answers['GET /account/deletion'] = { pending: true }
    app.session.acceptSession(sessionOf('ada'))
    await app.botList.refresh()
    expect(app.get()).toMatchObject({ deletionPending: true, workspaceReady: false })
    expect(requests).toEqual(['GET /account/deletion'])
  })
})

test('what could not be read is read again until it is there, and the failure is told once', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { app, answers } = startTestApp()
  answers['GET /meeting-onboarding'] = new Error('Out of order')
  app.session.acceptSession(sessionOf('ada'))
  app.botList.refresh().catch(app.fail)
  await vi.advanceTimersByTimeAsync(2_000)
  answers['GET /meeting-onboarding'] = {}
  answers['GET /bots'] = [bot('penny')]
  await vi.advanceTimersByTimeAsync(2_000)
  expect(app.get()).toMatchObject({ workspaceReady: true, selected: 'penny' })

  answers['GET /bots/penny/jobs'] = new Error('Out of order')
  const read = vi.fn(async () => [])
  app.conversation.openConversation('penny', read)
  await vi.advanceTimersByTimeAsync(2_000)
  answers['GET /bots/penny/jobs'] = [{ id: 'job' }]
  await vi.advanceTimersByTimeAsync(60_000)
  expect(app.get().jobs).toHaveLength(1)
  expect(read).toHaveBeenCalledTimes(3)
  expect(app.services.showError).toHaveBeenCalledTimes(2)
})

describe('the bot list', () => {
  test('folds what is asked for during a refresh into one follow-up', async () => {
    const { app, requests } = startTestApp()
    app.session.acceptSession(sessionOf('ada'))
    const running = app.botList.refresh()
    void app.botList.refresh(['a'])
    void app.botList.refresh(['b', 'a'])
    await running
    await vi.waitFor(() => expect(requests.at(-1)).toBe('GET /bots?ids=a,b'))
  })

  test('keeps the bot that was made and opened while an older list was on its way', async () => {
    const { app, answers } = startTestApp()
    app.session.acceptSession(sessionOf('ada'))
    answers['GET /bots'] = () => {
      app.botList.addBot(bot('new'))
      app.navigation.openBot('new')
      return [bot('penny')]
    }
    await app.botList.refresh()
    expect(app.get().selected).toBe('new')
    expect(app.get().storedBots.map(({ id }) => id)).toEqual(['penny', 'new'])
  })

  describe('from before a reload', () => {
    const lists: Record<string, Bot[]> = { ada: [bot('hidden', { hidden: true }), bot('penny'), bot('rex')] }
    const services = { readBotList: async (owner: string) => lists[owner] }

    /** Signs in to a service that passes the gates and keeps the list back. */
    async function waitForList(owner: string, selected: string | null = null) {
      const { app, answers } = startTestApp({ services })
      const list = Promise.withResolvers<Bot[]>()
      answers['GET /bots'] = () => list.promise
      app.session.acceptSession(sessionOf(owner))
      app.set({ selected })
      const refreshed = app.botList.refresh()
      expect(app.get().storedBots).toEqual([])
      const firstView = await new Promise<AppState>((resolve) =>
        app.store.subscribe((state) => state.workspaceReady && resolve(state)),
      )
      return { app, list, refreshed, firstView }
    }

    test.each([
      { opened: null, selected: 'penny', afterwards: 'rex' },
      { opened: 'new', selected: 'new', afterwards: 'new' },
    ])(
      'shows before the service answers, with $selected selected',
      async ({ opened, selected, afterwards }) => {
        const { app, list, refreshed, firstView } = await waitForList('ada', opened)
        expect(firstView).toMatchObject({ storedBots: lists.ada, botsLoaded: true, selected })
        const answer = [bot('rex'), bot('new')]
        list.resolve(answer)
        await refreshed
        expect(app.get()).toMatchObject({ storedBots: answer, selected: afterwards })
        expect(app.services.writeBotList).toHaveBeenCalledWith('ada', answer)
      },
    )

    test('shows to nobody else', async () => {
      const { app } = await waitForList('ben')
      expect(app.get()).toMatchObject({ storedBots: [], botsLoaded: false, selected: null })

      const late = Promise.withResolvers<Bot[]>()
      const { app: shared } = startTestApp({
        services: { readBotList: (owner) => (owner === 'ada' ? late.promise : Promise.resolve([])) },
      })
      shared.session.acceptSession(sessionOf('ada'))
      void shared.botList.refresh()
      await vi.waitFor(() => expect(shared.get().workspaceReady).toBe(true))
      shared.session.acceptSession(sessionOf('ben'))
      late.resolve([bot('penny')])
      await late.promise
      expect(shared.get().storedBots).toEqual([])
    })
  })

  test('puts refreshed bots in their place', () => {
    const bots = [
      bot('pinned', { pinned: true }),
      bot('a', { updated_at: '3' }),
      bot('gone'),
      bot('b', { updated_at: '1' }),
    ]
    const merged = mergeBots(
      bots,
      ['b', 'gone', 'pinned'],
      [bot('pinned', { pinned: true }), bot('b', { updated_at: '5' })],
    )
    expect(merged.map(({ id }) => id)).toEqual(['pinned', 'b', 'a'])
  })

  test('the main bot is the one so named, else the oldest that shows', () => {
    const bots = [
      bot('young', { created_at: '2' }),
      bot('old', { created_at: '1' }),
      bot('hidden', { name: 'Korvel', hidden: true }),
    ]
    expect(findMainBot(bots)?.id).toBe('old')
    expect(findMainBot([...bots, bot('named', { name: 'KORVEL', created_at: '9' })])?.id).toBe('named')
    expect(findMainBot([])).toBeUndefined()
  })
})

describe('the open conversation', () => {
  test('superseded answers change nothing; memory jobs are never listed', async () => {
    const { app, answers } = startTestApp()
    app.session.acceptSession(sessionOf('ada'))
    answers['GET /bots/a/runs'] = async () => {
      app.set({ selected: 'b' })
      await app.conversation.refreshBot('b')
      return [{ id: 'run of a' }]
    }
    answers['GET /bots/b/runs'] = [{ id: 'run of b' }]
    answers['GET /bots/b/jobs'] = [
      { id: '1', trigger: 'memory' },
      { id: '2', trigger: 'event' },
    ]
    app.set({ selected: 'a' })
    await app.conversation.refreshBot('a')
    expect(app.get()).toMatchObject({ runs: [{ id: 'run of b' }], jobs: [{ id: '2' }] })
  })

  test.each([
    { running: 'jobs', asked: ['chat'], follows: ['runs', 'jobs'] },
    { running: 'all', asked: ['chat'], follows: ['runs'] },
    { running: 'all', asked: ['chat', 'jobs'], follows: ['runs', 'jobs'] },
    { running: 'chat', asked: ['chat', 'chat'], follows: ['runs'] },
  ] as const)('$asked during a refresh of $running give one that reads $follows', async (given) => {
    const { app, requests } = startTestApp()
    app.session.acceptSession(sessionOf('ada'))
    app.set({ selected: 'a' })
    const running = app.conversation.refreshBot('a', given.running)
    for (const kind of given.asked) void app.conversation.refreshBot('a', kind)
    requests.length = 0
    await running
    expect(requests).toEqual(given.follows.map((part) => `GET /bots/a/${part}`))
  })

  test('live events ask for no more than they concern', () => {
    const event = (event_type: string, fields = {}) =>
      ({ event_type, operation: 'INSERT', bot_id: 'a', ...fields }) as never
    expect(chatRefreshKind([event('messages'), event('runs'), event('exchanges')])).toBe('chat')
    expect(chatRefreshKind([event('jobs')])).toBe('jobs')
    expect(chatRefreshKind([event('jobs'), event('runs')])).toBe('all')
    expect(chatRefreshKind(null)).toBe('all')
    expect(affectedBots([event('exchanges', { peer_bot_id: 'b' }), event('messages')])).toEqual(['a', 'b'])
    expect(affectedBots([event('bots', { operation: 'DELETE' })])).toBeNull()
    expect(affectedBots([event('messages', { bot_id: null })])).toBeNull()
  })
})
