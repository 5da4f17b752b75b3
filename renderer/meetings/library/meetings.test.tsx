/*
 * Drives the library in a real browser against a test service: from the list to a meeting and
 * back, and through the notes and transcript of an open one. Tests mostly mount the screen through
 * one helper, then act as a user would and wait for what appears. They share the signed-in app,
 * its data and the service, so a held request, a spy or another time zone has to be undone when
 * its test finishes. Answers to coming requests are set before the step that asks for them.
 */
import { toast } from 'sonner'
import { expect, onTestFinished, test, vi } from 'vitest'
import { cdp, page, userEvent } from 'vitest/browser'
import type { Meeting } from '#common/records/meeting.ts'
import { Toaster } from '#renderer/kit/toaster.tsx'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'
import { stopTimers } from '#renderer/stop-timers.test-support.ts'

/**
 * The app's modules are imported dynamically below, because static imports would be evaluated
 * before this sign-in has run.
 */
const { service } = await signInPage({ account: 'lively' })
const { app } = await import('#renderer/app/app.ts')
const { meetingTarget } = await import('#renderer/app/place.ts')
const { library } = await import('#renderer/data/library.ts')
const { refreshLibrary, updateLibrary } = await import('#renderer/data/library-cache.ts')
const { openMeeting } = await import('../navigation.ts')
const { Meetings } = await import('./meetings.tsx')

/**
 * The place is set before mounting. With an id the meeting is therefore open from the first render
 * and the list has not been drawn yet; without one the test starts at the list.
 */
async function openMeetings(opened = '', height = 840) {
  await page.viewport(1280, height)
  app().go({ section: 'meetings', meetingTarget: meetingTarget(opened) })
  const { place } = mount(<Meetings references={{ has: () => false, toggle() {} }} />)
  Object.assign(place.style, { display: 'grid', height: '100vh' })
}

test('leads to the meeting that is opened, and back to its row, with the list as it was', async () => {
  await openMeetings()
  const row = page.getByRole('button', { name: /^Support, one month in/ })
  const manage = page.getByRole('button', { name: 'Manage Support, one month in' })
  await userEvent.click(manage)
  // Once pressed, the button is named "Cancel removing …", so nothing matches "Manage …" any more.
  await expect.element(manage).not.toBeInTheDocument()
  // The very element is kept, not just its locator. Being the same one at the end shows that the
  // list was hidden and not drawn anew.
  const drawn = row.element()
  await userEvent.click(row)
  await expect.element(page.getByRole('heading', { name: 'Support, one month in' })).toHaveFocus()
  await userEvent.click(page.getByRole('button', { name: 'Back to meetings' }))
  await expect.element(row).toHaveFocus()
  expect(row.element()).toBe(drawn)
  // The row that was being managed has its usual controls again, as hiding the list closed them.
  await expect.element(manage).toBeVisible()
})

// Here the list is drawn for the first time on the way back. The last meeting lies far below in a
// window only 300 pixels high, so the row has to be scrolled to, while the focus stays with
// whoever is in the composer.
test('leads to the row of a meeting that the page was loaded with, also from the composer', async () => {
  const oldest = (await app().account.api<Meeting[]>('/meetings')).at(-1) as Meeting
  await openMeetings(oldest.id, 300)
  const composer = document.body.appendChild(document.createElement('input'))
  onTestFinished(() => composer.remove())
  composer.focus()
  app().close({ meetingTarget: null })
  const row = page.getByRole('button', { name: new RegExp(`^${oldest.title}`) })
  await expect.element(row).toBeInViewport()
  await expect.element(composer).toHaveFocus()
})

test('leads back to the list from a meeting that was deleted elsewhere, and keeps its notes for whoever wrote them', async () => {
  await openMeetings()
  mount(<Toaster />)
  await userEvent.click(page.getByRole('button', { name: /^Catch-up with Kenji/ }))
  await userEvent.click(page.getByRole('textbox', { name: 'Meeting notes' }))
  // What is typed saves itself after a moment.
  stopTimers()
  await userEvent.keyboard('My last words')
  const id = app().get().meetingTarget?.id ?? ''
  // Deleted straight through the API, so the page knows nothing of it until the refresh below.
  await app().account.api(`/meetings/${id}`, 'DELETE')
  // Real time has to run again before the refresh and the waiting that follows.
  vi.useRealTimers()
  await refreshLibrary(library.meeting(id))
  await expect.element(page.getByRole('button', { name: /^Launch plan/ })).toBeVisible()
  // Whoever was writing presses nothing of the list.
  for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
  expect(document.activeElement).toBe(document.body)

  await expect.element(page.getByText('This meeting is no longer available.')).toBeVisible()
  await expect.element(page.getByText('Meeting not found')).not.toBeInTheDocument()
  // The message stays until it is dismissed, since it holds the only way shown here to the unsaved
  // notes.
  expect(toast.getToasts()).toMatchObject([{ duration: Number.POSITIVE_INFINITY }])
  // The spy sees the Blob that the download is made of, and the muted click keeps the browser from
  // really saving a file. The link's own name can still be read from the click's context.
  const files = vi.spyOn(URL, 'createObjectURL')
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {})
  onTestFinished(() => void vi.restoreAllMocks())
  await userEvent.click(page.getByText('Download Notes'))
  const [file] = files.mock.lastCall ?? []
  expect(await new Response(file as Blob).text()).toContain('My last words')
  expect(click.mock.contexts).toMatchObject([{ download: 'Catch-up with Kenji - notes.md' }])
})

