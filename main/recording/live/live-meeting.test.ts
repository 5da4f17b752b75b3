/*
 * Plays whole meetings against a local service on a played clock, with a line that can be cut,
 * held up or altered. The main check compares the utterances the service has with what was spoken,
 * so a lost, doubled or shifted second shows up as a difference. The scenarios share that check
 * and differ only in what disturbs the meeting. The other tests cover failure, recovery from the
 * journal, retry delays and the service's refusals.
 */
import { existsSync } from 'node:fs'
import { mkdir, rmdir } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { liveRecordOf } from '#local/service/live-meetings/live-record.ts'
import type { LiveMeeting } from './live-meeting.ts'
import { playLiveMeetings, recording, startLive } from './played-live-meeting.test-support.ts'

type Played = Awaited<ReturnType<typeof playLiveMeetings>>

const nobody = () => false

/**
 * Finishing needs time to pass, so both must run together; awaiting the finish first would leave
 * the clock standing.
 */
async function finish({ play }: Played, meeting: LiveMeeting, seconds = 60) {
  const finished = meeting.finish()
  await Promise.all([finished, play(seconds)])
}

test('connects in the end, although the service hangs and its answers get lost', async () => {
  const played = await playLiveMeetings()
  const { create, play, lose, line, settle } = played
  // The first loss keeps the request from the service; the second lets it through and drops only
  // the answer.
  lose('/recordings/live-capability', 'request')
  lose('/recordings', 'answer')
  const meeting = create()
  meeting.startRecording(recording)
  await settle()
  // Long enough for the unanswered request to be given up. The delay before the next try then
  // doubles from one second to two.
  await play(21, meeting)
  expect(meeting.state.error).toContain('Retrying in 1 second.')
  await play(21, meeting)
  expect(meeting.state.error).toContain('Retrying in 2 seconds.')
  // Now the relay hangs as well, after the requests have got through.
  line.isHeldUp = true
  await play(12, meeting)
  line.isHeldUp = false
  await play(30, meeting)
  expect(meeting.state).toMatchObject({ status: 'live', botName: 'Tandelo', error: '' })
  await finish(played, meeting)
  expect(meeting.state.status).toBe('complete')
  expect(played.utterances()).toEqual(played.spoken())
})

type Scenario = (played: Played & { meeting: LiveMeeting }) => Promise<void>

const scenarios: Record<string, Scenario> = {
  async 'an outage that ends in a pause'({ meeting, play, line }) {
    await play(21, meeting)
    line.isDown = true
    line.cut()
    await play(12, meeting)
    // The connection returns during the pause, when no new sound comes, so the 12 seconds spoken
    // in the outage must be sent from the journal.
    meeting.setPaused(true)
    await play(5)
    line.isDown = false
    await play(15)
    meeting.setPaused(false)
    await play(21, meeting)
  },
  async 'an outage, and nobody speaks until the end'({ meeting, play, line }) {
    await play(21, meeting)
    line.isDown = true
    line.cut()
    await play(12, meeting)
    // The rest begins while the line is still down. The speech before it must not be skipped along
    // with the silence.
    await play(90, meeting, nobody)
    line.isDown = false
    await play(31, meeting, nobody)
  },
  async 'a relay that takes ten seconds to answer'({ meeting, play, line }) {
    await play(21, meeting)
    // Over a minute of silence makes the meeting suspend the relay, which the next line checks.
    await play(72, meeting, nobody)
    expect(line.said.at(-1)).toContain('suspend')
    line.cut()
    line.isHeldUp = true
    await play(3, meeting, nobody)
    // Speech begins again while the relay is still silent, so these words have to wait in the
    // journal.
    await play(9, meeting)
    line.isHeldUp = false
    await play(30, meeting)
  },
  async 'a pause and an end right after it'({ meeting, play }) {
    await play(21, meeting)
    meeting.setPaused(true)
  },
  async 'a pause of which the last and the first sound tell too late'({ meeting, play }) {
    await play(20, meeting)
    meeting.setPaused(true)
    // Sound still arrives after the pause was told, and below also before its end is. Both pieces
    // are kept, while the 15 seconds between them leave no gap in the journal.
    await play(0.2, meeting)
    await play(15)
    await play(0.2, meeting)
    meeting.setPaused(false)
    await play(21, meeting)
  },
  async 'a computer that sleeps for 12 seconds'({ meeting, play, sleep }) {
    await play(21, meeting)
    // This is beyond the two seconds of longestGap, so silence is put in the journal for the
    // missing time, and later words keep their times.
    sleep(12)
    await play(21, meeting)
  },
  async 'a computer that sleeps for an hour'({ meeting, play, sleep }) {
    await play(21, meeting)
    // An hour is 115,200,000 bytes of silence, still within the journal's limit of four hours.
    sleep(3_600)
    await play(21, meeting)
  },
  async 'a clock that is set back by an hour, and forward again'({ meeting, play, clock }) {
    await play(21, meeting)
    // Gaps are measured by uptime, so a change of the wall clock must add no silence.
    clock.set(-3_600_000)
    await play(21, meeting)
    clock.set(3_600_000)
    await play(21, meeting)
  },
  async 'an app that is busy for 12 seconds'({ meeting, play, stall }) {
    await play(21, meeting)
    // Unlike after a sleep, the held-up sound arrives afterwards and is subtracted from the gap.
    // Silence for all 12 seconds would shift every later word.
    stall(12, meeting)
    await play(21, meeting)
  },
}

