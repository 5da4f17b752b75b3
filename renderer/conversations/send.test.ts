/*
 * Checks how a composed message leaves the composer, in a workspace whose outbox is replaced by a
 * recorder. `startWriting` builds that workspace, and its `write` puts a text into a draft and
 * sends it. The tests then compare the recorded attempts, the state left behind and the errors
 * shown. They go through a message to one bot, dictation, a message to several, a question about a
 * running meeting and an answer to a question. Much turns on request ids: a repeat after a refusal
 * keeps its id, while the same words sent after a success get a new one.
 */
import { toast } from 'sonner'
import { describe, expect, test, vi } from 'vitest'
import type { ChatMessage } from '#common/records/chat-message.ts'
import type { Surroundings } from '#renderer/app/app.ts'
import type { MessageBody, OutboxEntry } from '#renderer/data/outbox.ts'
import { testBot as bot, startWorkspace } from '#renderer/workspace.test-support.ts'
import type { Services } from './conversations.ts'

const reply = { id: 'asked before', content: 'Which train?' } as ChatMessage
/**
 * `gone` is hidden, so a message that mentions it fails the check that every recipient has `hidden
 * === false`.
 */
const bots = [
  bot('ada', { created_at: '1' }),
  bot('ben', { created_at: '2' }),
  bot('cleo', { created_at: '3' }),
  bot('gone', { hidden: true }),
]

type Change = Parameters<ReturnType<typeof startWorkspace>['set']>[0]

/** The conversations with an outbox that refuses messages to the given bots. */
function startWriting(
  change: Change = {},
  services: Partial<Services> = {},
  desktop?: Surroundings['desktop'],
) {
  // Looked up at each attempt, so a test can refuse a bot first and clear the set before the
  // repeat.
  const refused = new Set<string>()
  // Holds attempts, not deliveries: an entry is added before the refusal is thrown, so a refused
  // message and its repeat stand next to each other.
  const outbox: { bot: string | undefined; id: string | undefined; body: Record<string, unknown> }[] = []
  const started = startWorkspace({
    desktop,
    services: {
      async enqueueMessage(path, body) {
        // `/bots/ada/messages` splits into an empty part, `bots`, `ada` and `messages`; index 2 is
        // the recipient.
        const recipient = path.split('/')[2] ?? ''
        outbox.push({ bot: recipient, id: body.request_id, body })
        if (refused.has(recipient)) throw new Error('Storage is full')
        return {} as never
      },
      ...services,
    },
  })
  const { conversations, set } = started
  const { sending, setDraft } = conversations
  // `change` is spread last so that a test can replace the bots or the selection.
  set({ bots, selected: 'ada', ...change })
  // `send` picks the draft by the current place, not by this key. A test that writes from a
  // library section has to pass `library`, or its text lies in a draft that isn't sent.
  const write = async (text: string, key = 'ada') => {
    setDraft(key, text)
    await sending.send()
  }
  return { ...started, outbox, refused, sending, write }
}