test('leads back to the list from a meeting that cannot be drawn', async () => {
  // React logs errors that a boundary catches, which would clutter the output of a test that
  // expects one.
  vi.spyOn(console, 'error').mockReturnValue()
  onTestFinished(() => void vi.restoreAllMocks())
  await openMeetings()
  const row = page.getByRole('button', { name: /^Till makers/ })
  await expect.element(row).toBeVisible()
  // The passage lacks a speaker, which is what makes drawing this meeting fail. The bar with the
  // way back lies outside the boundary and survives.
  const utterances = [{ text: 'Nobody knows who said this', start: 0 }]
  await service.next('GET /meetings/:id', { body: { id: 'a meeting', title: 'Broken', utterances } })
  await userEvent.click(row)
  await expect.element(page.getByRole('alert')).toBeVisible()
  await userEvent.click(page.getByRole('button', { name: 'Back to meetings' }))
  await expect.element(row).toBeVisible()
})

test('copies notes as they stand there, and how they look', async () => {
  const write = vi.spyOn(navigator.clipboard, 'write').mockResolvedValue()
  onTestFinished(() => write.mockRestore())
  // Saving is held, so the copy has to come from what stands in the editor and not from an answer
  // of the service.
  await service.next('PATCH /meetings/:id', { hold: true })
  onTestFinished(() => service.release())
  await openMeetings()
  await userEvent.click(page.getByRole('button', { name: /^Support, one month in/ }))
  await userEvent.click(page.getByRole('textbox', { name: 'Meeting notes' }))
  // Everything is selected first, so the typing replaces the old notes. "[[" is how userEvent
  // writes a single "[", which makes the text "[ ] Call **Kenji**".
  await userEvent.keyboard('{Control>}a{/Control}[[ ] Call **Kenji**')
  await userEvent.click(page.getByRole('button', { name: 'Copy Notes' }))
  // One clipboard item carries both forms: the Markdown for plain editors and the drawn list for
  // rich ones.
  const [copied] = write.mock.lastCall?.[0] ?? []
  const read = async (type: string) => (await copied?.getType(type))?.text()
  expect(await read('text/plain')).toBe('- [ ] Call **Kenji**')
  expect(await read('text/html')).toMatch(/^<ul.*Call <strong>Kenji<\/strong>/)
})

// The meeting is opened from a bot's page, either directly by a reference or out of a group of
// several. In both cases Back must return to that bot and not to the library's list.
test.each(['a link', 'one of several'])(
  'Back leads from a meeting to the message that named it: %s',
  async (way) => {
    const [id = '', another = ''] = (await app().account.api<Meeting[]>('/meetings')).map(({ id }) => id)
    await openMeetings()
    app().go({ section: 'bots', selected: 'a bot' })
    if (way === 'a link') app().openReference({ kind: 'meeting', id })
    else {
      app().set({ referenceGroup: { kind: 'meetings', ids: [id, another] } })
      openMeeting(id)
    }
    await expect.element(page.getByRole('button', { name: 'Back to meetings' })).toBeVisible()
    // The step back needs an entry in the history to leave, so the test waits until one screen is
    // counted there.
    await expect.poll(() => history.state?.screens).toBe(1)
    history.back()
    // Going back is asynchronous, so the place is polled.
    await expect.poll(() => app().get()).toMatchObject({ section: 'bots', selected: 'a bot' })
  },
)

