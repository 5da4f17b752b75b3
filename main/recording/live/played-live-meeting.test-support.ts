import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { expect, onTestFinished } from 'vitest'
import { findLiveRecord } from '#local/service/live-meetings/live-record.ts'
import { createRelay } from '#local/service/live-meetings/relay.ts'
import { startLocalService } from '#local/service/service.ts'
import { createPlayedClock } from '../../played-clock.test-support.ts'
import type { OpenLiveFeed } from './live-feed.ts'
import { LiveMeeting } from './live-meeting.ts'
import type { Fetch } from './meeting-requests.ts'
import type { OpenRelaySocket } from './relay-socket.ts'
import { createVoiceDetector } from './voice-detector.ts'

export const recording = {
  title: 'Launch',
  titleSource: 'call',
  startedAt: '2026-05-04T09:00:00.000Z',
} as const

const step = 100

/** A hum that counts as voice, or silence, as engines deliver it: 16 kHz, 16 bits. */
export function sound(milliseconds: number, isVoice: boolean) {
  const samples = new Int16Array(milliseconds * 16)
  if (!isVoice) return new Uint8Array(samples.buffer)
  return new Uint8Array(samples.map((_, n) => 8_000 * Math.sin((n * Math.PI) / 8)).buffer)
}

const hum = sound(step, true)
const silence = sound(step, false)

/** People speak for two of every three seconds. */
const talk = (second: number) => second % 3 < 2

/**
 * Live meetings against the local service. Time is played and the relay is reached without a network, so that hours
 * pass at once and every fault comes when it should.
 */