describe('a message to one bot', () => {
  // The id hangs on a signature of content, answered message and file ids. Changing the text or
  // the reply therefore makes a new message, and only an identical repeat keeps the id.
  test.each([
    { change: 'nothing', again: {}, text: 'Hello', keepsId: true },
    { change: 'the text', again: {}, text: 'Hello!', keepsId: false },
    { change: 'the reply', again: { reply }, text: 'Hello', keepsId: false },
  ])('sent again after a refusal with $change changed', async ({ again, text, keepsId }) => {
    const { get, outbox, refused, set, showError, write } = startWriting()
    refused.add('ada')
    await write('Hello')
    expect(showError).toHaveBeenCalledWith('Message didn’t send. Please try again.')
    expect(get()).toMatchObject({ drafts: { ada: 'Hello' }, typingSubmission: null, sending: false })

    refused.clear()
    set(again)
    await write(text)
    expect(outbox[0]?.id === outbox[1]?.id).toBe(keepsId)
    expect(get()).toMatchObject({ drafts: { ada: '' }, typingSubmission: { id: outbox[1]?.id } })
    // The id is settled before the message is stored and restored only after a refusal, so after a
    // success nothing ties these words to the earlier id.
    await write(text)
    expect(outbox[2]?.id, 'once it is stored, the same words are a new message').not.toBe(outbox[1]?.id)
  })

  test.each([
    { where: 'is still there', selected: 'ada', chosen: null, expected: reply },
    { where: 'replies to something else by now', selected: 'ada', chosen: { ...reply, id: 'other' } },
    { where: 'has gone to another bot', selected: 'ben', chosen: null },
  ])('comes back under its own draft when the user $where', async ({ selected, chosen, expected }) => {
    // Filled in when the promise is made. `send` reaches the outbox without awaiting anything, so
    // the real `reject` is here as soon as `write` has returned.
    let refuse = (_error: Error) => {}
    const { get, set, write } = startWriting(
      { reply },
      { enqueueMessage: () => new Promise((_, reject) => (refuse = reject)) },
    )
    const sent = write('First')
    // Plays the user who goes on while the message is under way. Sending has already emptied the
    // draft and the reply, so whatever is set here is newer than the message.
    set({ selected, reply: chosen, drafts: { ada: 'Second', ben: 'To Ben' } })
    refuse(new Error('Storage is full'))
    await sent
    // The refused text goes above the newer one, under the key it was written with. Ben's draft
    // stays as it is even when Ben is the one selected.
    expect(get().drafts).toEqual({ ada: 'First\nSecond', ben: 'To Ben' })
    // The old reply returns only if its bot is still selected and no other reply was chosen;
    // otherwise the user's later choice stands.
    expect(get().reply).toEqual(expected ?? chosen)
  })

  test('goes out while the device is still taking the ones before, also with the same words', async () => {
    const taking = Promise.withResolvers<unknown>()
    const enqueueMessage = vi.fn((_path: string, _body: MessageBody) => taking.promise)
    const { get, write } = startWriting({}, { enqueueMessage })
    // None of the writes is awaited. Each runs up to its outbox call before the next begins, so
    // all three are pending together. The two with `No` still differ in id, because an id is
    // settled at once and not when the device has taken the message.
    const sent = ['Wait', 'No', 'No'].map((text) => write(text))
    const bodies = enqueueMessage.mock.calls.map(([, body]) => body)
    expect(bodies.map(({ content }) => content)).toEqual(['Wait', 'No', 'No'])
    expect(new Set(bodies.map(({ request_id }) => request_id)).size).toBe(3)
    taking.resolve({})
    await Promise.all(sent)
    expect(get().drafts.ada).toBe('')
  })

  test('that fails after its writer has left is told to nobody', async () => {
    let refuse = (_error: Error) => {}
    const { end, showError, write } = startWriting(
      {},
      { enqueueMessage: () => new Promise((_, reject) => (refuse = reject)) },
    )
    const sent = write('Secret')
    // Ends the account before the refusal arrives. Sending looks at the account's signal once the
    // outcomes are in, and stops there before any error is shown.
    end()
    refuse(new Error('Account changed'))
    await sent
    expect(showError).not.toHaveBeenCalled()
  })

  // `follow` compares the start of typing with the time the message was sent, which is now. A
  // start in 2999 is later and ends the waiting; one in 2000 belongs to something earlier and
  // leaves it.
  test.each([
    { name: 'the bot begins to answer', typingSince: '2999-01-01T00:00:00Z', awaited: false },
    { name: 'the bot still writes of before', typingSince: '2000-01-01T00:00:00Z', awaited: true },
  ])('is awaiting its answer when $name: $awaited', async ({ typingSince, awaited }) => {
    const { get, sending, write } = startWriting()
    await write('Hello')
    sending.follow(typingSince)
    expect(get().typingSubmission !== null).toBe(awaited)
  })

  test('comes back with its files, unless the conversation keeps it', async () => {
    // Stands for the conversation's list of messages. It is empty for the first refusal, so text
    // and files return to the composer.
    const kept: OutboxEntry[] = []
    const { conversations, get, outbox, refused, sending, write } = startWriting(
      {},
      { outbox: { getSnapshot: () => kept, discard: vi.fn(), showWhile: vi.fn() } },
    )
    const { add, filesOf } = conversations.attachments
    refused.add('ada')
    add('ada', [new File(['plan'], 'plan.txt')])
    await write('Read this')
    expect(get().drafts.ada).toBe('Read this')
    expect(filesOf('ada')).toMatchObject([{ name: 'plan.txt', size: 4 }])

    conversations.setDraft('ada', '')
    const sent = sending.send()
    const { id = '', body } = outbox[1] ?? {}
    const entry = { id, path: '/bots/ada/messages', body, state: 'refused' } as OutboxEntry
    // Has to happen before `sent` is awaited: when the outcome arrives, the message is already
    // listed with its files, and so nothing is put back into the draft.
    kept.push(entry)
    await sent
    expect([get().drafts.ada, filesOf('ada')]).toEqual(['', []])
    // A refused entry for Ada holds up later messages to her. `send` returns early, the outbox
    // stays at two attempts and `Another` remains in the draft.
    await write('Another')
    expect(outbox, 'the kept one comes first').toHaveLength(2)

    sending.takeBack(entry, reply)
    // The message went out without words, so its content is the filler `Attached files`. Taking it
    // back drops the filler and leaves just what was typed since.
    expect(get()).toMatchObject({ drafts: { ada: 'Another' }, reply })
    expect(filesOf('ada')).toMatchObject([{ name: 'plan.txt', size: 4 }])
  })
})

