/*
 * Runs live meetings against a played service and checks what becomes of questions, answers,
 * attachments and the kept transcript. Most tests start a meeting, let it play until something has
 * been said, script an odd answer or a lost connection, and then compare the meeting's state with
 * what the service received or stored. A question's request id ties its repeats together, so
 * several tests turn on using the same id again or a new one.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { playLiveMeetings, startLive } from './played-live-meeting.test-support.ts'

/**
 * An attachment's id, which also serves as request or bot id where the value doesn't matter.
 */
const file = crypto.randomUUID()
/**
 * Six bytes, the size expected of the uploaded file below.
 */
const bytes = new TextEncoder().encode('Agenda')

test('a question brings what its bot has not read yet, the same after a failure', async () => {
  const { meeting, play, service } = await startLive()
  // The transcript texts sent along with questions, in the order of the requests, including those
  // that were refused.
  const contexts = () =>
    service
      .requests()
      .filter(({ path }) => path.endsWith('live-question'))
      .map(({ body }) => Object(body).transcript_snapshot.text as string)
  await play(6, meeting)

  const first = crypto.randomUUID()
  service.next('POST /recordings/:id/live-question', { status: 503, body: { detail: 'Busy. Try again.' } })
  await expect(meeting.question('When do we launch?', first)).rejects.toThrow('Busy. Try again.')
  // A question that the service has refused is taken out of the chat again.
  expect(meeting.state.messages).toEqual([])
  // More is said before the repeat, so a snapshot made anew would differ from the first one.
  await play(6, meeting)
  // Not awaited yet: the question and the working state must show before the service has answered.
  const asked = meeting.question('When do we launch?', first)
  expect(meeting.state).toMatchObject({ working: true, activity: 'Preparing reply' })
  expect(meeting.state.messages).toMatchObject([{ id: `user:${first}`, content: 'When do we launch?' }])
  await asked
  await play(1, meeting)
  await meeting.question('And now?', crypto.randomUUID())
  await play(2, meeting)

  const [failed, repeated, next] = contexts()
  expect(failed).toContain('0.00s | source_hint=unknown] Speaker 1: Good morning')
  // The snapshot stays tied to its request id until the service has accepted the question, so the
  // repeat is identical to the letter.
  expect(repeated).toBe(failed)
  expect(next).toContain('What keeps the third one from starting?')
  // The accepted question has brought this part already, so the next one starts after it.
  expect(next).not.toContain('Good morning everyone, shall we start')
  expect(meeting.state.messages).toMatchObject([
    { id: `user:${first}` },
    { role: 'assistant' },
    { content: 'And now?' },
    { role: 'assistant' },
  ])
  expect(meeting.state).toMatchObject({ working: false, activity: '' })
})

test('a question whose answer got lost stays, and is only asked once', async () => {
  const { meeting, play, lose, account } = await startLive()
  await play(6, meeting)
  const request = crypto.randomUUID()
  // The question reaches the service and just its answer is lost, so the meeting can't tell
  // whether it was asked.
  lose('/live-question', 'answer')
  // The expectation is attached before time moves on, so that the rejection finds a handler when
  // it comes.
  const lost = expect(meeting.question('Who writes to them?', request)).rejects.toThrow('does not answer')
  await play(21, meeting)
  await lost
  // Unlike a refused question, this one stays in the chat, and its answer is found although asking
  // threw.
  expect(meeting.state.messages).toMatchObject([{ id: `user:${request}` }, { role: 'assistant' }])
  await meeting.question('Who writes to them?', request)
  await play(1, meeting)
  const saved = account.messages.get(meeting.botId ?? '')?.filter(({ role }) => role === 'user')
  // The repeat with the same request id has not been stored as a second question.
  expect(saved).toHaveLength(1)
})

test('an answer is found also without news of it', async () => {
  const { meeting, play, line, service } = await startLive()
  await play(3, meeting)
  // The feed tells of no change from here on, so the answer has to be found by reading the chat
  // again.
  line.hasNoNews = true
  // The bot is still at work when the chat is first read.
  const running = { messages: [], runs: [{ id: crypto.randomUUID(), status: 'running' }] }
  service.next('GET /recordings/:id/live-chat', { body: running })
  await meeting.question('Who writes to them?', crypto.randomUUID())
  await play(1, meeting)
  expect(meeting.state).toMatchObject({ working: true, replies: [] })
  await play(11, meeting)
  expect(meeting.state).toMatchObject({ working: false, replies: [{ role: 'assistant' }] })
})

test('an answer is shown also where the service names no runs beside it', async () => {
  const { meeting, play, service } = await startLive()
  await play(6, meeting)
  // The scripted chat has messages but no list of runs. The answer alone must end the working
  // state.
  const answer = { id: crypto.randomUUID(), role: 'assistant', content: 'Tom does.', attachments: [] }
  service.next('GET /recordings/:id/live-chat', { body: { messages: [answer] } }, 20)
  await meeting.question('Who writes to them?', crypto.randomUUID())
  await play(2, meeting)
  expect(meeting.state).toMatchObject({ working: false, replies: [answer] })
})

