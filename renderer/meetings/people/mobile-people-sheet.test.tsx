/*
 * Drives the assignee picker in a real page with the phone layout, with the people directory and
 * its test service behind it. Each test starts with the picker opened and Ana as the assignee. A
 * choice made in it reaches `onChange` only by the 'Select' button, while deleting the assignee
 * may call it directly. Ben and whoever else a test adds stay for the rest of the file; only Ana
 * is made anew and removed each time.
 */
import { useState } from 'react'
import { toast } from 'sonner'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import type { Person } from '#common/records/person.ts'
import '#renderer/styles/layers.css'
import { Toaster } from '#renderer/kit/toaster.tsx'
import { mount } from '#renderer/mount.test-support.ts'
import { showPhone } from '#renderer/phone.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

let service: Awaited<ReturnType<typeof signInPage>>['service']
let directory: ReturnType<typeof import('./directory.ts').createDirectory>
let AssigneePicker: typeof import('./assignee-picker.tsx').AssigneePicker
let ana: Person
/**
 * `Action` awaits this before it sets the assignee, so a rejection leaves the old one standing.
 */
const onChange = vi.fn(async (_?: Person) => {})

beforeAll(async () => {
  ;({ service } = await signInPage({ account: 'empty' }))
  ;({ AssigneePicker } = await import('./assignee-picker.tsx'))
  const { meetings } = await import('../meetings.ts')
  directory = meetings().directory
  await add('Ben Okoro')
})

const add = (name: string) => directory.create(crypto.randomUUID(), { name, email: '' })
/**
 * Exact, because a name is otherwise matched as any part of the label, whatever its case.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * Matches a part of the label, so the text must belong to one person only: 'Dora 11' would also
 * find 'Dora 11 b'.
 */
const choice = (name: string) => page.getByRole('radio', { name })

beforeEach(async () => {
  await showPhone()
  toast.dismiss()
  // Ana has to exist before the mount, since `Action` takes her as its first state.
  ana = await add('Ana Lima')
  onChange.mockReset()
  mount(<Action />)
  await button('Assignee: Ana Lima').click()
  // Vitest runs the returned function after the test. Some tests have deleted Ana by then, so a
  // failure here is ignored.
  return () => directory.remove(ana).catch(() => {})
})

function Action() {
  const [assignee, setAssignee] = useState<Person | undefined>(ana)
  async function change(next?: Person) {
    await onChange(next)
    setAssignee(next)
  }
  return (
    <>
      <AssigneePicker value={assignee?.id} name={assignee?.name} showName onChange={change} />
      <Toaster />
    </>
  )
}

async function deleteAna() {
  await button('Edit Ana Lima').click()
  await button('Delete person').click()
  // The button that confirms has the same name as the one that asks, so it is looked for inside
  // the dialog.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete person' }).click()
}

test('what is told meanwhile doesn’t cover the tick', async () => {
  toast.success('Attendee renamed')
  const edges = () => {
    const tick = button('Select').element().getBoundingClientRect()
    const told = page
      .getByRole('listitem')
      .filter({ hasText: 'Attendee renamed' })
      .element()
      .getBoundingClientRect()
    return { isUp: tick.top < 60, isFree: told.top > tick.bottom && told.top < 120 }
  }
  // Polled until both have come to rest: the tick within the top 60 pixels, the toast wholly below
  // it but starting above 120.
  await expect.poll(edges).toEqual({ isUp: true, isFree: true })
})

test('somebody new is chosen at once, and given the action by the tick', async () => {
  await button('New person').click()
  await page.getByLabelText('Person email').fill('caro@example')
  await page.getByLabelText('Person name').fill('Caro Diaz')
  // The name is filled in already, so only the unfinished email can keep the button disabled.
  await expect.element(button('Save')).toBeDisabled()
  await page.getByLabelText('Person email').fill('caro@example.com')
  await button('Save').click()
  await expect.element(choice('Caro Diaz')).toBeChecked()
  await button('Select').click()
  await expect.element(button('Assignee: Caro Diaz')).toBeInTheDocument()
  // Exactly one call: saving the new person checks them in the list, but the action hears of it
  // only after 'Select'.
  expect(onChange.mock.calls).toEqual([[expect.objectContaining({ email: 'caro@example.com' })]])
})