describe('dictated words', () => {
  // Mentions the hidden bot, which makes `send` give up before it empties the draft.
  const gone = '[gone](bot:gone)'

  test.each([
    { outcome: 'go out with the draft', draft: 'Hello ', isToSend: true, sent: ['Hello Ada'], left: '' },
    { outcome: 'join the draft', draft: 'Hello ', isToSend: false, sent: [], left: 'Hello Ada' },
    { outcome: 'stay when they can’t go', draft: gone, isToSend: true, sent: [], left: `${gone} Ada` },
  ])('$outcome', async ({ draft, isToSend, sent, left }) => {
    const { get, outbox, sending } = startWriting({ drafts: { ada: draft } })
    // The draft is trimmed before the words are joined with one space: `Hello ` and `Ada` become
    // `Hello Ada`.
    await sending.takeDictation('ada', 'Ada', isToSend, sending.desk())
    expect(outbox.map(({ body }) => body.content)).toEqual(sent)
    expect(get().drafts.ada).toBe(left)
  })

  test.each([
    { to: 'another bot', place: { selected: 'ben' } },
    { to: 'the meetings', place: { section: 'meetings' } },
  ] as const)('go out as they were meant when their user has gone on to $to', async ({ place }) => {
    const drafts = { ada: 'Hello', ben: 'Half a', library: 'Half a' }
    const { get, outbox, sending, set } = startWriting({ drafts, reply })
    // Must be taken before the user moves on. It fixes the place and the reply, so the words still
    // join Ada's draft and answer the first question.
    const finishedAt = sending.desk()
    const other = { ...reply, id: 'asked later' }
    set({ ...place, reply: other })
    await sending.takeDictation('ada', 'Ada', true, finishedAt)
    expect(outbox).toMatchObject([{ bot: 'ada', body: { content: 'Hello Ada', reply_to: reply.id } }])
    // Only Ada's draft is emptied. The reply chosen later stays, because sending clears the reply
    // only if it is still the one that was sent.
    expect(get()).toMatchObject({ drafts: { ...drafts, ada: '' }, reply: other })
  })
})