test('what isn’t the service’s own answer takes nothing from the chat, and has no words for the user', async () => {
  const { meeting, play, line, service } = await startLive()
  await play(6, meeting)
  const ask = () => meeting.question('Who writes to them?', crypto.randomUUID())
  await ask()
  await play(1, meeting)
  line.hasNoNews = true
  // An answer without messages must not be read as an empty chat: the earlier question and its
  // reply are still expected below.
  service.next('GET /recordings/:id/live-chat', { body: {} })
  await ask()
  await play(1, meeting)
  expect(meeting.state.messages).toMatchObject([{ role: 'user' }, { role: 'assistant' }, { role: 'user' }])
  // A web page in place of the service's answer gives the general message, and none of its text
  // reaches the user.
  service.next('POST /recordings/:id/live-question', { body: '<html>Sign in</html>' })
  await expect(ask()).rejects.toThrow('The meeting service does not answer.')
})

test('answers that were seen leave nothing unread, but hide nothing else that the bot has written', async () => {
  const { meeting, play, account, service } = await startLive()
  const bot = account.bots.find(({ id }) => id === meeting.botId)
  // Asks, lets the answer arrive, marks it as seen, and gives the number of messages the service
  // still counts as unread.
  async function askAndRead() {
    await meeting.question('Who writes to them?', crypto.randomUUID())
    await play(1, meeting)
    meeting.answersAreSeen()
    await play(1, meeting)
    return bot?.unread
  }
  await play(6, meeting)
  const report = { id: 'report', role: 'assistant', kind: 'text', content: 'Ready.', data: {} } as const
  account.messages.set(meeting.botId ?? '', [{ ...report, created_at: '2026-05-04T09:00:00.000Z' }])
  Object.assign(bot ?? {}, { unread: 1 })
  // The earlier report and the new answer make 2. Marking the conversation as read would hide the
  // report too, so nothing is marked.
  expect(await askAndRead()).toBe(2)
  // Its user opens the conversation.
  Object.assign(bot ?? {}, { unread: 0 })
  // Now the answer was the one unread message, and seeing it brings the count back to 0.
  expect(await askAndRead()).toBe(0)
  service.next('POST /bots/:bot/read', { status: 503 })
  // The service refuses the marking, so the answer still counts. The marking is repeated without
  // another call, and the count is 0 a little later.
  expect(await askAndRead()).toBe(1)
  await play(2, meeting)
  expect(bot?.unread).toBe(0)
})

test('files are uploaded once each, and only asked about when they have arrived', async () => {
  const { meeting, play, service } = await startLive()
  await play(3, meeting)
  await expect(meeting.question('', crypto.randomUUID(), [file])).rejects.toThrow('Wait for attachments')
  service.next('POST /v2/bots/:bot/attachments/:id', { status: 401 })
  const upload = () => meeting.uploadAttachment(file, 'Agenda.txt', 'text/plain', bytes)
  // Two uploads at the same time share one result, and a later one gets that very object again.
  const [one, other] = await Promise.all([upload(), upload()])
  expect(one).toMatchObject({ name: 'Agenda.txt', size: 6, upload_status: 'ready' })
  expect(other).toBe(one)
  expect(await upload()).toBe(one)
  // Three calls make two requests: the one refused with 401 and its repeat.
  expect(service.requests().filter(({ path }) => path.includes('/attachments/'))).toHaveLength(2)

  // A blank question is allowed because a file goes with it, and is given a text of its own.
  await meeting.question(' ', crypto.randomUUID(), [file])
  await play(1, meeting)
  expect(meeting.state.messages?.[0]).toMatchObject({
    content: 'Attached files',
    attachments: [{ name: 'Agenda.txt' }],
  })
})

test('what cannot be asked or sent says why', async () => {
  const { create } = await playLiveMeetings()
  // Never started, so its status is still connecting and its error is empty, which leads to the
  // general message.
  const early = create()
  const ask = (ids?: string[]) => early.question('Hello?', crypto.randomUUID(), ids)
  await expect(ask()).rejects.toThrow('Transcription is not ready')
  // The attachments are checked before the status, so this meeting gives a different reason here.
  await expect(ask(Array(101).fill(file))).rejects.toThrow('Too many attachments')
  await expect(early.uploadAttachment(file, 'a', '', bytes)).rejects.toThrow('Meeting chat unavailable')
  await expect(early.snapshotForChat(file, file)).rejects.toThrow('Live meeting unavailable')

  // This one is connected, but no sound has been played to it.
  const { meeting } = await startLive()
  await expect(meeting.question('Hello?', file)).rejects.toThrow('Live audio has not arrived yet.')
  // One byte more than 25 MB, counted as 26,214,400 bytes.
  const large = new Uint8Array(25 * 1024 * 1024 + 1)
  await expect(meeting.uploadAttachment(file, 'a', '', large)).rejects.toThrow('25 MB or smaller')
})

test('the transcript is deleted when the service has it all and no question may be repeated', async () => {
  const { meeting, play, service, id, directory, account } = await startLive()
  const journal = join(directory, 'live-transcript.jsonl')
  await play(6, meeting)
  const request = crypto.randomUUID()
  // Leaves a question open that the transcript must be kept for.
  await meeting.snapshotForChat(request, 'another-bot')
  // Finishing waits for the relay, which needs the play to go on, so both run together.
  await Promise.all([meeting.finish(), play(2)])
  const [stored] = account.documents.get('/meetings') as { status: string }[]
  Object.assign(stored ?? {}, { status: 'ready' })
  // The news makes the meeting ask for the recording again, and it now finds it ready.
  service.world.announce(account.user.id, { type: 'recordings', entity: id })
  await play(1)
  // The service is done, but the open question still holds the journal. Acknowledging it removes
  // the last reason to keep the file.
  expect(existsSync(journal)).toBe(true)
  await meeting.acknowledgeChat(request)
  expect(existsSync(journal)).toBe(false)
})
