/*
 * Runs the people directory against a test service whose next answer to a given route can be lost,
 * refused or made an error. The account is signed in once for the file. Before each test the list
 * is reloaded and a fresh Ana is made under a random id, so people of earlier tests may still be
 * there. Results are checked with `stored`, which loads the list anew, because the directory's own
 * list is changed ahead of the service when somebody is removed.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import type { Person } from '#common/records/person.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

let service: Awaited<ReturnType<typeof signInPage>>['service']
let directory: ReturnType<typeof import('./directory.ts').createDirectory>
let ana: Person

beforeAll(async () => {
  ;({ service } = await signInPage({ account: 'empty' }))
  const { meetings } = await import('../meetings.ts')
  directory = meetings().directory
})

beforeEach(async () => {
  await directory.reload()
  ana = await directory.create(crypto.randomUUID(), { name: 'Ana', email: '' })
})

/** As the service has them. */
const stored = async ({ id }: Pick<Person, 'id'>) =>
  (await directory.resource.load()).find((person) => person.id === id)

test.each([
  { name: 'no answer came', interference: { drop: 'answer' } as const },
  { name: 'the answer was an error', interference: { status: 502 } },
])('what was corrected after $name is what counts', async ({ interference }) => {
  // Both tries use this one id. After a lost answer the first has already made 'Bne', so a record
  // still named that way fails `isAs` in `create` and is corrected through `change`; after the 502
  // the second try makes the person.
  const id = crypto.randomUUID()
  const isMade = 'drop' in interference
  await service.next('POST /people', interference)
  // Neither can the list be read, to see whether somebody was made.
  await service.next('GET /people', { status: 503 })
  // `create` looks in the list after a failed POST. The 503 makes that fail too, so the first
  // error is thrown; it also uses up the interference, and the `stored` below can read again.
  await expect(directory.create(id, { name: 'Bne', email: '' })).rejects.toThrow()
  expect((await stored({ id }))?.name).toBe(isMade ? 'Bne' : undefined)

  const made = await directory.create(id, { name: 'Ben ', email: 'ben@example.com' })
  expect(made).toMatchObject({ id, name: 'Ben', email: 'ben@example.com' })
  expect(await stored({ id })).toMatchObject({ name: 'Ben', email: 'ben@example.com' })
})

test('a change that has arrived is saved, with or without an answer', async () => {
  await service.next('PATCH /people/:id', { drop: 'answer' })
  // The answer is lost, but the list read afterwards holds the wished name and no email, so
  // `change` resolves with that record instead of throwing.
  const changed = await directory.change(ana, { name: 'Ana Lima', email: '' })
  expect(changed.name).toBe('Ana Lima')
})

test('what somebody else has changed is refused once, and replaced by the next try', async () => {
  await directory.change(ana, { name: 'Anna', email: '' })
  const change = (known: Person) => directory.change(known, { name: 'Ana Lima', email: '' })
  // `ana` still says 'Ana', which is sent as the expected name, while the service has 'Anna' by
  // now.
  await expect(change(ana)).rejects.toThrow('This was changed elsewhere')
  const newest = await stored(ana)
  if (newest) await change(newest)
  expect((await stored(ana))?.name).toBe('Ana Lima')
})

test.each([
  { name: ' ', email: '', error: 'Enter a name.' },
  { name: 'Ana', email: 'ana@example', error: 'Enter a valid email.' },
])('nothing is sent of $name $email', async ({ error, ...fields }) => {
  // `checked` throws before `change` calls the service, so the count of requests must stay the
  // same. 'ana@example' fails for want of a dot after the @.
  const before = (await service.requests()).length
  await expect(directory.change(ana, fields)).rejects.toThrow(error)
  expect(await service.requests()).toHaveLength(before)
})

// A 403 counts as refused without another look. A dropped request or answer has no status, so
// `remove` reads the list again and lets `deleted_at` decide whether to put the person back and
// throw, or to resolve.
test.each([
  { name: 'is refused', interference: { status: 403, body: { detail: 'No.' } }, isThere: true },
  { name: 'never arrives', interference: { drop: 'request' } as const, isThere: true },
  { name: 'gets no answer', interference: { drop: 'answer' } as const, isThere: false },
])('a deletion that $name leaves the list as it is at the service', async ({ interference, isThere }) => {
  await service.next('DELETE /people/:id', interference)
  const removal = directory.remove(ana)
  await (isThere ? expect(removal).rejects.toThrow() : removal)
  expect(!(await stored(ana))?.deleted_at).toBe(isThere)
})

// The DELETE itself succeeds here. When `follow` rejects, `remove` restores the person with a
// PATCH and then passes the error on, which is why `deleted_at` is null again.
test('nobody is deleted without what has to follow', async () => {
  const follow = () => Promise.reject(new Error('The meeting is locked.'))
  await expect(directory.remove(ana, follow)).rejects.toThrow('The meeting is locked.')
  expect((await stored(ana))?.deleted_at).toBeNull()
})
