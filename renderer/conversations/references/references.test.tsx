/*
 * Mounts the reference chips and the reply preview against a library filled with fixed rows, and
 * checks what they show and what they hand to their callbacks. The rows are loaded once and shared
 * by the tests, so a change made to the library in one test is still there in the next.
 */
import type { ReactNode } from 'react'
import { beforeAll, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { ActionItem } from '#common/records/action-item.ts'
import '#renderer/styles/layers.css'
import { library, libraryResource } from '#renderer/data/library.ts'
import { refreshLibrary, updateLibrary } from '#renderer/data/library-cache.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { GroupedReference } from './grouped-reference.tsx'
import { MessageReference } from './message-reference.tsx'
import { PersonReference } from './person-reference.tsx'
import { ReplyPreview } from './reply-preview.tsx'

/**
 * Fills a section of the library with a loader that returns the given rows.
 */
const keep = (section: string, rows: object[]) => refreshLibrary(libraryResource(section, async () => rows))

beforeAll(async () => {
  await page.viewport(1000, 700)
  // There is no `m2`, which the group test relies on for a meeting that is gone.
  await keep('meetings', [
    { id: 'm1', title: 'Review', source: 'zoom' },
    { id: 'm3', title: 'Planning' },
  ])
  await keep('action-items', [{ id: 'a1', content: 'Send the offer' }])
  await keep('people', [{ id: 'p1', name: 'Jonas Weber', email: 'j@example.com', aliases: ['old'] }])
})

/**
 * Reads the text right after mounting, without waiting for a later render.
 */
const textOf = (view: ReactNode) => mount(view).place.textContent

test('a chip has the name that its item has now, or else the one it was written with', async () => {
  const onOpen = vi.fn()
  const chip = (kind: 'bot' | 'action-item' | 'meeting', id: string) => (
    <MessageReference
      reference={{ kind, id, title: '', source: '', meetingId: '' }}
      bots={[{ id: 'b1', name: 'Milo' }]}
      onOpen={onOpen}
    >
      Old <b>name</b>
    </MessageReference>
  )
  expect(textOf(chip('bot', 'b1'))).toBe('@Milo')
  expect(textOf(chip('bot', 'gone'))).toBe('@Old name')
  // Not 'Review', although `m1` is in the library: current names are looked up for bots and action
  // items only, and with an empty title the link's own text is left.
  expect(textOf(chip('meeting', 'm1'))).toBe('Old name')
  mount(chip('action-item', 'a1'))
  // Changed after mounting, so the chip has to follow the list while it is on screen.
  updateLibrary(library.actions, () => [{ id: 'a1', content: 'Send both offers' } as ActionItem])
  await userEvent.click(page.getByRole('link', { name: 'Send both offers' }))
  expect(onOpen).toHaveBeenCalledExactlyOnceWith({
    kind: 'action-item',
    id: 'a1',
    title: 'Send both offers',
    source: '',
    meetingId: '',
  })
  // The click must not follow the chip's `href`, here `action-item:a1`.
  expect(location.href).not.toContain('action-item:')
})

test('a person is found by a former id; a stranger stays plain text', async () => {
  const { place } = mount(<PersonReference id="old">J.</PersonReference>)
  await expect.poll(() => place.querySelector('.title')?.textContent).toBe('Jonas Weber')
  const stranger = <PersonReference id="p9">J.</PersonReference>
  // Compared as HTML, to show that no element is put around the text.
  expect(mount(stranger).place.innerHTML).toBe('J.')
})

test('a group counts and previews what is left of it', async () => {
  const [onOpen, onItem] = [vi.fn(), vi.fn()]
  const group = (ids: string[]) => (
    <GroupedReference group={{ kind: 'meetings', ids }} {...{ onOpen, onItem }}>
      the meetings
    </GroupedReference>
  )
  expect(textOf(group(['m2']))).toBe('the meetings')
  mount(group(['m3', 'm2', 'm1']))
  const chip = page.getByRole('button', { name: '2 meetings' })
  await userEvent.hover(chip)
  await userEvent.hover(page.getByRole('button', { name: 'Review' }))
  // Longer than the 120 ms after which leaving the chip hides the preview. It is still there only
  // because entering the preview cancelled that timer.
  await new Promise((resolve) => setTimeout(resolve, 200))
  await userEvent.click(page.getByRole('button', { name: 'Review' }))
  expect(onItem.mock.lastCall?.[0]).toMatchObject({ kind: 'meeting', id: 'm1', title: 'Review' })
  // Choosing an item closed the preview; keyboard focus on the chip opens it again.
  await userEvent.keyboard('{Tab}')
  // A slow press that takes the focus from the chip
  await userEvent.click(page.getByRole('button', { name: 'Planning' }), { delay: 200 })
  // The press outlasted the 120 ms started by the chip's blur. Focus landing on the item clears
  // that timer, or the button would be gone before the release.
  expect(onItem).toHaveBeenCalledTimes(2)
  await userEvent.click(chip)
  // `m2` is left out, and the others keep the group's order, not the library's.
  expect(onOpen).toHaveBeenCalledExactlyOnceWith({ kind: 'meetings', ids: ['m3', 'm1'] })
  await expect.element(page.getByRole('group', { name: '2 meetings preview' })).not.toBeInTheDocument()
})

test.each([
  ['## Plan\n- one\n- **two**', 'Plan one two'],
  ['See [Review](meeting:m1?source=zoom) and [this](https://example.com)', 'See Review and this'],
  ['<img src=x onerror=alert(1)>![a chart](chart.png)', 'a chart'],
  ['', 'Earlier message'],
])('a reply to %j shows it as one line', (content, line) => {
  const { place } = mount(<ReplyPreview content={content} />)
  expect(place.textContent.replace(/\s+/g, ' ').trim()).toBe(line)
  // The words stay, but no link, list, heading or image from the message may become an element.
  expect(place.querySelector('a, ul, h2, [src=x]')).toBe(null)
})
