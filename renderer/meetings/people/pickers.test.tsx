/*
 * Drives the people pickers in a browser, by mouse and keyboard, and checks what the directory has
 * stored, what the callbacks got and where the focus ends up. The page is signed in first, and
 * only then are the pickers and the directory imported. Each test starts with Ana and Ben newly
 * added. A test arranges the next matching request through the service before it acts: the answer
 * can fail or be held back until release, and a request can be dropped.
 */
import { useState } from 'react'
import { toast } from 'sonner'
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { Person } from '#common/records/person.ts'
import '#renderer/styles/layers.css'
import { Toaster } from '#renderer/kit/toaster.tsx'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

let service: Awaited<ReturnType<typeof signInPage>>['service']
let directory: ReturnType<typeof import('./directory.ts').createDirectory>
/**
 * Only types are taken here, which vanish when the code runs; the modules themselves load in
 * beforeAll, after the sign-in.
 */
let AssigneePicker: typeof import('./assignee-picker.tsx').AssigneePicker
let AttendeeNameInput: typeof import('./attendee-name-input.tsx').AttendeeNameInput
let AttendeeOverflow: typeof import('./attendee-overflow.tsx').AttendeeOverflow
/**
 * Undefined until beforeEach has added them, which is why some tests check before using them.
 */
let [ana, ben]: Person[] = []

beforeAll(async () => {
  ;({ service } = await signInPage({ account: 'empty' }))
  ;({ AssigneePicker } = await import('./assignee-picker.tsx'))
  ;({ AttendeeNameInput } = await import('./attendee-name-input.tsx'))
  ;({ AttendeeOverflow } = await import('./attendee-overflow.tsx'))
  const { meetings } = await import('../meetings.ts')
  // The directory that the rows write to as well, so a change made through it reaches an open
  // picker.
  directory = meetings().directory
})

const add = (name: string, email: string) => directory.create(crypto.randomUUID(), { name, email })

beforeEach(async () => {
  await page.viewport(1000, 700)
  // A notice left from the test before could still offer a Retry, and pressNotice would find that
  // one.
  toast.dismiss()
  // The people outlast a test, so they are cleared here. The account's own person stays.
  for (const person of await directory.resource.load())
    if (!person.is_self && !person.deleted_at) await directory.remove(person)
  ana = await add('Ana Lima', 'ana@example.com')
  ben = await add('Ben Okoro', 'ben@example.com')
})

/**
 * Gives a list and not one person, so that expecting a length of 1 also fails if somebody was
 * stored twice.
 */
const stored = async (name: string) =>
  (await directory.resource.load()).filter((person) => !person.deleted_at && person.name === name)
/**
 * Wraps each key in braces: ArrowDown and Enter become {ArrowDown}{Enter}.
 */
const press = (...keys: string[]) => userEvent.keyboard(keys.map((key) => `{${key}}`).join(''))
const button = (name: string | RegExp) => page.getByRole('button', { name })
/** Beside the words, which are fields. */
const choose = (name: string, index = 0) =>
  button(name)
    .nth(index)
    .click({ position: { x: 20, y: 20 } })
/** A busy computer takes longer to use the mouse than a notice stays. */
async function pressNotice(name: string) {
  // The element's own click doesn't wait for it to appear, so this has to.
  await expect.element(button(name)).toBeInTheDocument()
  ;(button(name).element() as HTMLElement).click()
}
const field = (name: string) => page.getByRole('textbox', { name })

/**
 * Stands for an action with its assignee, with something beside it to press and to write in.
 */
function Action({ onChange }: { onChange: (person?: Person) => Promise<unknown> }) {
  const [assignee, setAssignee] = useState(ana)
  async function change(next?: Person) {
    // The assignee changes only after this has succeeded. A rejection goes on to the picker and
    // leaves the old one in place.
    await onChange(next)
    setAssignee(next)
  }
  return (
    <>
      <AssigneePicker value={assignee?.id} onChange={change} />
      <p>Beside</p>
      <textarea aria-label="Notes" style={{ width: '100%' }} />
      <Toaster />
    </>
  )
}

const showAssignee = (onChange = vi.fn(async (_?: Person) => {})) => mount(<Action onChange={onChange} />)

