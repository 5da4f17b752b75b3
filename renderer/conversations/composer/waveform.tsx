/*
 * Samples the microphone's loudness at a steady pace and shows it as a row of bars that slides
 * left between samples. React renders the bars once; while there is an analyser, an animation loop
 * writes their styles directly, and the effect's cleanup stops it.
 */
import { useEffect, useRef } from 'react'
import { reducedMotion } from '#renderer/kit/reduced-motion.ts'

const bars = 81
/** Milliseconds between two samples. */
const pace = 75
const quietest = 0.12
/**
 * Dividing by 79 rather than 81 puts bar 79 at 100% and bar 80 at about 101.3%, so a bar waits
 * past the right edge to slide in.
 */
const places = Array.from({ length: bars }, (_, index) => `${(index * 100) / (bars - 2)}%`)

/** What the microphone hears, running from right to left. Moved without React: it changes with every frame. */
export function Waveform({ analyser }: { analyser?: AnalyserNode }) {
  const track = useRef<HTMLDivElement>(null)
  useEffect(() => (analyser && track.current ? drawWaveform(analyser, track.current) : undefined), [analyser])
  return (
    <div className="waveform" aria-hidden>
      <div ref={track}>
        {places.map((left) => (
          <i key={left} style={{ left }} />
        ))}
      </div>
    </div>
  )
}

function drawWaveform(analyser: AnalyserNode, track: HTMLElement) {
  const levels = new Uint8Array(analyser.frequencyBinCount)
  const history: (number | undefined)[] = Array(bars).fill(undefined)
  let sampledAt = performance.now()
  let frame = requestAnimationFrame(draw)

  function draw(now: number) {
    frame = requestAnimationFrame(draw)
    const isStill = reducedMotion.matches
    if (now - sampledAt >= pace) {
      analyser.getByteFrequencyData(levels)
      const mean = levels.reduce((sum, level) => sum + level, 0) / levels.length
      // A mean of 60 gives about 0.52, a mean of 10 is lifted to 0.12, and from about 116 on the
      // bar is full.
      const amplitude = Math.min(1, Math.max(quietest, (mean / 255) * 2.2))
      history.shift()
      history.push(amplitude)
      // Advances by whole paces and keeps the rest: after 100 ms it moves 75, and the remaining 25
      // become a slide of a third of a spacing. After a long gap only one sample is added.
      sampledAt += Math.floor((now - sampledAt) / pace) * pace
      for (const [index, bar] of [...track.children].entries()) {
        const height = isStill ? amplitude : history[index]
        if (!(bar instanceof HTMLElement)) continue
        bar.style.scale = `1 ${height ?? quietest}`
        bar.classList.toggle('heard', height !== undefined)
      }
    }
    const slide = isStill ? 0 : ((now - sampledAt) / pace) * (100 / (bars - 2))
    track.style.translate = `${-slide}%`
  }

  return () => cancelAnimationFrame(frame)
}