test.for(Object.entries(scenarios))(
  'every second is transcribed once, at its time: %s',
  async ([, scenario]) => {
    const played = await startLive()
    await scenario(played)
    await finish(played, played.meeting)
    expect(played.meeting.state).toMatchObject({ status: 'complete', error: '' })
    expect(played.utterances()).toEqual(played.spoken())
  },
)

test('sound goes on being kept after a message that nobody can read, and is transcribed later', async () => {
  const played = await startLive()
  const { meeting, play, line, create, directory } = played
  await play(21, meeting)
  // A known type without the fields that belong to it ends the live meeting, but not the keeping
  // of sound.
  line.hear('{"type":"final"}')
  await play(30, meeting)
  expect(meeting.state.status).toBe('failed')
  await expect(meeting.finish()).rejects.toThrow(meeting.state.error)
  // Lets go of the journal before the recovery opens the same file.
  meeting.dispose()
  // With this marker openAudioJournal would refuse the file. The journal is whole, so there must
  // be none.
  expect(existsSync(join(directory, 'live-audio-error'))).toBe(false)

  const recovery = create()
  await Promise.all([recovery.start(recording, { recover: true }), play(1)])
  await finish(played, recovery)
  expect(played.utterances()).toEqual(played.spoken())
})

test('tells how far behind the transcript is, and gives up only when nothing moves', async () => {
  const played = await startLive()
  const { meeting, play, line } = played
  // A relay that takes sound no faster than it was made.
  line.change = (text) => text.replace('"audio_interval_ms":50', '"audio_interval_ms":100')
  line.isDown = true
  line.cut()
  // Three minutes of speech pile up in the journal.
  await play(180, meeting)
  line.isDown = false
  // New speech comes as fast as the relay takes the old, so the meeting is still three minutes
  // behind after this.
  await play(30, meeting)
  expect(meeting.state).toMatchObject({ status: 'live', error: 'The live transcript is 3 minutes behind.' })
  // Only without new sound does the backlog shrink, and three minutes of it need more than the
  // usual 60 seconds.
  await finish(played, meeting, 240)
  expect(played.utterances()).toEqual(played.spoken())
})

test('stops waiting for a relay that never completes', async () => {
  const { meeting, play, line } = await startLive()
  await play(21, meeting)
  // The relay's last message no longer says that it is complete.
  line.change = (text) => text.replace('complete', 'later')
  // The expectation is attached before time moves on, or the rejection would come with nobody
  // handling it.
  const finished = expect(meeting.finish()).rejects.toThrow('Live transcript recovery timed out.')
  // The limit lies between 119 and 122 seconds without progress.
  await play(119)
  expect(meeting.state.status).toBe('live')
  await play(3)
  await finished
  expect(meeting.state.status).toBe('failed')
})