test('the keyboard finds somebody, and a refused choice can be made again', async () => {
  const onChange = vi.fn(async (_?: Person) => {})
  // Only the first call is refused; the second falls back to the mock that succeeds.
  onChange.mockRejectedValueOnce(new Error('The action is gone.'))
  showAssignee(onChange)
  await button('Assignee: Ana Lima').click()
  // Typed without a click into the search, so this also shows that the picker opens with the focus
  // there. The letters are found in “Ben Okoro” whatever their case.
  await userEvent.keyboard('okor')
  await expect.element(button('Select Ana Lima')).not.toBeInTheDocument()
  await press('ArrowDown', 'Enter')
  await expect.element(page.getByRole('alert')).toHaveTextContent('The action is gone.')
  await choose('Select Ben Okoro')
  await expect.element(button('Assignee: Ben Okoro')).toHaveFocus()
  // Ben twice: once for the refused choice and once for its repetition.
  expect(onChange.mock.calls).toEqual([[ben], [ben]])
})

test('whoever writes elsewhere while a choice is saved goes on there', async () => {
  // Resolved by hand, so that the choice is still being saved while the test goes on elsewhere.
  const saving = Promise.withResolvers<void>()
  showAssignee(vi.fn(() => saving.promise))
  await button('Assignee: Ana Lima').click()
  // Given up for somebody who was there already.
  await button('New person').click()
  await userEvent.keyboard('Be')
  await choose('Select Ben Okoro')
  // A touched row for somebody new would keep the popover open, but closeUnlessTouched lets it
  // close while a choice is being saved.
  await field('Notes').click()
  saving.resolve()
  await expect.element(button('Assignee: Ben Okoro')).toBeInTheDocument()
  // Without writing elsewhere the focus would return to the assignee's button, as the other tests
  // expect.
  await expect.element(field('Notes')).toHaveFocus()
})

test('Enter takes the only one whom the search has found', async () => {
  showAssignee()
  await button('Assignee: Ana Lima').click()
  // Both emails contain this, so more than one row is left and Enter chooses nobody. The next line
  // shows that the picker is still open.
  await userEvent.keyboard('example.com{Enter}')
  await expect.element(button('Select Ana Lima')).toBeVisible()
  // Selecting all first makes the new letters replace the search. Now one row is left, and Enter
  // takes it.
  await userEvent.keyboard('{Control>}a{/Control}okor{Enter}')
  await expect.element(button('Assignee: Ben Okoro')).toHaveFocus()
})

test('a name is corrected in its row; Escape first ends that', async () => {
  showAssignee()
  await button('Assignee: Ana Lima').click()
  // Ana's row, since whoever was chosen when the picker opened stands first.
  const name = field('Person name').nth(0)
  await name.fill('Ana ')
  // Saved while she is still writing: the blank stays where the next word is about to follow.
  await expect.poll(() => stored('Ana')).toHaveLength(1)
  await userEvent.keyboard('Luz')
  await expect.element(name).toHaveValue('Ana Luz')
  // Ends the editing only: the focus goes to the row's button, and the picker is still expanded.
  // The second Escape closes it.
  await press('Escape')
  await expect.poll(() => stored('Ana Luz')).toHaveLength(1)
  await expect.element(button('Assignee: Ana Luz')).toHaveAttribute('aria-expanded', 'true')
  await press('Escape')
  await expect.element(button('Assignee: Ana Luz')).toHaveFocus()
})

test('whoever a search has found stays there while their name is corrected', async () => {
  showAssignee()
  await button('Assignee: Ana Lima').click()
  await userEvent.keyboard('okor')
  await expect.element(button('Select Ana Lima')).not.toBeInTheDocument()
  await field('Person name').fill('Ben')
  // Saved while the rest of it is still to come.
  await expect.poll(() => stored('Ben')).toHaveLength(1)
  await userEvent.keyboard(' Okafor')
  await expect.poll(() => stored('Ben Okafor')).toHaveLength(1)
})

// In the first case the whole name is sent, and its failure is seen before the picker closes. In
// the second “Ana L” is sent, “Ana Luz” is typed while that request is held, and the failure comes
// after closing. Both have to end with “Ana Luz” stored.
test.each([
  { when: 'just before', sent: 'Ana Luz', failsFirst: true },
  { when: 'after', sent: 'Ana L', failsFirst: false },
])('a correction that fails $when the picker closes is offered until it is saved', async (each) => {
  const { failsFirst, sent } = each
  const name = field('Person name').nth(0)
  // Lets the held request go and waits until its failure can be read on the page.
  const fail = async () => {
    await service.release()
    await expect.element(page.getByText('Out for a moment.')).toBeInTheDocument()
  }
  showAssignee()
  await button('Assignee: Ana Lima').click()
  // Arranged before typing, since the correction is sent without any further press.
  await service.next('PATCH /people/:id', { hold: true, status: 503, body: { detail: 'Out for a moment.' } })
  await name.fill(sent)
  // Closing or typing on before the request has arrived would test another order of events.
  await expect.poll(async () => (await service.requests()).at(-1)?.method).toBe('PATCH')
  await name.fill('Ana Luz')
  if (failsFirst) await fail()
  await page.getByText('Beside').click()
  await expect.element(name).not.toBeInTheDocument()
  if (!failsFirst) await fail()

  // The first Retry fails too, which shows that the notice offers another one after that.
  await service.next('PATCH /people/:id', { status: 503, body: { detail: 'Still out.' } })
  await pressNotice('Retry')
  await expect.element(page.getByText('Still out.')).toBeInTheDocument()
  await pressNotice('Retry')
  await expect.poll(() => stored('Ana Luz')).toHaveLength(1)
  await expect.element(button('Retry')).not.toBeInTheDocument()
  await button('Assignee: Ana Luz').click()
  await expect.element(name).toHaveValue('Ana Luz')
  await expect.element(page.getByText('Out for a moment.')).not.toBeInTheDocument()
})

