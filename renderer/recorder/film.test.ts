/*
 * Checks that a clock which jumps an hour while one picture is drawn doesn't keep Film from
 * drawing the next ones.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { Film } from './film.ts'

test('a computer that falls asleep over a picture films on when it wakes', async () => {
  const canvas = document.createElement('canvas')
  const pen = canvas.getContext('2d')
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockResolvedValue(canvas.captureStream())
  const now = performance.now.bind(performance)
  let slept = 0
  vi.spyOn(performance, 'now').mockImplementation(() => now() + slept)
  const draw = vi.spyOn(CanvasRenderingContext2D.prototype, 'drawImage').mockImplementation(() => {
    // Set once: end - begin is then about 3,600,000 ms, of which Film rests 1,000 before it draws
    // again.
    slept ||= 60 * 60_000
  })
  const film = new Film(() => {})
  const moving = setInterval(() => pen?.fillRect(0, 0, 9, 9), 50)
  onTestFinished(() => {
    clearInterval(moving)
    film.end()
    vi.restoreAllMocks()
  })
  await film.show('window:1:0')
  await expect.poll(() => draw.mock.calls.length).toBeGreaterThan(2)
})