describe('a message to several', () => {
  const mention = (id: string) => `[${id}](bot:${id})`
  // Brackets and line breaks in a title would break the link, so each becomes a space. That gives
  // two spaces on either side of `draft` in the link below.
  const activeMeeting = { kind: 'meeting' as const, id: 'm', title: 'Plan [draft]\nof May', source: 'zoom' }
  const link = '[Plan  draft  of May](meeting:m)'
  const referenceGroup = { kind: 'meetings' as const, ids: ['m', 'n'] }

  // In a chat the selected bot comes first and mentions are added without doubles: Ben and Ada,
  // written in Ada's chat, give `ada`, `ben`. In the library mentions replace the main bot, so
  // only Cleo gets hers though Ben is selected. A link already in the text isn't added again.
  test.each([
    { from: { section: 'bots' }, text: `Hi ${mention('ben')} ${mention('ada')}`, to: ['ada', 'ben'] },
    { from: { section: 'meetings' }, text: 'Hi', to: ['ada'] },
    { from: { section: 'meetings', selected: 'ben' }, text: `Hi ${mention('cleo')}`, to: ['cleo'] },
    { from: { section: 'meetings', activeMeeting }, text: 'Hi', to: ['ada'], content: `Hi\n\n${link}` },
    { from: { section: 'meetings', activeMeeting }, text: `Hi ${link}`, to: ['ada'], content: `Hi ${link}` },
    { from: { referenceGroup }, text: 'Hi', to: ['ada'], content: 'Hi\n\n[2 meetings](meetings:m,n)' },
    { from: { section: 'bots' }, text: `Hi ${mention('gone')}`, to: [] },
  ] as const)('"$text" from $from goes to $to', async ({ from, text, to, ...rest }) => {
    const { get, outbox, showError, write } = startWriting({ ...(from as Change), reply })
    const isChat = 'section' in from && from.section === 'bots'
    await write(text, isChat ? 'ada' : 'library')
    expect(outbox.map(({ bot: recipient }) => recipient)).toEqual(to)
    for (const { bot: recipient, body } of outbox) {
      expect(body.content).toBe('content' in rest ? rest.content : text)
      // Only the copy for the chat's own bot carries the reply; mentioned bots and library
      // messages go without it.
      expect(body.reply_to).toBe(isChat && recipient === 'ada' ? reply.id : undefined)
    }
    if (!to.length) {
      expect(showError).toHaveBeenCalledWith('A mentioned bot is no longer available.')
      expect(get().drafts.ada).toBe(text)
    }
  })

  test('that some have not got is sent again as the same message to all', async () => {
    const { get, outbox, refused, sending, showError, showSuccess, write } = startWriting({
      referenceGroup,
      section: 'meetings',
    })
    // `takeBackToast` is given the text of the refusal. Raising a real toast with that text as its
    // id lets the end of the test see that it has gone.
    showError.mockImplementation((text) => toast.error(text, { id: text }))
    refused.add('cleo')
    await write(`Hi ${mention('ada')} ${mention('ben')} ${mention('cleo')}`, 'library')
    expect(showSuccess).toHaveBeenCalledWith('Message sent to ada, ben')
    expect(showError).toHaveBeenCalledWith('Could not send to cleo. Retry your message.')

    refused.clear()
    // Sends the draft as it came back, with the group's link already in it. Contents and ids match
    // the first round for all three, so Ada and Ben don't count it twice.
    await sending.send()
    const [first, again] = [outbox.slice(0, 3), outbox.slice(3)]
    expect(again).toEqual(first)
    expect(get().drafts.library).toBe('')
    await write(again[0]?.body.content as string, 'library')
    expect(outbox.slice(6).some(({ id }) => first.some((sent) => sent.id === id))).toBe(false)
    await expect.poll(() => toast.getToasts()).toEqual([])
  })

  test('takes its files to each of them', async () => {
    const { conversations, outbox, showSuccess, write } = startWriting({ section: 'meetings' })
    conversations.attachments.add('ada', [new File(['plan'], 'plan.txt')], 'library')
    await write(`Hi ${mention('ada')} ${mention('ben')} ${mention('cleo')}`, 'library')
    expect(showSuccess).toHaveBeenCalledExactlyOnceWith('Message sent to ada, ben, cleo')
    const files = outbox.map(({ body }) => (body.attachments as { name: string; path: string }[])[0])
    expect(files.map((file) => file?.name)).toEqual(['plan.txt', 'plan.txt', 'plan.txt'])
    expect(new Set(files.map((file) => file?.path)).size, 'no bot can open the upload of another').toBe(3)
  })

  test('has its files also for somebody else than they were attached for', async () => {
    const { conversations, outbox, write } = startWriting({ section: 'meetings' })
    const { add, filesOf } = conversations.attachments
    add('ben', [new File(['plan'], 'plan.txt')], 'library')
    // Read before sending, which clears the attachments. The file was added for Ben but goes to
    // Ada, so its path must not be the one of Ben's upload.
    const path = expect.not.stringContaining(filesOf('library')[0]?.id ?? '')
    await write('Hi', 'library')
    expect(outbox).toMatchObject([{ bot: 'ada', body: { attachments: [{ name: 'plan.txt', path }] } }])
  })
})

