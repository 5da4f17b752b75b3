/*
 * Drives the screen for a new chat by keyboard, with mocks in place of selecting, creating and
 * closing. The checks follow what was typed into the message field until it reaches `onSelect`,
 * and watch which ids and names a creation asks for.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { Bot } from '#common/records/bot.ts'
import { mount } from '#renderer/mount.test-support.ts'
import '#renderer/styles/layers.css'
import { idOf, makeBot } from './bots.test-support.tsx'
import { NewChat } from './new-chat.tsx'

const onSelect = vi.fn()
const onClose = vi.fn()
const onCreate = vi.fn<(id: string, name: string) => Promise<Bot>>()
/**
 * Malik is hidden, yet must be found here.
 */
const bots = [makeBot('Alice'), makeBot('Malik', { hidden: true })]
/**
 * Null while the list is closed.
 */
const list = () => document.querySelector('[role="listbox"]')

// Mocks are emptied before mounting, so each test starts with a fresh screen and no calls.
beforeEach(() => {
  for (const mock of [onSelect, onClose, onCreate]) mock.mockReset()
  mount(<NewChat bots={bots} avatar={() => null} onSelect={onSelect} onCreate={onCreate} onClose={onClose} />)
})

test('finds a bot by name and takes along what was written', async () => {
  await userEvent.keyboard('{Tab}Hello')
  // In Safari, the Enter that has just taken an input method's suggestion.
  const taken = new KeyboardEvent('keydown', { key: 'Enter', keyCode: 229, bubbles: true })
  // Key code 229 marks a key that belongs to the input method, so this Enter must not open the
  // list.
  document.activeElement?.dispatchEvent(taken)
  expect(list()).toBeNull()
  // A real Enter leads back to the search. "ali" offers creation, Alice and Malik, with Alice
  // active; one step down reaches Malik.
  await userEvent.keyboard('{Enter}ali{ArrowDown}{Enter}')
  expect(onSelect.mock.calls).toEqual([[idOf('Malik'), 'Hello']])
  // Control and 2 take the second option, Alice. There is no seventh, so that press adds no call.
  await userEvent.keyboard('{Control>}2{/Control}{Control>}7{/Control}')
  expect(onSelect.mock.calls.slice(1)).toEqual([[idOf('Alice'), 'Hello']])
})

test('Escape takes back one thing at a time, wherever the focus is', async () => {
  await userEvent.fill(page.getByRole('combobox'), 'ali')
  await userEvent.keyboard('{Escape}')
  expect(page.getByRole('combobox').element()).toHaveProperty('value', '')
  // The emptied search lists all again: the offer to create, Alice and Malik.
  expect(list()?.childElementCount).toBe(3)
  // The first Escape emptied the search, this one closes the list, and only a further one leaves
  // the screen.
  await userEvent.keyboard('{Escape}')
  expect(list()).toBeNull()
  expect(onClose).not.toHaveBeenCalled()
  await userEvent.click(page.getByLabelText('Message Bot'))
  await userEvent.keyboard('{Escape}')
  expect(onClose).toHaveBeenCalledOnce()
})

test('a repeated creation keeps its id while the name stays', async () => {
  onCreate.mockRejectedValue(new Error('Connection lost'))
  const create = async (name: string) => {
    await userEvent.fill(page.getByRole('combobox'), name)
    await userEvent.keyboard('{Enter}')
    await expect.element(page.getByRole('alert')).toHaveTextContent('Connection lost')
  }
  await create('Zoe')
  // The trailing space is trimmed away, so this counts as the same name and must repeat the whole
  // call.
  await create('Zoe ')
  await create('Zora')
  const [first, second, third] = onCreate.mock.calls
  expect(second).toEqual(first)
  expect(third?.[0]).not.toBe(first?.[0])

  // An empty search creates a bot under the default name. The id passed to `onSelect` is that of
  // the bot in the answer.
  onCreate.mockResolvedValue(makeBot('New Bot'))
  await userEvent.clear(page.getByRole('combobox'))
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => onSelect).toHaveBeenCalledWith(idOf('New Bot'), '')
  expect(onCreate.mock.lastCall?.[1]).toBe('New Bot')
})

test('takes along what is written while the bot is being made', async () => {
  // Keeps the creation unfinished while the message is typed. The text must be read when the bot
  // arrives, not when Enter was pressed.
  const created = Promise.withResolvers<Bot>()
  onCreate.mockReturnValue(created.promise)
  await userEvent.keyboard('{Enter}')
  await userEvent.fill(page.getByLabelText('Message Bot'), 'Hello')
  created.resolve(makeBot('New Bot'))
  await expect.poll(() => onSelect).toHaveBeenCalledWith(idOf('New Bot'), 'Hello')
})