test('a corrected name leaves the email as somebody else has corrected it meanwhile', async () => {
  showAssignee()
  await button('Assignee: Ana Lima').click()
  const name = field('Person name').nth(0)
  // Focusing starts the edit with the person as she is before the next line changes her email.
  await name.click()
  if (ana) await directory.change(ana, { name: 'Ana Lima', email: 'luz@example.com' })
  await name.fill('Ana Luz')
  await expect.element(page.getByText(/changed elsewhere/)).toBeInTheDocument()
  // The first try was refused with a notice that she had changed elsewhere. Typing the name again
  // saves it, and the other email has to survive.
  await name.fill('Ana Luz')
  await expect.poll(() => stored('Ana Luz')).toEqual([expect.objectContaining({ email: 'luz@example.com' })])
})

test('what was typed about somebody new stays until it is saved, and is there to be chosen', async () => {
  showAssignee()
  await button('Assignee: Ana Lima').click()
  await button('New person').click()
  await userEvent.keyboard('Caro')
  // A press outside would close the picker, but something was typed about somebody new. The Save
  // button used below is still there.
  await page.getByText('Beside').click()
  // The request gets lost on its way, so the first save fails and the row offers a Retry.
  await service.next('POST /people', { drop: 'request' })
  await button('Save new person').click()
  await expect.element(page.getByRole('alert')).toBeInTheDocument()
  await button('Retry').click()
  // Whoever has just been added gets the focus on the row's button, so Enter alone chooses them.
  await expect.element(button('Select Caro')).toHaveFocus()
  await press('Enter')
  await expect.element(button('Assignee: Caro')).toBeInTheDocument()
})

// Notes lies outside, and pressing it closes the picker, as what is being saved no longer holds it
// open: no dialog is left. The search lies inside, so one stays.
test.each([
  { where: 'Notes', dialogs: 0 },
  { where: 'Search assignees', dialogs: 1 },
])('whoever goes on in “$where” while somebody new is saved stays there', async ({ where, dialogs }) => {
  showAssignee()
  await button('Assignee: Ana Lima').click()
  await button('New person').click()
  await userEvent.keyboard('Caro')
  await service.next('POST /people', { hold: true })
  await button('Save new person').click()
  const place = page.getByLabelText(where)
  await place.click()
  await userEvent.keyboard('Ben')
  await expect.poll(() => page.getByRole('dialog').elements()).toHaveLength(dialogs)
  await service.release()
  await expect.poll(() => stored('Caro')).toHaveLength(1)
  await expect.element(button('Exit new person')).not.toBeInTheDocument()
  // Creating somebody normally clears the search. It is left alone while the focus is in a field
  // outside the new person's row.
  await expect.element(place).toHaveValue('Ben')
  await expect.element(place).toHaveFocus()
})

test('somebody deleted comes back by a press', async () => {
  showAssignee()
  await button('Assignee: Ana Lima').click()
  await button('Delete Ben Okoro').click()
  await expect.element(page.getByText('Ben Okoro deleted')).toBeInTheDocument()
  expect(await stored('Ben Okoro')).toEqual([])
  // Meant for the undo, which is sent as a correction: its first try fails, and the notice then
  // offers to retry it.
  await service.next('PATCH /people/:id', { status: 503, body: { detail: 'Out for a moment.' } })
  await pressNotice('Undo')
  await pressNotice('Retry undo')
  await expect.element(page.getByText('Person restored')).toBeInTheDocument()
  expect(await stored('Ben Okoro')).toHaveLength(1)
})