test('a press in the transcript begins to write there, and leads the recording to it', async () => {
  await openMeetings()
  await userEvent.click(page.getByRole('button', { name: /^Launch plan/ }))
  await userEvent.click(page.getByRole('tab', { name: 'Transcript' }))
  await expect.element(page.getByRole('button', { name: 'Play recording' })).toBeVisible()
  const passage = page.getByRole('textbox', { name: 'Transcript at 0:29' })
  await userEvent.click(passage)
  await expect.element(passage).toHaveFocus()
  // The passage starts at 0:29, and the recording is moved to that same second.
  await expect.poll(() => document.querySelector('video')?.currentTime).toBe(29)
  // The caret goes to the end of the passage first. Enter then makes a line break inside it and
  // doesn't begin another passage.
  await userEvent.keyboard('{Control>}{End}{/Control}{Enter}And true.')
  expect(passage.element().innerHTML).toContain('remember.<br>And true.')
})

// The corrected words no longer match the search. If the field went away with the match, the
// typing that follows the save would be lost.
test('keeps a passage that a search has found while somebody corrects it', async () => {
  await openMeetings()
  await userEvent.click(page.getByRole('button', { name: /^Launch plan/ }))
  await userEvent.click(page.getByRole('tab', { name: 'Transcript' }))
  await userEvent.fill(page.getByRole('searchbox', { name: 'Search transcript' }), 'Hannah’s till')
  const passage = page.getByRole('textbox', { name: /^Transcript at/ })
  await userEvent.click(passage)
  await userEvent.keyboard('{Control>}a{/Control}Her till')
  // Looks through the bodies of all requests so far for the corrected text, wherever in the body
  // it stands.
  const isSaved = async () =>
    (await service.requests()).some(({ body }) => JSON.stringify(body)?.includes('"text":"Her till"'))
  await expect.poll(isSaved).toBe(true)
  await userEvent.keyboard(' is old.')
  await expect.element(passage).toHaveTextContent('Her till is old.')
})

test('whoever writes in a passage or names its speaker goes on while it and its neighbours get other speakers', async () => {
  await openMeetings()
  // No other test opens this one: what is saved late makes the page drop an answer that is on its way.
  await userEvent.click(page.getByRole('button', { name: /^Design review/ }))
  await userEvent.click(page.getByRole('tab', { name: 'Transcript' }))
  await expect.element(page.getByRole('textbox', { name: 'Transcript at 0:04' })).toBeVisible()
  const { id = '' } = app().get().meetingTarget ?? {}
  // The saves stay unanswered, so no answer can replace the speakers that the test puts in.
  await service.next(`PATCH /meetings/${id}`, { hold: true })
  onTestFinished(() => service.release())

  /** Names the speakers of the last four of 52 passages, and waits until so many stand together at the end. */
  async function regroup(speakers: string, ...lengths: number[]) {
    // The first 48 passages alternate between x and y, so each is a block of its own. The four
    // names given become passages 48 to 51.
    const utterances = [...'xy'.repeat(24), ...speakers].map((speaker, index) => ({
      speaker,
      text: `Passage ${index}`,
      start: 10 * index,
      end: 10 * index + 10,
    }))
    updateLibrary(library.meeting(id), (meeting) => meeting && { ...meeting, utterances })
    // The first 47 blocks are skipped, so the count starts with passage 47, spoken by y. "AAAA"
    // gives 1 and 4, while "yyyy" joins that passage and gives a single block of 5.
    const blocks = () => [...document.querySelectorAll('.transcript-block')].slice(47)
    const lengthOf = (block: Element) => block.querySelectorAll('.transcript-fragment').length
    await expect.poll(() => blocks().map(lengthOf)).toEqual(lengths)
  }

  await regroup('AAAA', 1, 4)
  // 8:20 is second 500, so this is passage 50, the third of the four. It is parted from its
  // neighbours and joined with them while the typing goes on, and neither focus nor caret may be
  // lost.
  const passage = page.getByRole('textbox', { name: 'Transcript at 8:20' })
  await userEvent.click(passage)
  await userEvent.keyboard('{Control>}a{/Control}Parted')
  await regroup('BBAA', 1, 2, 2)
  await userEvent.keyboard(', joined')
  await regroup('yyyy', 5)
  await userEvent.keyboard(' and parted')
  await regroup('yBAB', 2, 1, 1, 1)
  await userEvent.keyboard(' again')
  expect(passage.element().textContent).toBe('Parted, joined and parted again')

  await regroup('ABCC', 1, 1, 1, 2)
  // 8:10 is second 490, which is passage 49, the second of the four.
  const speaker = page.getByRole('combobox', { name: 'Speaker at 8:10' })
  await userEvent.click(speaker)
  await userEvent.keyboard('{Control>}a{/Control}Da')
  // Passages 48 and 49 now both belong to B and would make one block. They stay apart while the
  // name of the second is being written, or its field would vanish under the typing.
  await regroup('BBAC', 1, 1, 1, 1, 1)
  await userEvent.keyboard('ra')
  await expect.element(speaker).toHaveValue('Dara')
  await userEvent.keyboard('{Escape}')
})