export async function playLiveMeetings() {
  const service = await startLocalService({ port: 0, botPace: 0, print() {} })
  onTestFinished(() => service.close())
  const directory = await mkdtemp(join(tmpdir(), 'live-'))
  onTestFinished(() => rm(directory, { recursive: true, force: true, maxRetries: 5 }))
  const { access_token, user } = service.signIn('mira@example.com')
  const account = service.world.accountOf('mira@example.com')
  const clock = createPlayedClock()
  const id = crypto.randomUUID()

  /** Whatever takes real time, but will end. */
  const underWay = new Set<Promise<unknown>>()
  async function track<T>(work: Promise<T>) {
    underWay.add(work)
    return work.finally(() => underWay.delete(work))
  }
  const lost: { path: string; what: 'request' | 'answer' }[] = []
  const fetchPlayed: Fetch = async (url, init) => {
    const fault = lost.find(({ path }) => url.endsWith(path))
    if (fault) lost.splice(lost.indexOf(fault), 1)
    if (fault?.what !== 'request') {
      const request = fetch(url, { ...init, signal: null }).then(async (answer) => {
        const body = await answer.arrayBuffer()
        return new Response(body, answer)
      })
      const answer = await track(request)
      if (!fault) return answer
    }
    return new Promise((_, reject) =>
      init?.signal?.addEventListener('abort', () => reject(init.signal?.reason)),
    )
  }

  const line = {
    isDown: false,
    /** What the relay says stays on its way. */
    isHeldUp: false,
    /** The service's news don't arrive. */
    hasNoNews: false,
    /** When connections were begun. */
    attempts: [] as number[],
    said: [] as string[],
    cut() {},
    hear(_text: string) {},
    /** What becomes of the relay's messages on their way. */
    change: (text: string) => text,
  }
  const onTheWay: (() => void)[] = []
  const arrive = () => {
    for (const deliver of onTheWay.splice(0)) deliver()
  }
  const relay = createRelay({ accountOf: (token) => (token === access_token ? account : undefined) })
  const openSocket: OpenRelaySocket = (_url, { opened, message, closed }) => {
    line.attempts.push(clock.now())
    let isOpen = true
    const leave = () => {
      if (!isOpen) return
      isOpen = false
      connection.left()
      queueMicrotask(closed)
    }
    const hear = (text: string) => {
      onTheWay.push(() => {
        if (isOpen) message(line.change(text))
      })
      if (!line.isHeldUp) queueMicrotask(arrive)
    }
    const connection = relay.serve({ send: hear, close: leave })
    Object.assign(line, { hear, cut: leave })
    queueMicrotask(() => (line.isDown ? leave() : opened()))
    return {
      send(data) {
        if (!isOpen) return
        if (typeof data === 'string') {
          line.said.push(data.replace(/,"token":"[^"]*"/, ''))
          connection.takeText(data)
        } else connection.takeSound(data)
      },
      close: leave,
      bufferedAmount: 0,
    }
  }

  const openFeed: OpenLiveFeed = ({ events }) => {
    const stop = service.world.onAnnounce(({ event_type, entity_id }) => {
      if (line.hasNoNews) return
      if (event_type === 'messages' || event_type === 'runs') events.chatChanged()
      else if (entity_id === id) events.recordingChanged()
    })
    events.connected()
    return { close: stop }
  }

  const create = () => {
    const meeting = new LiveMeeting(
      {
        apiUrl: service.apiUrl,
        id,
        owner: user.id,
        credentials: async () => access_token,
        changed() {},
        directory,
      },
      {
        clock,
        fetch: fetchPlayed,
        openSocket,
        openFeed,
        createDetector: (mode) => track(createVoiceDetector(mode)),
      },
    )
    onTestFinished(() => meeting.dispose())
    return meeting
  }

  async function settle() {
    do {
      await Promise.allSettled(underWay)
      await nextTurn()
    } while (underWay.size > 0)
  }

  /** Seconds of sound so far, silence of a sleeping computer included. */
  let heard = 0
  /** Stretches of voice. */
  const spoken: [number, number][] = []
  function hear(meeting: LiveMeeting, isVoice: boolean) {
    meeting.audio(isVoice ? hum : silence)
    const from = heard
    heard = Math.round(heard * 1_000 + step) / 1_000
    const last = spoken.at(-1)
    if (!isVoice) return
    if (last?.[1] === from) last[1] = heard
    else spoken.push([from, heard])
  }
  // The relay shows that it is still there.
  const signs = clock.every(10_000, () => line.hear('{"type":"alive"}'))
  onTestFinished(signs)

  return {
    service,
    account,
    directory,
    id,
    clock,
    line,
    create,
    settle,
    /** The next request to a path that ends so is never answered; with "answer", the service has done all it asked. */
    lose: (path: string, what: 'request' | 'answer') => lost.push({ path, what }),
    /** Lets time pass while sound comes in, if there is a meeting for it. */
    async play(seconds: number, meeting?: LiveMeeting, isVoice: (second: number) => boolean = talk) {
      for (let passed = 0; passed < seconds * 1_000; passed += step) {
        if (meeting) hear(meeting, isVoice(Math.floor(heard)))
        clock.pass(step)
        if (!line.isHeldUp) arrive()
        await settle()
      }
    },
    /** The computer sleeps: neither time nor sound reaches anybody. */
    sleep(seconds: number) {
      clock.pass(seconds * 1_000)
      heard += seconds
    },
    /** The app is busy for a while; the sound of that time comes at once afterwards. */
    stall(seconds: number, meeting: LiveMeeting) {
      clock.pass(seconds * 1_000)
      for (let passed = 0; passed < seconds * 1_000; passed += step) hear(meeting, talk(Math.floor(heard)))
    },
    /** When somebody spoke: seconds from and to. */
    spoken: () => spoken,
    /** When somebody spoke, as the service understood it: the same seconds, if nothing was skipped or sent twice. */
    utterances: () =>
      findLiveRecord(account, id)?.utterances.map(({ start, end }) => [
        Math.round(start * 10) / 10,
        Math.round(end * 10) / 10,
      ]),
  }
}

/** A meeting whose relay is ready. */
export async function startLive() {
  const played = await playLiveMeetings()
  const meeting = played.create()
  meeting.startRecording(recording)
  await played.play(1)
  expect(meeting.state.status).toBe('live')
  return { ...played, meeting }
}