test('a correction refused for somebody else’s is saved by the next try', async () => {
  await button('Edit Ana Lima').click()
  // Changes the record behind the open form, so that what the form expects to find at the service
  // is out of date.
  await directory.change(ana, { name: 'Anna Lima', email: '' })
  await page.getByLabelText('Person name').fill('Ana Luz')
  await button('Save').click()
  await expect.element(page.getByText(/changed elsewhere/)).toBeVisible()
  // After a 409 `directory.change` remembers the stored record for the one it was given, so the
  // same record passed again is compared with 'Anna Lima' and goes through.
  await button('Save').click()
  await expect.element(choice('Ana Luz')).toBeVisible()
})

test('Back leads from somebody new to the people, whatever was typed', async () => {
  await button('New person').click()
  await page.getByLabelText('Person name').fill('Caro')
  history.back()
  await expect.element(choice('Ana Lima')).toBeVisible()
})

test('somebody new stands in sight of a long list’s reader, above what floats over its end', async () => {
  for (let count = 1; count <= 12; count += 1) await add(`Dora ${count}`)
  await button('New person').click()
  await page.getByLabelText('Person name').fill('Dora 11 b')
  await button('Save').click()
  await expect.element(choice('Dora 11 b')).toBeChecked()
  // The space between the chosen person's lower edge and the button's upper edge; below zero, the
  // button would cover them. It is polled because the list may still be scrolling.
  const gap = () =>
    button('New person').element().getBoundingClientRect().top -
    choice('Dora 11 b').element().getBoundingClientRect().bottom
  await expect.poll(gap).toBeGreaterThanOrEqual(0)
})

test('whoever is deleted has nothing to do any more, unless the action is somebody else’s by then', async () => {
  await deleteAna()
  await expect.element(button('Person deleted · Undo')).toBeEnabled()
  // The action was Ana's, so her deletion takes it away with a single call for nobody.
  expect(onChange.mock.calls).toEqual([[undefined]])
  await button('Person deleted · Undo').click()
  // Undo brings her back to the list, but she isn't chosen again.
  await expect.element(choice('Ana Lima')).not.toBeChecked()
})

test('a deletion that takes its time leaves a newer choice alone', async () => {
  // The DELETE stays unanswered until `release`, so Ben is chosen and confirmed while it is under
  // way.
  await service.next('DELETE /people/:id', { hold: true })
  await deleteAna()
  await choice('Ben Okoro').click()
  await button('Select').click()
  await expect.element(button('Assignee: Ben Okoro')).toBeInTheDocument()
  await service.release()
  await expect
    .poll(async () => (await directory.resource.load()).find(({ id }) => id === ana.id)?.deleted_at)
    .toBeTruthy()
  // Ben's is the only call. A further one with undefined would mean that the late deletion had
  // taken the action from him.
  expect(onChange.mock.calls).toEqual([[expect.objectContaining({ name: 'Ben Okoro' })]])
})

test('a refused deletion leaves everything as it was', async () => {
  // A status below 500 is a plain refusal: `directory.remove` puts Ana back where she was and
  // throws, and the service's detail ends the message.
  await service.next('DELETE /people/:id', { status: 403, body: { detail: 'Not allowed.' } })
  await deleteAna()
  await expect
    .element(page.getByText('Could not delete person. It has been restored. Not allowed.'))
    .toBeInTheDocument()
  await expect.element(choice('Ana Lima')).toBeChecked()
  await expect.element(button('Person deleted · Undo')).not.toBeInTheDocument()
  expect(onChange).not.toHaveBeenCalled()
})

test('whoever stays deleted, although the action couldn’t be taken from them, isn’t called restored', async () => {
  onChange.mockRejectedValueOnce(new Error('The action is gone.'))
  // This fails the restore that `directory.remove` tries once the action couldn't be changed. Ana
  // therefore stays deleted, the error is only reported, and Undo is still offered.
  await service.next('PATCH /people/:id', { status: 503 })
  await deleteAna()
  await expect.element(page.getByText('The action is gone.')).toBeInTheDocument()
  await expect.element(page.getByText(/has been restored/)).not.toBeInTheDocument()
  // The 503 was spent on that first restore, so this one gets through.
  await button('Person deleted · Undo').click()
  await expect.element(choice('Ana Lima')).toBeInTheDocument()
})