test('a journal that could only be opened late has every word in its place', async () => {
  const played = await playLiveMeetings()
  const { directory, create, play } = played
  const meeting = create()
  // Without its folder the journal can't be opened, so the first six seconds are only counted.
  await rmdir(directory)
  meeting.prepareRecording()
  await play(6, meeting)
  await mkdir(directory)
  meeting.startRecording(recording)
  await play(6, meeting)
  await finish(played, meeting)
  // The uncaptured six seconds become silence in the journal. What follows therefore keeps its
  // time, and only words from second 6 on are expected.
  expect(played.utterances()).toEqual(played.spoken().filter(([from = 0]) => from >= 6))
})

test('a journal with a hole ends the transcript for good', async () => {
  const played = await playLiveMeetings()
  const { create, play, line } = played
  line.isDown = true
  const meeting = create()
  meeting.startRecording(recording)
  await play(10, meeting)
  expect(meeting.state.status).toBe('reconnecting')
  // An odd number of bytes can't be whole samples of two bytes, so the journal refuses it and is
  // marked.
  meeting.audio(new Uint8Array(641))
  line.isDown = false
  // The line is back for a minute, yet the meeting stays failed.
  await play(60, meeting)
  expect(meeting.state).toMatchObject({
    status: 'failed',
    error: 'Live audio limit reached; recording retained',
  })
  const recovery = create()
  await expect(recovery.start(recording, { recover: true })).rejects.toThrow(
    'Live audio was not fully saved.',
  )
  // The marker stops this way of starting too, but the failure shows in the state instead of being
  // thrown.
  recovery.startRecording(recording)
  expect(recovery.state.status).toBe('failed')
})

test('a lost connection is tried again less and less often, and quickly after the next one', async () => {
  const { meeting, play, line } = await startLive()
  // Turns the times of the attempts into the waits between them.
  const waits = () => line.attempts.slice(1).map((at, n) => at - (line.attempts[n] ?? 0))
  line.isDown = true
  line.cut()
  await play(95, meeting)
  // The first wait is left out, as it spans the time the meeting was live. The others double up to
  // 30 seconds and add up to 91, within the 95 played.
  expect(waits().slice(1)).toEqual([1_000, 2_000, 4_000, 8_000, 16_000, 30_000, 30_000])
  line.isDown = false
  await play(30, meeting)
  expect(meeting.state.status).toBe('live')
  // Stands for the attempts so far. A second entry within one second shows that the long delay was
  // dropped after a connection.
  line.attempts = [0]
  line.cut()
  await play(1, meeting)
  expect(line.attempts).toHaveLength(2)
})

// An unencrypted address is refused, even on localhost, while an empty one does not keep the
// meeting from going live.
test.for([
  { relay_url: 'wss://relay.example/v1/live', status: 'live' },
  { relay_url: 'ws://relay.example/v1/live', status: 'retrying' },
  { relay_url: 'ws://localhost/v1/live', status: 'retrying' },
  { relay_url: '', status: 'live' },
])('a relay at "$relay_url" leaves the meeting $status', async ({ relay_url, status }) => {
  const { create, service, play, account, id } = await playLiveMeetings()
  liveRecordOf(account, id)
  const answer = { bot_id: account.bots[0]?.id, bot_name: 'Penny', relay_url }
  service.next('POST /recordings/:id/live', { body: answer })
  const meeting = create()
  meeting.startRecording(recording)
  await play(0.5)
  // The name shows that the answer was read in each case, so a retry is due to the address.
  expect(meeting.state).toMatchObject({ status, botName: 'Penny' })
})

test('an account without live meetings is told so, and keeps recording', async () => {
  const { create, service, play } = await playLiveMeetings()
  // An answer that doesn't grant the capability gives unavailable, not failed.
  service.next('GET /recordings/live-capability', { body: {} })
  const meeting = create()
  meeting.startRecording(recording)
  await play(60, meeting)
  expect(meeting.state.status).toBe('unavailable')
  await expect(meeting.question('Hello?', crypto.randomUUID())).rejects.toThrow(
    'Your recording is still being saved.',
  )
  // Resolves, whereas finishing a failed meeting rejects.
  await meeting.finish()
})
