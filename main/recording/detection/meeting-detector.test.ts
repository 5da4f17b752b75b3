/*
 * Replays strings of samples against a fresh detector and compares the starts and stops it
 * answers, each stamped with its second. The clock is the sample's index times two seconds, so no
 * real time passes and the expected seconds follow from the detector's own limits.
 */
import { expect, test } from 'vitest'
import { createMeetingDetector } from './meeting-detector.ts'

const call = { key: 'zoom', platform: 'zoom', appName: 'zoom.us', windowTitle: '' } as const

/**
 * Plays samples, one every two seconds: "c" with the call, "-" without, "?" unreadable, "x" the user says no.
 * Gives the samples' answers with their seconds.
 */
function play(samples: string) {
  const detector = createMeetingDetector()
  return [...samples].flatMap((sample, index) => {
    const now = index * 2_000
    const isActive = sample === 'c'
    // The same sample goes on to observe as one without the call, so a refusal also opens a short
    // gap.
    if (sample === 'x') detector.cancel()
    const answer =
      sample === '?' ? detector.unknown(now) : detector.observe(isActive ? call : null, isActive, now)
    return answer ? `${answer} ${index * 2}` : []
  })
}

// In the fourth case the gap opens at second 8, and twelve seconds later comes "stop 20".
test.each([
  ['a call that lasts', 'cccccc', 'start 6'],
  ['a call of four seconds', 'ccc-cccc', 'start 14'],
  ['a call that drops out for ten seconds', 'cccc-----cc------', 'start 6'],
  ['a call that ends', 'cccc-------', 'start 6, stop 20'],
  ['a call of every third sample unreadable', 'cc?cc?cc?cc?', 'start 10'],
  ['a call that can’t be seen any more', 'c??????', 'start 8'],
  ['an end with unreadable samples', 'cccc-?-?-?-?', 'start 6, stop 20'],
  ['a call that the user refuses, and the next one', 'cxccccccc-------cccc', 'start 38'],
])('%s', (_case, samples, answers) => {
  expect(play(samples).join(', ')).toBe(answers)
})
