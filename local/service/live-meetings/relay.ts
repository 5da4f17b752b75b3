/*
 * Turns the sound of a recording into sentences of its live record and reports them to the client
 * as they grow. A client has to send "start" first, which ties it to the transcription of its
 * recording; the map keeps that one when the connection ends. Sound then goes to the hearing,
 * whose callbacks lead to tell, and a pause makes the sentence final and adds it to the record.
 * Text and sound both run inside attempt, so whatever is thrown there reaches the client as an
 * error and closes its connection.
 */
import { messageOf } from '#common/message-of.ts'
import type { Account } from '../world.ts'
import { createHearing, type Stretch } from './hearing.ts'
import { findLiveRecord, type LiveRecord } from './live-record.ts'
import { preparedSentence } from './prepared-sentences.ts'

/** Whoever sends the sound of a recording. */
type RelayClient = { send: (text: string) => void; close: () => void }

/**
 * Outlives its clients: client is undefined between two connections, and the hearing is replaced
 * at each start and resume.
 */
type Transcription = {
  record: LiveRecord
  client?: RelayClient
  hearing: ReturnType<typeof createHearing>
  isSuspended: boolean
  /** The next words come after a pause, in which the speakers were forgotten. */
  isResumed: boolean
  /** What the client knows of the sentence that is being said. */
  interim: string
}

const wordsPerSecond = 2.6

/**
 * Transcribes meetings while they go on. It hears when somebody speaks, but not what: each stretch of voice becomes a
 * prepared sentence with the stretch's true times. Whatever a client skips or sends twice moves these times.
 *
 * It is strict with its clients: sound without a stream, half samples and gaps end the connection.
 */
export function createRelay({ accountOf }: { accountOf: (token: string) => Account | undefined }) {
  const transcriptions = new Map<string, Transcription>()

  function begin(record: LiveRecord): Transcription {
    // The hearing and the transcription need each other. Passing a function works because it is
    // called only when sound arrives, after this constant is set.
    const transcription: Transcription = {
      record,
      hearing: listen(() => transcription, 0),
      isSuspended: false,
      isResumed: false,
      interim: '',
    }
    return transcription
  }

  function listen(transcription: () => Transcription, from: number) {
    return createHearing({
      from,
      onVoice: (stretch) => tell(transcription(), stretch, false),
      onPause: (stretch) => tell(transcription(), stretch, true),
    })
  }

  function tell(transcription: Transcription, { start, end }: Stretch, final: boolean) {
    const { record, client, isResumed } = transcription
    // Stays the same until the utterance is pushed below, so all interim versions of a sentence
    // and its final one share a key.
    const number = record.utterances.length
    const { speaker, text: sentence } = preparedSentence(number)
    const words = sentence.split(' ')
    // Two seconds of voice, 32,000 samples, make 5.2 and so 6 words: "Good morning everyone, shall
    // we start". A final sentence is told whole, however short the stretch was.
    const spoken = final ? words.length : Math.ceil(((end - start) / 16_000) * wordsPerSecond)
    const text = words.slice(0, spoken).join(' ')
    // The hearing reports voice with every piece of sound, but the text grows only by whole words.
    if (!final && text === transcription.interim) return
    transcription.interim = final ? '' : text
    const utterance = { speaker, text, start: start / 16_000, end: end / 16_000 }
    const segment = isResumed ? { ...utterance, resumed: true } : utterance
    send(client, { type: 'transcript-turn', key: `turn-${number}`, text, final, segments: [segment] })
    send(client, final ? { type: 'final', segment } : { type: 'interim', text })
    if (!final) return
    record.utterances.push(utterance)
    transcription.isResumed = false
  }

  function serve(client: RelayClient) {
    let current: Transcription | undefined

    function ready({ record, hearing, isSuspended }: Transcription) {
      send(client, {
        type: 'ready',
        offset_frames: hearing.position(),
        idle_streams: true,
        suspended: isSuspended,
        audio_chunk_bytes: 6400,
        audio_interval_ms: 50,
        transcript: transcriptOf(record),
      })
    }

    function start({ id, token, idle }: Record<string, unknown>) {
      const account = accountOf(String(token))
      const record = account && findLiveRecord(account, String(id))
      if (!record) throw new Error('No such live meeting')
      const transcription = transcriptions.get(String(id)) ?? begin(record)
      transcriptions.set(String(id), transcription)
      // The newest connection takes over. From then on the earlier one fails the comparison with
      // client, and its leaving doesn't remove the new one.
      transcription.client?.close()
      transcription.client = client
      // What was being said when the connection broke is heard once more from its beginning.
      transcription.hearing = listen(() => transcription, transcription.hearing.resumeFrom())
      transcription.isSuspended = idle === true
      current = transcription
      ready(transcription)
    }

    function take(message: Record<string, unknown>) {
      if (message.type === 'start') return start(message)
      if (!current || current.client !== client) throw new Error('The stream has not begun')
      const { hearing, isSuspended } = current
      const offset = message.offset_frames
      switch (message.type) {
        case 'suspend':
          // Has to come before the suspension: resuming creates a new hearing, and a stretch still
          // open in the old one would be lost.
          hearing.endStretch()
          current.isSuspended = true
          return send(client, { type: 'suspended' })
        case 'resume':
          if (!isSuspended || !Number.isInteger(offset)) throw new Error('Nothing to resume')
          // The client says at which sample it goes on, as the pause brought no sound to count.
          // With 160,000, the next words start at 10 seconds or later.
          current.hearing = listen(() => current as Transcription, Number(offset))
          current.isSuspended = false
          current.isResumed = true
          return ready(current)
        case 'finish':
          // A suspended client must say where the meeting ends, and a streaming one must not,
          // since its sound has already told.
          if (isSuspended !== Number.isInteger(offset)) throw new Error('Where does the meeting end?')
          hearing.endStretch()
          return send(client, { type: 'complete', transcript: transcriptOf(current.record) })
        default:
          throw new Error('Unknown message')
      }
    }

    function attempt(work: () => void) {
      try {
        work()
      } catch (error) {
        send(client, { type: 'error', detail: messageOf(error) })
        client.close()
      }
    }

    return {
      takeText: (text: string) => attempt(() => take(JSON.parse(text))),
      takeSound: (sound: Uint8Array) =>
        attempt(() => {
          if (!current || current.client !== client || current.isSuspended)
            throw new Error('Sound without a stream')
          // A sample takes two bytes. An odd one out would shift all samples after it.
          if (sound.byteLength % 2 !== 0) throw new Error('Half a sample')
          current.hearing.hear(sound)
        }),
      left() {
        if (current?.client === client) current.client = undefined
      },
    }
  }

  return { serve }
}

const transcriptOf = ({ utterances }: LiveRecord) => utterances.map(({ text }) => text).join(' ')

function send(client: RelayClient | undefined, message: object) {
  client?.send(JSON.stringify(message))
}
