/*
 * Checks in a real browser how a meeting's recording plays, recovers from failures and is
 * downloaded. Answers for coming requests are queued on `service` before the step that triggers
 * them, so the order of lines within a test matters. `open` mounts the playback around a small
 * transcript whose pressed button shows the active passage, and most expectations poll because
 * media and requests take their time.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { messageOf } from '#common/message-of.ts'
import type { Meeting } from '#common/records/meeting.ts'
import type { ThreadEvent } from '#common/records/thread-event.ts'
import { publishEvent } from '#renderer/data/events/event-bus.ts'
import { Toaster } from '#renderer/kit/toaster.tsx'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'
import type { Moment } from './meeting-playback.tsx'
import type { PlaybackMedia } from './recording-addresses.ts'

/**
 * The modules below are imported dynamically because static imports would be evaluated before the
 * sign-in has finished.
 */
const { service } = await signInPage({ account: 'lively' })
const { account } = await import('#renderer/data/account.ts')
const { MeetingPlayback } = await import('./meeting-playback.tsx')
const { createRecordingPlayer } = await import('./recording-player.ts')

const { api } = account()
const meetings = await api<Meeting[]>('/meetings')
/**
 * Found while the file loads, since the table of `test.each` further down already builds file
 * names from it.
 */
const id = meetings.find(({ title }) => title === 'Launch plan')?.id ?? ''
/**
 * A passage lasts until the next start: second 12 belongs to "At 10", second 25 to "At 20".
 */
const starts = [4, 10, 20, 40]

/** A transcript whose passages are only their times; the one being played is pressed. */
function open({ active = true, moment }: { active?: boolean; moment?: Moment } = {}) {
  const view = (active: boolean) => (
    <MeetingPlayback id={id} segmentStarts={starts} active={active} moment={moment}>
      {({ available, activeIndex, seek }) =>
        starts.map((start, index) => (
          <button
            key={start}
            type="button"
            disabled={!available}
            aria-pressed={index === activeIndex}
            onClick={() => seek(start)}
          >
            {`At ${start}`}
          </button>
        ))
      }
    </MeetingPlayback>
  )
  const { place, render } = mount(view(active))
  // Looks the element up at every call, so a test doesn't hold on to one that has left the page.
  const video = () => {
    const element = place.querySelector('video')
    if (!element) throw new Error('There is no video.')
    return element
  }
  return { place, video, render, show: (active: boolean) => render(view(active)) }
}

const button = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * Undefined when no button is pressed, which the tests read as no active passage.
 */
const current = () => page.getByRole('button', { pressed: true }).query()?.textContent

/** The recording has moved, so the player needs another source. */
async function moveRecording() {
  // The order counts: this request would use up the queued answer if it came second, and the event
  // would make the player ask before the answer was ready.
  const media = await api<PlaybackMedia>(`/recordings/${id}/playback`)
  await service.next('GET /recordings/:id/playback', { body: { ...media, video: `${media.video}&moved=1` } })
  publishEvent({ event_type: 'recordings', entity_id: id } as ThreadEvent)
}

test('plays from the passage that was chosen, and goes on as it was when its source changes', async () => {
  const { video, show } = open()
  await expect.element(button('Play recording')).toBeVisible()
  expect(current()).toBeUndefined()
  await userEvent.click(button('At 20'))
  expect(current()).toBe('At 20')

  await userEvent.click(button('Play recording'))
  await userEvent.selectOptions(page.getByLabelText('Playback speed'), '1.5')
  await userEvent.click(button('Mute recording'))
  // Passing 20 shows that playback began at the chosen passage and really moves on; starting at 0
  // would take far too long.
  await expect.poll(() => video().currentTime).toBeGreaterThan(20)

  await moveRecording()
  await expect.poll(() => video().src).toContain('moved=1')
  await expect.poll(() => video().paused).toBe(false)
  expect(video().currentTime).toBeGreaterThan(20)
  // Speed and sound were set on the old source and have to carry over to the new one.
  expect(video()).toMatchObject({ playbackRate: 1.5, muted: true })

  // Here the source changes while playback is inactive. Becoming active again must not start it by
  // itself.
  show(false)
  expect(video().paused).toBe(true)
  await moveRecording()
  await expect.poll(() => video().readyState).toBe(HTMLMediaElement.HAVE_ENOUGH_DATA)
  show(true)
  await expect.element(button('Play recording')).toBeVisible()
  expect(video().paused).toBe(true)
})

