import { t } from '#renderer/data/texts.ts'

/** A browser that forbids sound never answers at all; a busy computer may take seconds to start it. */
const longestStart = 5_000

/** The two notes that call the user. Browsers allow them only once the user has touched the page. */
export function createNoticeSound() {
  let output: AudioContext | undefined

  async function resume() {
    output ??= new AudioContext()
    const given = new Promise((resolve) => setTimeout(resolve, longestStart))
    await Promise.race([output.resume(), given])
    if (!isRunning()) throw new Error(t('Sound is blocked. Allow sound for this site and try again.'))
  }

  const isRunning = () => output?.state === 'running'

  function chime() {
    if (!output || !isRunning()) return
    const start = output.currentTime
    const tone = new OscillatorNode(output, { type: 'sine', frequency: 660 })
    const volume = new GainNode(output, { gain: 0 })
    tone.frequency.setValueAtTime(880, start + 0.16)
    volume.gain.setValueAtTime(0, start)
    volume.gain.linearRampToValueAtTime(0.09, start + 0.015)
    volume.gain.exponentialRampToValueAtTime(0.001, start + 0.45)
    tone.connect(volume).connect(output.destination)
    tone.onended = () => {
      tone.disconnect()
      volume.disconnect()
    }
    tone.start(start)
    tone.stop(start + 0.46)
  }

  async function close() {
    await output?.close()
  }

  return { resume, isRunning, chime, close }
}

export type NoticeSound = ReturnType<typeof createNoticeSound>