// The expected values are the arguments of save: the new name, the old one, and the directory's
// person if one was chosen. Undefined in place of the list means that save must not be called. The
// first case also shows that blanks around a name are dropped.
test.each([
  { name: 'typed', act: () => userEvent.keyboard(' Carla {Enter}'), saved: ['Carla', 'Ana', undefined] },
  {
    name: 'typed, and left past the button behind it',
    // The first Tab only reaches the button behind the field; the second leaves it, and that
    // saves.
    act: () => userEvent.keyboard('Carla{Tab}{Tab}'),
    saved: ['Carla', 'Ana', undefined],
  },
  { name: 'given up', act: () => userEvent.keyboard('Carla{Escape}'), saved: undefined },
  { name: 'given up after a blank', act: () => userEvent.keyboard('Carla {Escape}'), saved: undefined },
  {
    name: 'chosen, the name being the same',
    // Two rows are called Ana, and the second is the directory's. Although the name stays the
    // same, the choice is saved, as it brings a person with an email.
    act: () => choose('Select Ana', 1),
    saved: ['Ana', 'Ana', expect.objectContaining({ email: 'other@example.com' })],
  },
])('an attendee is $name', async ({ act, saved }) => {
  // Ana Lima would also answer to “Select Ana” and shift the index used above.
  if (ana) await directory.remove(ana)
  if (ben) await directory.remove(ben)
  await add('Ana', 'other@example.com')
  await add('Dora', 'dora@example.com')
  const save = vi.fn(async () => {})
  const key = crypto.randomUUID()
  mount(
    <AttendeeNameInput
      value="Ana"
      draftKey={key}
      excludedNames={['Dora']}
      save={save}
      onRemove={async () => {}}
    />,
  )
  const name = page.getByRole('combobox', { name: 'Attendee name: Ana' })
  await name.click()
  await expect.element(button('Select Ana').nth(1)).toBeInTheDocument()
  await expect.element(button('Select Dora')).not.toBeInTheDocument()
  await act()
  // Waits for the picker to close, since a save not yet called would prove little while it is
  // still open.
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  if (saved) await expect.poll(() => save.mock.calls).toEqual([saved])
  else expect(save).not.toHaveBeenCalled()
})

test('Escape leaves a name among all attendees first, and then their list', async () => {
  const names = Array.from({ length: 9 }, (_, index) => `Attendee number ${index + 1}`)
  const render = (name: string) => <AttendeeNameInput value={name} draftKey={name} save={async () => {}} />
  // The page's shortcuts leave a key that somebody else has taken.
  const shortcuts = vi.fn(({ defaultPrevented }: KeyboardEvent) => defaultPrevented)
  // On the window, which a key reaches after the page's elements, so the listener sees whether one
  // of them has taken it.
  addEventListener('keydown', shortcuts)
  onTestFinished(() => removeEventListener('keydown', shortcuts))
  mount(<AttendeeOverflow names={names} person={() => undefined} render={render} />)
  await button('Show all attendees').click()
  const list = page.getByRole('dialog', { name: 'All attendees' })
  await list.getByRole('combobox').first().click()
  // Leaves the first name but not its place in the list: the next Tab comes to the second.
  await press('Escape')
  await press('Tab')
  await expect.element(list.getByRole('combobox').nth(1)).toHaveFocus()
  // An arrow key followed by Escape doesn't lose the place either, and Tab comes to the second
  // name again.
  await press('ArrowDown')
  await press('Escape')
  await press('Tab')
  await expect.element(list.getByRole('combobox').nth(1)).toHaveFocus()
  await list.getByRole('combobox').last().click()
  // Takes away only the picker of the last name; the list around it needs an Escape of its own.
  await press('Escape')
  await expect.element(page.getByRole('dialog', { name: 'Choose attendee' })).not.toBeInTheDocument()
  await expect.element(list).toBeVisible()
  await press('Escape')
  await expect.element(list).not.toBeInTheDocument()
  await expect.element(button('Show all attendees')).toHaveFocus()
  // The last key was the Escape that closed the list, and it has to arrive as already taken.
  expect(shortcuts).toHaveLastReturnedWith(true)
})

test('whoever writes elsewhere while a chosen person’s corrected name is saved goes on there', async () => {
  const save = vi.fn(async () => {})
  mount(
    <>
      <AttendeeNameInput value="Dora" draftKey={crypto.randomUUID()} save={save} />
      <textarea aria-label="Notes" style={{ width: '100%' }} />
    </>,
  )
  await page.getByRole('combobox').click()
  // Choosing waits for the corrected name to be stored, so holding this request keeps the choice
  // open while the test moves to the notes.
  await service.next('PATCH /people/:id', { hold: true })
  await field('Person name').last().fill('Ben Okafor')
  await choose('Select Ben Okafor')
  await field('Notes').click()
  await service.release()
  // The attendee gets the corrected name and not the one that Ben had when the picker opened.
  await expect.poll(() => save.mock.calls).toEqual([['Ben Okafor', 'Dora', expect.anything()]])
  await expect.element(field('Notes')).toHaveFocus()
})