test('what several people said is copied with their names', async () => {
  await openMeetings()
  await userEvent.click(page.getByRole('button', { name: /^Launch plan/ }))
  await userEvent.click(page.getByRole('tab', { name: 'Transcript' }))
  // The name becomes a field.
  await userEvent.hover(page.getByRole('combobox', { name: 'Speaker at 0:08' }))
  const textAt = (time: string) => page.getByRole('textbox', { name: `Transcript at ${time}` }).element()
  // The selection runs from the start of one passage to the start of the third. It thus holds two
  // whole texts and the third speaker's name, but none of her words.
  getSelection()?.setBaseAndExtent(textAt('0:04'), 0, textAt('0:13'), 0)
  // A dispatched copy event makes the browser copy nothing by itself, so what is in this object
  // afterwards was put there by the page.
  const clipboardData = new DataTransfer()
  textAt('0:13').dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true }))
  const copied = clipboardData.getData('text/plain')
  expect(copied).toMatch(/^Thanks for making time.*\n\nTom Adeyemi \(0:08\)\nThe app is ready .*\n\nMaya/)
})

test('an action leads to its place in a long transcript, also after a search', async () => {
  const { api } = app().account
  const { id } = (await api<Meeting[]>('/meetings')).find(({ title }) => title === 'Launch plan') as Meeting
  const meeting = await api<Meeting>(`/meetings/${id}`)
  // 600 long passages of ten seconds each, with speakers taking turns so that none are joined.
  // Only a part of them can be on screen at once.
  const utterances = Array.from({ length: 600 }, (_, index) => ({
    speaker: index % 2 ? 'Ana' : 'Tom',
    text: `Passage ${index} `.repeat(40),
    start: 10 * index,
    end: 10 * index + 10,
  }))
  // Second 5255 lies in passage 525, which runs from 5250 to 5260. It is also the 87:35 on the
  // button, as 87 times 60 plus 35 is 5255.
  const action_items = meeting.action_items?.map((action) => ({ ...action, source_start: 5255 }))
  await service.next(`GET /meetings/${id}`, { body: { ...meeting, utterances, action_items } }, 9)

  await openMeetings()
  await userEvent.click(page.getByRole('button', { name: /^Launch plan/ }))
  await userEvent.click(page.getByRole('tab', { name: 'Transcript' }))
  // The search stays filled in when the tab changes, so the jump has to find its place from a
  // transcript that was narrowed before.
  await userEvent.fill(page.getByRole('searchbox', { name: 'Search transcript' }), 'Passage 5')
  await userEvent.click(page.getByRole('tab', { name: 'Notes' }))
  await userEvent.click(page.getByRole('button', { name: /^Expand/ }).first())
  await userEvent.click(page.getByRole('button', { name: '87:35 in transcript' }))
  const passage = page.getByText(/^Passage 525 /)
  await expect.element(passage).toBeInViewport()
  // All that comes on screen around it turns out higher than was thought.
  for (let frame = 0; frame < 60; frame++) await new Promise(requestAnimationFrame)
  await expect.element(passage).toBeInViewport()
  // Passage 515 is only ten further up. Its absence shows that the transcript stands at the right
  // place and not merely near it.
  await expect.element(page.getByText(/^Passage 515 /)).not.toBeInViewport()
})

test('tells when a meeting was in the time zone that the user has travelled to', async () => {
  const travelTo = (timezoneId: string) => cdp().send('Emulation.setTimezoneOverride', { timezoneId })
  onTestFinished(() => void travelTo(''))
  await travelTo('Europe/Berlin')
  // Half past eleven at night in UTC is 0:30 on March 5 in Berlin and 18:30 on March 4 in New
  // York, so the day shown depends on the zone.
  const meeting = { id: 'night', title: 'Night shift', status: 'ready', started_at: '2026-03-04T23:30:00Z' }
  await service.next('GET /meetings', { body: [meeting] }, 9)
  // Loads the list anew before mounting, so that it holds this one meeting.
  await refreshLibrary(library.meetings)
  await openMeetings()
  const row = page.getByRole('listitem').filter({ hasText: 'Night shift' })
  await expect.element(row.getByText('Mar 5')).toBeVisible()
  await travelTo('America/New_York')
  // The user comes back to the window, and the day has to follow without the list being loaded or
  // mounted again by the test.
  window.dispatchEvent(new Event('focus'))
  await expect.element(row.getByText('Mar 4')).toBeVisible()
})
