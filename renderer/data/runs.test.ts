import { expect, it, vi } from 'vitest'
import type { AcceptedChat } from '#common/records/run.ts'
import {
  acceptedChat,
  listedRun,
  nativeRunList,
  reconcileChat,
  registerChatSubmission,
  rememberChat,
  submitChat,
  watchAcceptedChat,
} from './runs.ts'

const answering = (status: number, body: unknown) => {
  const fetch = vi.fn(async (_url: RequestInfo | URL, _init?: RequestInit) => Response.json(body, { status }))
  return { fetch, transport: () => ({ base: 'http://runtime', fetch }) }
}
const run = (id: string): AcceptedChat => ({ run_id: id, thread_id: `t${id}`, native_run_id: `n${id}` })

it('submits a message and remembers its run', async () => {
  const { fetch, transport } = answering(200, run('1'))
  const order: string[] = []
  fetch.mockImplementationOnce(async () => {
    order.push('sent')
    return Response.json(run('1'))
  })
  await submitChat('ada', 'a/b', { content: 'Hi' }, transport, async () => void order.push('noted'))
  expect(order).toEqual(['noted', 'sent'])
  expect(fetch.mock.lastCall?.[0]).toBe('http://runtime/v2/bots/a%2Fb/messages')
  expect(acceptedChat('ada', '1')).toEqual({ ...run('1'), bot_id: 'a/b' })
  expect(acceptedChat('bob', '1')).toBeUndefined()

  const noted = submitChat('ada', 'b', {}, transport, () => Promise.reject(new Error('Disk is full')))
  await expect(noted).rejects.toThrow('Disk is full')
  expect(fetch).toHaveBeenCalledOnce()
})

it.each([
  [404, { detail: 'No such bot' }, 'No such bot', true],
  [429, {}, 'Message submission failed', true],
  [409, { detail: { uncertain: true } }, 'Message submission failed', false],
  [408, { detail: 'Too slow' }, 'Too slow', false],
  [503, { detail: 'Busy' }, 'Busy', false],
])('reads the refusal %d %j', async (status, body, message, definitelyRejected) => {
  const refused = submitChat('ada', 'b', {}, answering(status, body).transport)
  await expect(refused).rejects.toMatchObject({ message, status, definitelyRejected })
})

it.each([
  [{}, false],
  [null, false],
  [{ accepted: false }, true],
])('counts a message as sent only if the answer says so, unlike %j', async (answer, definitelyRejected) => {
  const sent = submitChat('ada', 'b', {}, answering(200, answer).transport)
  await expect(sent).rejects.toMatchObject({ message: 'Submission was not confirmed', definitelyRejected })
})

it('begins to send only when the message can leave', async () => {
  const { fetch, transport } = answering(200, run('1'))
  const ready = () => Promise.reject(new Error('No token'))
  const noted = vi.fn(async () => {})
  const sent = submitChat('ada', 'b', {}, () => ({ ...transport(), ready }), noted)
  await expect(sent).rejects.toThrow('No token')
  expect(noted).not.toHaveBeenCalled()
  expect(fetch).not.toHaveBeenCalled()
})

it('tells whether the runtime has a message', async () => {
  expect(await reconcileChat('ada', 'b', '1', answering(200, { accepted: false }).transport)).toBeNull()
  const known = { accepted: true, ...run('known') }
  expect(await reconcileChat('ada', 'b', '1', answering(200, known).transport)).toEqual(known)
  await expect(reconcileChat('ada', 'b', '1', answering(500, {}).transport)).rejects.toMatchObject({
    status: 500,
  })
})

it('lets the newest run stream of a conversation send its messages', async () => {
  const { fetch, transport } = answering(200, run('1'))
  const [older, newer] = [vi.fn(async () => run('older')), vi.fn(async () => run('newer'))]
  const leave = registerChatSubmission('ada', 'b', older)
  const leaveNewer = registerChatSubmission('ada', 'b', newer)
  leave()
  expect(await submitChat('ada', 'b', {}, transport)).toEqual(run('newer'))
  leaveNewer()
  expect(await submitChat('ada', 'b', {}, transport)).toEqual(run('1'))
  expect(older).not.toHaveBeenCalled()
  expect(fetch).toHaveBeenCalledOnce()
})

it('lists runs newest first and tells them apart from messages just accepted', async () => {
  const row = (id: string, created_at: string, status: string) => ({
    id,
    agent_thread_id: `t${id}`,
    agent_run_id: `n${id}`,
    created_at,
    status,
  })
  const rows = [row('old', '2026-01-01', 'completed'), row('new', '2026-01-03', 'running')]
  const told = vi.fn()
  const stop = watchAcceptedChat((_owner, _bot, answer) => told(answer.run_id, listedRun(answer)?.status))
  const runs = await nativeRunList('ada', 'b', answering(200, rows).transport)
  rememberChat('ada', 'b', run('sent'))
  expect(told).not.toHaveBeenCalledWith('sent', undefined)
  await Promise.resolve()
  stop()
  expect(runs.map(({ id }) => id)).toEqual(['new', 'old'])
  expect(told.mock.calls).toEqual([
    ['old', 'completed'],
    ['new', 'running'],
    ['sent', undefined],
  ])
})

it('remembers the newest 128 runs', () => {
  for (let number = 0; number < 129; number += 1) {
    rememberChat('eve', 'b', run(`${number}`))
    rememberChat('eve', 'b', run('0'))
  }
  expect(acceptedChat('eve', '128')).toBeDefined()
  expect(acceptedChat('eve', '1')).toBeUndefined()
})
