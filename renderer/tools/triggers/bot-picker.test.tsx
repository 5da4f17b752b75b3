/*
 * Drives the picker in a real page through its three ways of working: a menu that adds one bot, a
 * single bot added without a menu, and a choice of several where adding is barred. Each test
 * mounts its own picker and checks which bot reaches onSelect and where the focus or the menu ends
 * up.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { Bot } from '#common/records/bot.ts'
import '#renderer/styles/layers.css'
import { Dialog } from '#renderer/kit/dialog.tsx'
import { mount } from '#renderer/mount.test-support.ts'
import { BotPicker } from './bot-picker.tsx'

/**
 * The id equals the name, so names can serve as selectedIds below. The order matters too: Nora is
 * first, Felix second and Otto last.
 */
const bots = ['Nora', 'Felix', 'Scout', 'Ines', 'Otto'].map((name) => ({ id: name, name }) as Bot)
const opener = page.getByRole('button', { name: 'Add New Email trigger' })
const focused = () => document.activeElement?.textContent

test('a menu is used by keyboard alone, and Escape leaves the dialog around it open', async () => {
  const onSelect = vi.fn()
  const onClose = vi.fn()
  mount(
    <Dialog title="Apps" onClose={onClose}>
      <BotPicker bots={bots} label="Add New Email trigger" onSelect={onSelect} />
    </Dialog>,
  )
  await userEvent.click(opener)
  expect(focused()).toBe('Nora')
  await userEvent.keyboard('{ArrowUp}')
  // Up from the first item wraps round to the last.
  expect(focused()).toBe('Otto')
  await userEvent.keyboard('{ArrowDown}{Escape}')
  await expect.element(opener).toHaveFocus()
  // Enter opens the menu again, End goes to Otto, and Tab closes it with the focus back on the
  // opener, not on whatever follows it.
  await userEvent.keyboard('{Enter}{End}{Tab}')
  await expect.element(opener).toHaveFocus()
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
  // The reopened menu starts at Nora, so one step down chooses Felix, bots[1].
  await userEvent.keyboard('{Enter}{ArrowDown}{Enter}')
  expect(onSelect).toHaveBeenCalledExactlyOnceWith(bots[1])
  await expect.element(opener).toHaveFocus()
  expect(onClose).not.toHaveBeenCalled()
})

test('the only bot is added at once', async () => {
  const onSelect = vi.fn()
  mount(<BotPicker bots={bots.slice(0, 1)} label="Add New Email trigger" onSelect={onSelect} />)
  await expect.element(opener).not.toHaveAttribute('aria-haspopup')
  await userEvent.click(opener)
  expect(onSelect).toHaveBeenCalledExactlyOnceWith(bots[0])
})

test('where no bot can be added, those that are chosen can still be taken away', async () => {
  const onSelect = vi.fn()
  mount(
    <BotPicker
      bots={bots}
      label="Notify"
      selectedIds={['Felix', 'Otto']}
      canAdd={false}
      onSelect={onSelect}
    />,
  )
  await userEvent.click(page.getByRole('button', { name: 'Notify', exact: true }))
  // Nora is marked aria-disabled, and an ordinary click would wait for her to become enabled;
  // force clicks anyway, and onSelect must not hear of it.
  await userEvent.click(page.getByRole('menuitemcheckbox', { name: 'Nora' }), { force: true })
  await userEvent.click(page.getByRole('menuitemcheckbox', { name: 'Felix' }))
  expect(onSelect).toHaveBeenCalledExactlyOnceWith(bots[1])
  // With selectedIds given, a choice leaves the menu open for the next one.
  await expect.element(page.getByRole('menu')).toBeVisible()
})
