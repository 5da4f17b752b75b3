/*
 * Gives a live meeting the real clock, network, relay socket, feed and voice detector, which
 * LiveMeeting takes as an argument so that others can replace them.
 */
import { systemClock } from '../../clock.ts'
import type { CreateLiveMeeting } from '../equipment/live-meeting.ts'
import { openLiveFeed } from './live-feed.ts'
import { LiveMeeting } from './live-meeting.ts'
import { openRelaySocket } from './relay-socket.ts'
import { createVoiceDetector } from './voice-detector.ts'

export const createLiveMeeting: CreateLiveMeeting = (options) =>
  new LiveMeeting(options, {
    clock: systemClock,
    fetch,
    openSocket: openRelaySocket,
    openFeed: openLiveFeed,
    createDetector: createVoiceDetector,
  })
