import type { Clock } from '../../clock.ts'
import type { SoundSources } from '../equipment/live-meeting.ts'
import { type AudioJournal, bytesPerSecond, openAudioJournal } from './audio-journal.ts'
import { type LiveAudioSources, openLiveAudioSources } from './live-audio-sources.ts'
import { createLiveSpeech, type LiveSpeech } from './live-speech.ts'
import { createRests } from './rests.ts'
import type { CreateVoiceDetector } from './voice-detector.ts'

/** Sound that is missing for longer was never captured: the computer slept. */
const longestGap = 2_000
/** After a gap, sound that was only held up arrives within this time. */
const catchUpTime = 1_000

type Options = {
  directory: string
  clock: Clock
  createDetector: CreateVoiceDetector
  /** The journal can't take any more. */
  onFailure: (error: Error) => void
}

/** Keeps the live sound of a recording, and knows when somebody speaks, and who. */
export function createLiveAudio({ directory, clock, createDetector, onFailure }: Options) {
  const rests = createRests()
  let journal: AudioJournal | undefined
  /** Bytes of sound that came before the journal could be opened. */
  let missed = 0
  let speech: LiveSpeech | undefined
  let sources: LiveAudioSources | undefined
  let isPaused = false
  let isEnded = false
  /** When the last sound came; unknown after a pause. */
  let lastSound: number | undefined
  /** Sound after a gap: how much is missing before it shows a moment later. */
  let late:
    | { since: number; sound: { pcm: Uint8Array; sources?: SoundSources }[]; stop: () => void }
    | undefined

  const length = () => journal?.length() ?? 0

  function open() {
    if (journal) return
    const opened = openAudioJournal(directory)
    // What follows must keep its time.
    if (missed > 0) opened.appendSilence(missed)
    journal = opened
    openLiveAudioSources(directory, length, createDetector).then(
      (opened) => {
        if (isEnded) opened.destroy()
        else sources = opened
      },
      // The transcript then lacks the hints of who spoke.
      () => undefined,
    )
  }

  /** Lets hints and rests know of sound that the journal has taken. Neither may harm it. */
  function notice(bytes: number, pcm?: Uint8Array, single?: SoundSources) {
    try {
      sources?.process(bytes, single)
    } catch {
      dropSources()
    }
    try {
      if (pcm) speech?.process(pcm)
      else speech?.skip(bytes)
    } catch {
      speech?.destroy()
      speech = undefined
    }
    const quiet = speech?.quietFor()
    if (isPaused || quiet !== undefined) rests.begin(length() - (quiet ?? 0))
    else rests.end(length() - bytes)
  }

  function keep(pcm: Uint8Array, single?: SoundSources) {
    journal?.append(pcm)
    notice(pcm.byteLength, pcm, single)
  }

  function attempt(work: () => void) {
    try {
      work()
    } catch (error) {
      isEnded = true
      onFailure(error instanceof Error ? error : new Error('Could not retain live audio'))
    }
  }

  /** Puts the silence of a gap before the sound that followed it. */
  function settle() {
    if (!late || lastSound === undefined) return
    const { since, sound, stop } = late
    late = undefined
    stop()
    const expected = Math.round(((lastSound - since) / 1_000) * bytesPerSecond)
    const missing = expected - sound.reduce((sum, { pcm }) => sum + pcm.byteLength, 0)
    attempt(() => {
      if (missing > (longestGap / 1_000) * bytesPerSecond) {
        const silence = missing - (missing % 2)
        journal?.appendSilence(silence)
        notice(silence)
      }
      for (const { pcm, sources } of sound) keep(pcm, sources)
    })
  }

  function dropSources() {
    const dropped = sources
    sources = undefined
    try {
      dropped?.destroy()
    } catch {
      // The hints of the last second are lost with it.
    }
  }

  return {
    open,
    /** From now on, a quiet minute is noticed. */
    async listen() {
      if (speech || isEnded) return
      const created = await createLiveSpeech(createDetector).catch(() => undefined)
      if (isEnded || speech) created?.destroy()
      else speech = created
    },
    take(pcm: Uint8Array, single?: SoundSources) {
      if (isEnded) return
      if (!journal) {
        missed += pcm.byteLength
        return
      }
      const now = clock.uptime()
      if (!late && lastSound !== undefined && now - lastSound > longestGap)
        late = { since: lastSound, sound: [], stop: clock.after(catchUpTime, settle) }
      // Some sound still comes after a pause began, and some before its end is told.
      lastSound = isPaused ? undefined : now
      if (late) late.sound.push({ pcm, sources: single })
      else attempt(() => keep(pcm, single))
    },
    setPaused(paused: boolean) {
      settle()
      lastSound = undefined
      isPaused = paused
      if (paused) rests.begin(length())
      else if (speech?.quietFor() === undefined) rests.end(length())
    },
    isResting: rests.isResting,
    /** In bytes. */
    length,
    /** What is to be heard next from `position` on; everything with `all`. Undefined while there is a rest. */
    next: (position: number, { all }: { all: boolean }) =>
      all ? { from: position, to: length() } : rests.next(position, length()),
    read(position: number, bytes: number) {
      if (!journal) throw new Error('Retained audio could not be read')
      return journal.read(position, bytes)
    },
    hint: (start: number, end: number) => sources?.hint(start, end) ?? 'unknown',
    /** Takes no more sound. What came so far is on the disk. */
    end() {
      settle()
      isEnded = true
      journal?.flush()
    },
    close() {
      settle()
      isEnded = true
      dropSources()
      speech?.destroy()
      speech = undefined
      journal?.close()
      journal = undefined
    },
  }
}

export type LiveAudio = ReturnType<typeof createLiveAudio>