test('the keys play and pause where the big button was', async () => {
  const { video } = open()
  await expect.element(button('Play recording')).toBeVisible()
  // Focus is set once. The blank pressed after Enter must reach whatever holds the focus once
  // playback has begun.
  button('Play recording').element().focus()
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => video().paused).toBe(false)
  await userEvent.keyboard(' ')
  await expect.poll(() => video().paused).toBe(true)
})

test('a recording that can’t be had leaves the transcript, and comes back when it is asked for or the network is back', async () => {
  await service.next('GET /recordings/:id/playback', { status: 403 })
  open({ moment: { seconds: 12 } })
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent('Could not load the recording. Please try again.')
  await expect.element(button('At 4')).toBeDisabled()

  // This time the addresses arrive but the video itself is refused, which gives a different
  // message.
  await service.next('GET /video', { status: 403 })
  await userEvent.click(button('Reload recording'))
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent('Could not play this recording. Try reloading it.')
  window.dispatchEvent(new Event('online'))
  await expect.element(button('Play recording')).toBeVisible()
  // The moment given at mounting marks no passage until playback starts; then second 12 falls into
  // "At 10".
  expect(current()).toBeUndefined()
  await userEvent.click(button('Play recording'))
  await expect.poll(current).toBe('At 10')
})

// An outcome is either the file name or the error text. The ending comes from the address without
// its query and keeps its case; an address without one gives mp4 for video and m4a for audio. An
// expired recording and one without addresses are both refused.
test.each([
  [{ video: 'https://media.example/film.WEBM?Expires=1' }, `meeting-${id}.WEBM`],
  [{ video: 'https://media.example/film' }, `meeting-${id}.mp4`],
  [{ audio: 'https://media.example/sound' }, `meeting-${id}.m4a`],
  [
    { video: 'https://media.example/film', expires_at: '2020-01-01' },
    'This recording is no longer available.',
  ],
  [{}, 'This recording is no longer available.'],
])('saves %o as %s', async (media, outcome) => {
  // The spread comes last, so a row with its own `expires_at` replaces the one far in the future.
  await service.next('GET /recordings/:id/playback', { body: { expires_at: '2100-01-01', ...media } })
  const download = vi.fn(async () => null)
  const player = createRecordingPlayer({ id, api, download })
  const failure = await player.save().catch(messageOf)
  const saved = download.mock.calls.map((given: unknown[]) => given[1])
  // `join` turns an undefined or null result into nothing, so a successful save leaves just the
  // name and a refused one just the message.
  expect([...saved, failure].join('')).toBe(outcome)
})

// The first way takes the whole view off the page, the second keeps it mounted but inactive.
test.each([
  { news: 'Out as its meeting is left.', leave: ({ render }: ReturnType<typeof open>) => render(null) },
  { news: 'Out as its tab is left.', leave: ({ show }: ReturnType<typeof open>) => show(false) },
])('a download that fails is told of where its user is: $news', async ({ news, leave }) => {
  // A phone downloads nothing.
  await page.viewport(1000, 700)
  // Mounted apart from the playback, so the toasts outlive the view that is left.
  mount(<Toaster />)
  const view = open()
  await expect.element(button('Play recording')).toBeVisible()
  // Queued after the player has loaded, or its first request would take this answer. Holding it
  // back lets the user leave while the download is still waiting.
  await service.next('GET /recordings/:id/playback', { hold: true, status: 503, body: { detail: news } })
  await userEvent.click(button('Download recording'))
  leave(view)
  await service.release()
  await expect.element(page.getByRole('listitem').filter({ hasText: news })).toBeInTheDocument()
})
