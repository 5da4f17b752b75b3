/*
 * Checks the search by itself against the real catalogue, then the keyboard in a mounted picker.
 * The second test keeps one spy for both renders, so its last count includes the choice made
 * before saving.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import '#renderer/styles/layers.css'
import { mount } from '#renderer/mount.test-support.ts'
import { emojiCatalogue } from './emoji-catalogue.ts'
import { EmojiPicker } from './emoji-picker.tsx'
import { searchEmoji } from './search-emoji.ts'

test.each([
  ['RED_heart ', '❤️'],
  ['cat', '🐈'],
  ['Flag Japan', '🇯🇵'],
  ['heart  eyes', '🥰'],
  ['🦊', '🦊'],
  ['no such thing', undefined],
])('a search for %j finds %s first', (search, first) => {
  expect(searchEmoji(emojiCatalogue, search)[0]?.emoji).toBe(first)
})

test('the arrow keys go through the grid and stop at its ends; nothing is chosen while a choice is saved', async () => {
  const onSelect = vi.fn()
  const { render } = mount(<EmojiPicker saving={false} onSelect={onSelect} columns={6} />)
  await expect.element(page.getByRole('heading', { name: 'Smileys & emotion' })).toBeVisible()
  const at = () => emojiCatalogue.findIndex(({ emoji }) => emoji === document.activeElement?.textContent)
  // The first key goes from the search to item 0, the second adds 6 columns, the third adds 1:
  // item 7.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{ArrowRight}')
  expect(at()).toBe(7)
  // From 7 to 1, then to -5, which is held at 0.
  await userEvent.keyboard('{ArrowUp}{ArrowUp}')
  expect(at()).toBe(0)
  await userEvent.keyboard('{End}{ArrowDown}{Enter}')
  expect(onSelect).toHaveBeenCalledExactlyOnceWith(emojiCatalogue.at(-1)?.emoji)

  render(<EmojiPicker saving onSelect={onSelect} />)
  await userEvent.fill(page.getByRole('searchbox'), 'cat')
  await userEvent.keyboard('{Enter}')
  // Still the one call from above: Enter in the search chose nothing while saving.
  expect(onSelect).toHaveBeenCalledOnce()
})