describe('a question about the meeting in progress', () => {
  // Belongs to the selected bot. Together with a desktop that offers `liveMeetingSnapshot`, this
  // turns `send` from the outbox to the live question.
  const liveSelection = {
    bot: 'ada',
    reference: { kind: 'meeting' as const, id: 'live', title: 'Standup', source: 'zoom' },
  }
  const path = 'POST /recordings/live/live-question'

  function startAsking() {
    const liveMeetingSnapshot = vi.fn(async () => ({ version: 1, text: 'Ada: Hello' }))
    const recordingState = vi.fn(async () => ({ live: { id: 'live' } }))
    const desktop = { liveMeetingSnapshot, recordingState } as unknown as Surroundings['desktop']
    return { liveMeetingSnapshot, recordingState, ...startWriting({ liveSelection }, {}, desktop) }
  }

  test('takes along the transcript and its files, and is acknowledged once accepted', async () => {
    const { answers, conversations, get, liveMeetingSnapshot, outbox, write } = startAsking()
    const asked = vi.fn()
    answers[path] = asked
    conversations.attachments.add('ada', [new File(['plan'], 'plan.txt')])
    // Blank text is enough here because a file is attached; with neither, `send` would return
    // without doing anything.
    await write(' ')
    expect(asked).toHaveBeenCalledExactlyOnceWith(
      expect.objectContaining({
        content: 'Attached files',
        bot_id: 'ada',
        meeting_platform: 'zoom',
        attachments: [expect.objectContaining({ name: 'plan.txt' })],
        transcript_snapshot: { version: 1, text: 'Ada: Hello' },
      }),
    )
    expect(liveMeetingSnapshot).toHaveBeenLastCalledWith(expect.objectContaining({ ack: true }))
    expect(conversations.attachments.filesOf('ada')).toEqual([])
    expect(get()).toMatchObject({ liveSelection: null, sending: false })
    expect(outbox).toEqual([])
  })

  test('comes back with its meeting when the service refuses it, and is the same question again', async () => {
    const { answers, get, liveMeetingSnapshot, sending, showError, write } = startAsking()
    answers[path] = new Error('The meeting is over.')
    await write('Who is late?')
    expect(showError).toHaveBeenCalledWith('The meeting is over.')
    expect(get()).toMatchObject({
      liveSelection,
      drafts: { ada: 'Who is late?' },
      sending: false,
    })
    await sending.send()
    const [first, again] = liveMeetingSnapshot.mock.calls as unknown as unknown[][]
    expect(again).toEqual(first)
  })

  test('lets go of a meeting that is over, so that the text can be sent without it', async () => {
    const { get, liveMeetingSnapshot, outbox, recordingState, sending, write } = startAsking()
    // The recording still names `live` at this point, so the failed snapshot alone doesn't drop
    // the meeting. Only when the state names `next` is the selection let go, with the text kept,
    // and the third attempt goes through the outbox.
    liveMeetingSnapshot.mockRejectedValue(new Error('Live meeting unavailable'))
    await write('Who is late?')
    expect(get()).toMatchObject({ liveSelection })
    recordingState.mockResolvedValue({ live: { id: 'next' } })
    await sending.send()
    expect(get()).toMatchObject({ liveSelection: null, drafts: { ada: 'Who is late?' } })
    await sending.send()
    expect(outbox).toMatchObject([{ body: { content: 'Who is late?' } }])
  })
})

describe('an answer to a question', () => {
  const question = { ...reply, kind: 'question' } as ChatMessage

  test('keeps its id until it is stored, and waits for what is being sent', async () => {
    const { outbox, refused, sending } = startWriting()
    refused.add('ada')
    expect(await sending.answerQuestion(question, 'The early one')).toBe(false)
    refused.clear()
    // Not awaited on purpose: `sending` is set at once, so the other answer is turned away before
    // it reaches the outbox. The two recorded attempts are the refused one and its repeat.
    const answered = sending.answerQuestion(question, 'The early one')
    expect(await sending.answerQuestion(question, 'The late one')).toBe(false)
    expect(await answered).toBe(true)
    expect(outbox).toHaveLength(2)
    expect(outbox[1]).toEqual(outbox[0])
    expect(outbox[0]?.body).toMatchObject({ content: 'The early one', reply_to: question.id })
  })

  test('ends the reply that was begun to its question, and no other', async () => {
    const { get, sending } = startWriting({ reply })
    await sending.answerQuestion({ ...question, id: 'another' }, 'Tea')
    expect(get().reply).toBe(reply)
    // `question` is a copy of `reply` with the same id, so it is the id and not the object that
    // ends the reply.
    await sending.answerQuestion(question, 'The early one')
    expect(get().reply).toBeNull()
  })

  test('doesn’t count when the account has changed meanwhile', async () => {
    const { end, sending } = startWriting()
    const answered = sending.answerQuestion(question, 'The early one')
    // The answer has already reached the outbox and is stored, yet the result is false because the
    // signal is aborted by then.
    end()
    expect(await answered).toBe(false)
  })
})
