import { vi } from 'vitest'
import type { CalendarEvent, CaptureMode } from '#common/records/calendar.ts'
import { createStart } from '../commands/start-recording.ts'
import { createWidgetCommands } from '../commands/widget-commands.ts'
import type { DetectedCall } from '../equipment/meeting-detection.ts'
import { createMeetingEnd } from '../meeting-end.ts'
import { pretendRecording, type Steps } from '../pretended-recording.test-support.ts'
import { endPromptOf } from '../recording-state.ts'
import { createCallFollower } from './follow-calls.ts'
import type { Look } from './look-for-calls.ts'

/**
 * What a look finds: the calls that go on, by letter (M and m are one page in two windows) or, those of one app, by
 * number; with "?" when nothing is known of any other; or that the computer can't be read.
 */
export type Seen = string | 'unreadable'

const keyOf = (name: string) => `call:${/\d/.test(name) ? 'app' : name}`

const callNamed = (name: string): DetectedCall => ({
  key: keyOf(name),
  platform: /m/i.test(name) ? 'google_meet' : 'teams',
  appName: /m/i.test(name) ? 'Google Chrome' : 'Microsoft Teams',
  windowTitle: `Call ${name.toUpperCase()}`,
})

/**
 * Plays calls second by second, with the real rules, commands and folders. What becomes of the recordings stands in
 * `log`: "6 keep A" after six seconds.
 */
export async function playCalls({ canOverlayShow = true, isUploadSlow = false } = {}) {
  const recording = await pretendRecording()
  const { parts, clock, controller, engine, folders, state, update } = recording
  const log: string[] = []
  const titles = new Map<string, string>()
  const seconds = () => clock.uptime() / 1_000

  /** Notes a step of the engine or the folders once it is done. */
  function note<Step extends string>(holder: Record<Step, unknown>, step: Step, word: string) {
    const steps = holder as Steps
    const real = steps[step]
    vi.spyOn(steps, step).mockImplementation(async (...args) => {
      const [what] = args as [string | { id: string; title: string } | undefined]
      if (typeof what === 'object') titles.set(what.id, what.title)
      await real?.(...args)
      const id = typeof what === 'object' ? what.id : (what ?? controller.active?.id ?? '')
      log.push(`${seconds()} ${word} ${(titles.get(id) ?? '').replace('Call ', '')}`)
    })
  }
  note(engine, 'start', 'start')
  note(folders, 'confirmCountdown', 'keep')
  note(folders, 'cancel', 'discard')
  note(folders, 'upload', 'send')

  let stopping = Promise.resolve()
  const starting = createStart(parts)
  const meetingEnd = createMeetingEnd(parts, () => {
    stopping = commands.run('stop')
    return stopping
  })
  const commands = createWidgetCommands(parts, { starting, meetingEnd })
  update.mockImplementation(() => {
    meetingEnd.followRecording()
    const prompt = endPromptOf(state)
    if (canOverlayShow && prompt?.deadline === null) meetingEnd.promptIsShown(prompt.id)
  })

  let seen: Seen = ''
  const look = async (): Promise<Look> => {
    if (seen === 'unreadable') throw new Error('The capture helper failed')
    const names = [...seen.replace('?', '')]
    const others = seen.includes('?') ? null : false
    return {
      windows: [],
      screenCaptureAllowed: true,
      activeCall: names.length === 1 ? callNamed(names[0] ?? '') : null,
      isStillActive: ({ key }) => names.some((name) => key === keyOf(name)) || others,
    }
  }
  const lookOnce = createCallFollower(
    parts,
    { starting, meetingEnd },
    { look, selectedMicrophoneName: () => '', automaticVideoEnabled: () => true },
  )
  state.autoEnabled = true

  /** What the real clock would leave ample time for. */
  async function settle() {
    await stopping
    if (!isUploadSlow) await controller.whenSent()
  }

  return {
    ...recording,
    ...commands,
    starting,
    log,
    /** Lets that go on for so many seconds. */
    async play(duration: number, next: Seen | ((second: number) => Seen)) {
      for (let second = 0; second < duration; second += 2) {
        seen = typeof next === 'function' ? next(second) : next
        await lookOnce()
        await settle()
        clock.pass(2_000)
        await settle()
      }
    },
    /** Fills the calendar with events that run from now on, beside others. */
    plan(
      minutes: number,
      captureMode: CaptureMode | undefined,
      titles = ['Planned'],
      others: CalendarEvent[] = [],
    ) {
      const at = (offset: number) => new Date(clock.now() + offset).toISOString()
      const eventNamed = (title: string): CalendarEvent => ({
        id: title,
        title,
        start: at(0),
        end: at(minutes * 60_000),
        allDay: false,
        meetingUrl: 'https://teams.microsoft.com/l/meetup-join/1',
        captureMode,
      })
      state.agenda = { connected: true, items: [...others, ...titles.map(eventNamed)] }
    },
  }
}
