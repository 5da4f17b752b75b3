/*
 * Tries the screen of actions in a real browser, from the press of a key to what the simulated
 * service has stored. `service.next` decides how the next request of a kind fares: held until
 * `release`, delayed, refused, or lost on its way there or back; it has to be called before the
 * step that sends the request. What is shown is looked up on the page, what is saved through
 * `stored`, and the two are compared by polling, as saving goes on in the background. The sign-in
 * happens once for all tests, so they give back what they change in shared state, such as the
 * search.
 */
import { toast } from 'sonner'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { ActionItem } from '#common/records/action-item.ts'
import { returnFocusAfterWork } from '#renderer/kit/return-focus-after-work.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { showPhone } from '#renderer/phone.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'
import '#renderer/styles/layers.css'

/**
 * The imports below are dynamic so that they run after the sign-in; static ones would be evaluated
 * before this line.
 */
const { service } = await signInPage({ account: 'lively' })
const { app } = await import('#renderer/app/app.ts')
const { account } = await import('#renderer/data/account.ts')
const { library } = await import('#renderer/data/library.ts')
const { refreshLibrary, updateLibrary } = await import('#renderer/data/library-cache.ts')
const { Toaster } = await import('#renderer/kit/toaster.tsx')
const { meetings } = await import('../meetings.ts')
const { Actions } = await import('./actions.tsx')

const { api } = account()
/**
 * Asks the service itself, past the library, which shows changes before they are saved.
 */
const stored = () => api<ActionItem[]>('/action-items')
const storedTitles = async () => (await stored()).map(({ content }) => content)
const references = { has: () => false, toggle() {} }
/**
 * Names are matched in part, so the beginning of a title is enough to find its row, field or box.
 */
const row = (title: string) =>
  page.getByRole('listitem').filter({ has: page.getByLabelText(`Complete ${title}`) })
const titleField = (title: string) => page.getByRole('textbox', { name: `Action title: ${title}` })
const box = (title: string) => page.getByRole('checkbox', { name: `Complete ${title}` })

const screen = (
  <>
    <Actions references={references} />
    <Toaster />
  </>
)

// Phone tests leave a small window and perhaps the class of the web app behind; each test begins
// in the wide layout. The promise is returned so that the test waits for the new size.
beforeEach(() => {
  document.documentElement.classList.remove('web-app')
  return page.viewport(1280, 840)
})

test('keeps the blank that somebody makes before going on, though the service leaves it out', async () => {
  mount(screen)
  const field = titleField('Renew the train card')
  await userEvent.fill(field, 'Call the ')
  await expect.poll(storedTitles).toContain('Call the')
  // The list now has 'Call the' without its blank. Were the field to take that over, the next word
  // would make it 'Call theprinter'.
  await refreshLibrary(library.actions)
  await userEvent.keyboard('printer')
  await userEvent.keyboard('{Enter}')
  await expect.poll(storedTitles).toContain('Call the printer')
})

test('keeps what a search has found while somebody writes in it', async () => {
  mount(screen)
  meetings().set({ search: 'photo' })
  await expect.element(titleField('Find out which')).not.toBeInTheDocument()
  // The new title no longer matches 'photo', yet its row has to stay, or the keyboard would have
  // nowhere to write the rest of the word.
  await userEvent.fill(titleField('Ask Hannah for a photo of her till'), 'Ask Hannah for a pic')
  await expect.poll(storedTitles).toContain('Ask Hannah for a pic')
  await userEvent.keyboard('ture')
  await expect.poll(storedTitles).toContain('Ask Hannah for a picture')
  // A new search chooses afresh: 'Ask Hannah for a picture' isn't kept any longer, and nothing
  // else matches.
  meetings().set({ search: 'photos' })
  await expect.element(page.getByText('No matches found.')).toBeVisible()
  // The search belongs to `meetings()`, not to the mounted screen, so it would go on hiding rows
  // in later tests.
  meetings().set({ search: '' })
})

test('leads the keyboard back from below to the last of many actions', async () => {
  const [action] = (await stored()) as [ActionItem]
  // One day apart each, so that with the newest first the one of 59 days ago is the last row.
  const many = Array.from({ length: 60 }, (_, days) => ({
    ...action,
    id: crypto.randomUUID(),
    content: `${days} days old`,
    created_at: new Date(Date.now() - days * 86_400_000).toISOString(),
  }))
  // In a box of 200 px the last rows are far out of view, where a row has just its words. The last
  // one is exempt through `isLast`: without its buttons, Shift+Tab from below would miss it.
  const { place } = mount(
    <>
      <div style={{ height: 200, overflow: 'auto' }}>{screen}</div>
      <button type="button">Below</button>
    </>,
  )
  await refreshLibrary(library.actions)
  // These actions are put into the library alone. The service doesn't have them, so reading the
  // list again at the end removes them.
  updateLibrary(library.actions, () => many)
  onTestFinished(() => refreshLibrary(library.actions))
  await expect.element(page.getByText('59 days old').first()).toBeInTheDocument()
  place.querySelector<HTMLElement>(':scope > button')?.focus()
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}')
  await expect.element(page.getByRole('button', { name: 'Manage 59 days old' })).toHaveFocus()
})

test('ticks several actions while the service still thinks about the first', async () => {
  mount(screen)
  const titles = [
    'Tell the four waiting shops the price',
    'Find out which old tills can send their stock',
    'Decide who answers the phone on Saturdays',
  ]
  // Holds the answer to the first tick. The other two go through meanwhile, as `waiting` lists
  // single actions and doesn't block the whole list.
  await service.next('PATCH /action-items/:id', { hold: true })
  for (const title of titles) await userEvent.click(box(title))
  // The first one waits for its answer: pressing it again changes nothing.
  box(titles[0] ?? '')
    .element()
    .dispatchEvent(new MouseEvent('click', { bubbles: true }))
  await service.release()
  const ticked = async () =>
    (await stored()).filter(({ completed }) => completed).map(({ content }) => content)
  // The box already shows the tick while its answer is out. If the second press were let through,
  // it would send `completed: false`, and the first title would be missing here.
  await expect.poll(ticked).toEqual(expect.arrayContaining(titles))
})

test('ticks an action although the first request was lost on its way', async () => {
  mount(screen)
  const title = 'Write down the ten questions of the first day'
  // The service never sees this request. Without a status to go by, `choose` reads the list, finds
  // the action still unticked as before, and sends the tick a second time.
  await service.next('PATCH /action-items/:id', { drop: 'request' })
  await userEvent.click(box(title))
  const isTicked = async () => (await stored()).find(({ content }) => content === title)?.completed
  await expect.poll(isTicked).toBe(true)
  await expect.element(box(title)).toBeChecked()
})

test('leaves an action to whom somebody else gave it before a lost choice can be repeated', async () => {
  const [action, ...others] = await stored()
  const people = others.map(({ assignee_person_id: id }) => id)
  // Two different people, neither of them the one who has the action now; the set drops repeated
  // ids.
  const [wished, chosen] = new Set(people.filter((id) => id !== action?.assignee_person_id))
  if (!action || !wished || !chosen) throw new Error('Too few people have something to do')
  // The page doesn't know it yet.
  await api(`/action-items/${action.id}`, 'PATCH', { assignee_person_id: chosen })
  await service.next('PATCH /action-items/:id', { drop: 'request' })
  // `action` still names the former person, as a page does that hasn't read the list since. After
  // the lost request `choose` finds `chosen` there, which is neither what was wished nor what was
  // known, so it rejects and sends nothing more.
  const choice = meetings().actions.choose(action, { assignee: '', assignee_person_id: wished })
  await expect(choice).rejects.toThrow()
  expect((await stored()).find(({ id }) => id === action.id)?.assignee_person_id).toBe(chosen)
})

test('takes a tick back that was refused, and puts a removed action back in its place', async () => {
  mount(screen)
  const title = 'Get back to Elena about gift cards'
  // A 422 is a final answer: the list isn't read for it, the tick goes back straight away, and the
  // `detail` is what the user reads.
  await service.next('PATCH /action-items/:id', { status: 422, body: { detail: 'Not now.' } })
  await userEvent.click(box(title))
  await expect.element(page.getByText('Not now.')).toBeVisible()
  await expect.element(box(title)).not.toBeChecked()

  // The labels in the order of the page, so that the comparison at the end also shows whether the
  // row is back in its old place.
  const boxes = () => [...document.querySelectorAll('.checkbox')].map((each) => each.ariaLabel)
  const before = boxes()
  // Held first, so that the row can be seen to go before the refusal brings it back.
  await service.next('DELETE /action-items/:id', { hold: true, status: 403, body: { detail: 'Not yours.' } })
  await userEvent.hover(row(title))
  await userEvent.click(page.getByRole('button', { name: `Manage ${title}` }))
  await userEvent.click(page.getByRole('button', { name: 'Remove', exact: true }))
  await expect.poll(boxes).not.toContain(`Complete ${title}`)
  await service.release()
  await expect.element(page.getByText('Not yours.')).toBeVisible()
  await expect.poll(boxes).toEqual(before)
})

test('knows a saved text again whose answer was lost, and replaces what somebody else wrote meanwhile', async () => {
  mount(screen)
  // The new title arrives, but the page isn't told. It has to read the list, find its own text
  // there and count it as saved, without showing a failure.
  await service.next('PATCH /action-items/:id', { drop: 'answer' })
  await userEvent.fill(titleField('Try the morning list with two shops'), 'Try it with three shops')
  await userEvent.keyboard('{Enter}')
  await expect.element(titleField('Try it with three shops')).toBeVisible()
  await expect.poll(storedTitles).toContain('Try it with three shops')
  expect(document.querySelector('.save-state.failed')).toBeNull()

  const { id } = (await stored()).find(({ content }) => content === 'Try it with three shops') as ActionItem
  // Written past the page, which still believes that it replaces 'three shops'. It sends that
  // along as `expected`, so the save fails at first, and 'four shops' is replaced once the user
  // presses 'Retry save'.
  await api(`/action-items/${id}`, 'PATCH', { content: 'Try it with four shops' })
  await userEvent.fill(titleField('Try it with three shops'), 'Try it with five shops')
  await userEvent.keyboard('{Enter}')
  await userEvent.click(page.getByRole('button', { name: 'Retry save' }))
  await expect.poll(storedTitles).toContain('Try it with five shops')
})

test('says no more that a title wasn’t saved once its user has given it up', async () => {
  mount(screen)
  const field = titleField('Send the job advert to Jonas for a last look')
  // Looks into the list that sonner keeps, where an entry may have no title.
  const news = () => toast.getToasts().filter((one) => 'title' in one && one.title === 'Not today.')
  await service.next('PATCH /action-items/:id', { status: 422, body: { detail: 'Not today.' } })
  await userEvent.fill(field, 'Send the job advert')
  await expect.poll(news).toHaveLength(1)
  await userEvent.click(page.getByRole('button', { name: 'Discard draft' }))
  // The toast has the key of the draft for its id, so discarding the draft can take away just this
  // one. It has to be gone at once, hence no polling.
  expect(news()).toEqual([])
})

test('says why the list can’t be read again, and keeps what it shows', async () => {
  mount(screen)
  const known = box('Get back to Elena about gift cards')
  await expect.element(known).toBeVisible()
  // Reads the list once before the refusal is set up, so that the refusal meets the reading below
  // and not one that the screen began as it opened.
  await refreshLibrary(library.actions)
  await service.next('GET /action-items', { status: 403, body: { detail: 'Closed for a moment.' } })
  await refreshLibrary(library.actions)
  await expect.element(page.getByText('Closed for a moment.')).toBeVisible()
  await expect.element(known).toBeVisible()
})

/**
 * Exact, because the field of each listed action is called 'Action title: …' and would match as
 * well.
 */
const newTitle = page.getByRole('textbox', { name: 'Action title', exact: true })

test('makes an action when its form is left, and loses none when the whole screen is', async () => {
  const { unmount, render } = mount(screen)
  await userEvent.click(page.getByRole('button', { name: 'New action' }))
  await expect.element(newTitle).toHaveFocus()
  await userEvent.keyboard('Order stamps')
  // A press outside the form leaves it, and in the wide layout that makes the action.
  await userEvent.click(page.getByText('Last 7 days'))
  await expect.element(titleField('Order stamps')).toBeVisible()

  await service.next('POST /action-items', { status: 503 })
  await userEvent.click(page.getByRole('button', { name: 'New action' }))
  await expect.element(newTitle).toHaveFocus()
  await userEvent.keyboard('Order envelopes')
  // Takes the whole screen away with the form still open, and leaves the toasts. The failure then
  // has to be told by a toast that offers another try, as there is no form left to show it.
  render(<Toaster />)
  const retry = page.getByRole('button', { name: 'Retry' })
  await expect.element(retry).toBeVisible()
  // The second try fails too: the toast has to stay, with the new reason and a button that works
  // again.
  await service.next('POST /action-items', { status: 503, body: { detail: 'Still out.' } })
  await userEvent.click(retry)
  await expect.element(page.getByText('Still out.')).toBeVisible()
  await userEvent.click(retry)
  await expect.poll(storedTitles).toContain('Order envelopes')
  const sent = (await service.requests()).filter(
    ({ method, path }) => method === 'POST' && path.endsWith('/action-items'),
  )
  const ids = sent.map(({ body }) => (body as ActionItem).id)
  // One request for the stamps and three for the envelopes, these with the same id, by which the
  // service can tell that they mean one action.
  expect(ids).toEqual([ids[0], ids[1], ids[1], ids[1]])
  unmount()
})

test.each(['mouse', 'keyboard'])(
  'takes the next action by %s while the one before is still being made',
  async (by) => {
    mount(screen)
    const button = page.getByRole('button', { name: 'New action', exact: true })
    // Half a second is time enough to begin the next action before the first one is made.
    await service.next('POST /action-items', { delay: 500 })
    await userEvent.click(button)
    await userEvent.keyboard(`Order paint by ${by}`)
    // The mouse leaves the form by pressing the button for the next one. On the keyboard the first
    // Enter adds the action and the second asks for the next, without waiting for the answer.
    if (by === 'mouse') await userEvent.click(button)
    else await userEvent.keyboard('{Enter}{Enter}')
    await userEvent.keyboard(`Order brushes by ${by}`)
    await expect.element(titleField(`Order paint by ${by}`)).toBeVisible()
    // When the answer for the first comes, it must not clear what has been typed for the second.
    await expect.element(newTitle).toHaveValue(`Order brushes by ${by}`)
    await userEvent.keyboard('{Enter}')
    await expect.element(titleField(`Order brushes by ${by}`)).toBeVisible()
  },
)

test('keeps the details of the next action when the one before is made after both were left', async () => {
  const details = page.getByRole('textbox', { name: 'Action details' })
  const { unmount } = mount(screen)
  await service.next('POST /action-items', { hold: true })
  await userEvent.click(page.getByRole('button', { name: 'New action' }))
  // The second Enter leads on to an empty form while 'Order nails' is held. The details that
  // follow belong to that next action, which has no title yet.
  await userEvent.keyboard('Order nails{Enter}{Enter}')
  await userEvent.click(details)
  await userEvent.keyboard('The long ones')
  // Leaves both at once: the action being made and the draft after it. The late answer may finish
  // the first but must not clear away the second.
  unmount()
  await service.release()
  await expect.poll(storedTitles).toContain('Order nails')
  mount(screen)
  await expect.element(details).toHaveTextContent('The long ones')
  // Escape gives the draft up, or a later test would find it in its form.
  await userEvent.click(newTitle)
  await userEvent.keyboard('{Escape}')
})

test('makes at the next start what its page was still making when it went', async () => {
  const { unmount } = mount(screen)
  await userEvent.click(page.getByRole('button', { name: 'New action' }))
  await expect.element(newTitle).toHaveFocus()
  // Holds the first request alone. The one that `createLeft` sends gets through, which is why the
  // action shows before the release.
  await service.next('POST /action-items', { hold: true })
  await userEvent.keyboard('Order tape{Enter}{Enter}')
  await expect.element(newTitle).toHaveValue('')
  // Called by hand, as a page does when it starts, while the first try is still out.
  meetings().actions.createLeft()
  await expect.element(titleField('Order tape')).toBeVisible()
  await service.release()
  await userEvent.keyboard('{Escape}')
  unmount()
  // Both tries have been answered by now, and having the same id they come to a single action.
  expect((await storedTitles()).filter((title) => title === 'Order tape')).toHaveLength(1)
})

test('leaves an action that another page has made as it was changed since', async () => {
  const { actions } = meetings()
  const fields = { content: 'Order ink', description: '', due_date: '', assignee_person_id: null }
  const left = { id: crypto.randomUUID(), ...fields }
  // Leaves on the device what a page that has gone would have left. The service then gets the same
  // id under another title, as if the action had been made there and renamed since.
  actions.keepLeft(left)
  await api('/action-items', 'POST', { ...left, content: 'Order red ink' })
  actions.createLeft()
  // `createLeft` returns nothing to wait for. That the id has gone from the device shows that the
  // try has ended well.
  await expect.poll(() => JSON.stringify(localStorage)).not.toContain(left.id)
  // `left` has no `sent`, so `create` sees no correction to send, and the older title 'Order ink'
  // doesn't overwrite the newer one.
  expect(await storedTitles()).toContain('Order red ink')
  // The page where it was written may still be trying.
  await actions.createLater(left)
  expect(await storedTitles()).toContain('Order red ink')
})

test('ticks the action that somebody presses to leave the form of a new one', async () => {
  mount(screen)
  await userEvent.click(page.getByRole('button', { name: 'New action' }))
  await service.next('POST /action-items', { hold: true })
  await userEvent.keyboard('Order pins')
  const other = box('Get back to Elena about gift cards')
  // One press does two things: it leaves the form, which starts making 'Order pins', and it ticks
  // another action. The first must not swallow the second.
  await userEvent.click(other)
  await expect.element(other).toBeChecked()
  await service.release()
  await expect.element(titleField('Order pins')).toBeVisible()
})

test('leaves whoever goes on to the details of a new action there when that is made', async () => {
  mount(screen)
  await userEvent.click(page.getByRole('button', { name: 'New action' }))
  await expect.element(newTitle).toHaveFocus()
  await service.next('POST /action-items', { hold: true })
  await userEvent.keyboard('Order cord{Enter}')
  // The user is in the details while the title is still on its way. When the answer comes, neither
  // the focus nor the text may be taken from them.
  await userEvent.click(page.getByRole('textbox', { name: 'Action details' }))
  await service.release()
  await expect.element(titleField('Order cord')).toBeVisible()
  await userEvent.keyboard('Red, and')
  // The title can be edited again once the action is made. What is typed from here on has to reach
  // that same action.
  await expect.element(newTitle).toBeEnabled()
  await userEvent.keyboard(' thin')
  await userEvent.click(page.getByText('Last 7 days'))
  await expect.element(newTitle).not.toBeInTheDocument()
  const made = (await stored()).filter(({ content }) => content === 'Order cord')
  // The array has to match in length too: one action with both halves of the text, not a second
  // one for the later half.
  expect(made).toMatchObject([{ description: 'Red, and thin' }])
})

test('makes a new action without the due date that was deleted part by part before its form is left', async () => {
  mount(screen)
  await userEvent.click(page.getByRole('button', { name: 'New action' }))
  await expect.element(newTitle).toHaveFocus()
  await userEvent.keyboard('Order glue')
  // Looked up within the form, as the listed actions have a field of the same name.
  const due = page.getByRole('group', { name: 'New action' }).getByLabelText('Action due date')
  await userEvent.fill(due, '2027-01-05')
  await expect.element(due).toHaveValue('2027-01-05')
  due.element().focus()
  // Deletes one part of the date after the other. A date field that lacks a part has an empty
  // value, so the value is gone from the first Backspace on, and the form must not hold on to the
  // old date because of that.
  await userEvent.keyboard('{Backspace}{Tab}{Backspace}{Tab}{Backspace}')
  await userEvent.click(page.getByText('Last 7 days'))
  await expect.element(titleField('Order glue')).toBeVisible()
  expect((await stored()).find(({ content }) => content === 'Order glue')).toMatchObject({ due_date: '' })
})

test.each(['Action due date', 'Cancel new action', 'Action details'])(
  'Escape leads from the form back to its button: %s',
  async (name) => {
    // The app starts this in its main module, which isn't loaded here. What it returns is run when
    // the test ends.
    onTestFinished(returnFocusAfterWork())
    mount(screen)
    const button = page.getByRole('button', { name: 'New action', exact: true })
    await userEvent.click(button)
    await expect.element(newTitle).toHaveFocus()
    // A control other than the title each time, since Escape has to work from wherever the focus
    // is in the form.
    const control = page.getByRole('group', { name: 'New action' }).getByLabelText(name)
    ;(control.element() as HTMLElement).focus()
    await userEvent.keyboard('{Escape}')
    await expect.element(newTitle).not.toBeInTheDocument()
    await expect.element(button).toHaveFocus()
  },
)

test('finds in the form what stood there when the page went away, and makes it once', async () => {
  const first = mount(screen)
  await userEvent.click(page.getByRole('button', { name: 'New action' }))
  await expect.element(newTitle).toHaveFocus()
  await userEvent.keyboard('Order ink')
  // The form saves its text on the device when the page goes. The copy holds the storage as it was
  // at that moment, because the Escape that follows gives the draft up.
  dispatchEvent(new Event('pagehide'))
  const left = { ...localStorage }
  await userEvent.keyboard('{Escape}')
  first.unmount()
  // Puts the copy back, so that the next screen finds what a reload would have found.
  Object.assign(localStorage, left)

  const second = mount(screen)
  await expect.element(newTitle).toHaveValue('Order ink')
  await expect.element(newTitle).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  // Where the next one begins
  await expect.element(page.getByRole('button', { name: 'New action' })).toHaveFocus()
  await expect.element(titleField('Order ink')).toBeVisible()
  // A third screen shows that the draft was used up: the action is in the list, and no form opens
  // with it again.
  second.unmount()
  mount(screen)
  await expect.element(titleField('Order ink')).toBeVisible()
  await expect.element(newTitle).not.toBeInTheDocument()
})

test('leads a phone from an action’s meeting back to the actions that it had chosen', async () => {
  await showPhone()
  app().go({ section: 'action-items' })
  mount(screen)
  const mine = page.getByRole('button', { name: 'Mine', exact: true })
  await userEvent.click(mine)
  await userEvent.click(page.getByRole('button', { name: 'Launch plan' }).first())
  await expect.element(page.getByRole('textbox', { name: 'Meeting notes' })).toBeVisible()
  // Goes back as the button of a phone does. The filter has to outlast the visit to the meeting.
  history.back()
  await expect.element(mine).toHaveAttribute('aria-pressed', 'true')
})

test('keeps what was begun on a phone until its user adds it or gives it up', async () => {
  await page.viewport(390, 844)
  const { unmount } = mount(screen)
  const sheet = page.getByRole('dialog', { name: 'Add Action' })
  const open = () => dispatchEvent(new Event('create-action'))
  open()
  await userEvent.fill(newTitle, 'Order twine')
  // Going back closes the sheet without a decision. Unlike in the wide layout, this doesn't make
  // the action; the text stays as a draft.
  history.back()
  await expect.element(sheet).not.toBeInTheDocument()
  unmount()

  mount(screen)
  expect(await storedTitles()).not.toContain('Order twine')
  // The draft doesn't open the sheet by itself. It waits until somebody asks for a new action
  // again.
  expect(sheet.query()).toBeNull()
  open()
  await expect.element(newTitle).toHaveValue('Order twine')
  // 'Close' is a decision: it gives the draft up, so the next sheet begins empty.
  await userEvent.click(sheet.getByRole('button', { name: 'Close' }))
  open()
  await expect.element(newTitle).toHaveValue('')
})

test('saves what was corrected after a first try that had arrived after all', async () => {
  mount(screen)
  // The screen reads them as it opens, and would get the answer that is meant for the look at the lost one.
  await refreshLibrary(library.actions)
  // The action is made, but the answer is lost and the look at the list fails as well. The page
  // can't know, so the form keeps the text and offers another try.
  await service.next('POST /action-items', { drop: 'answer' })
  await service.next('GET /action-items', { status: 503 })
  await userEvent.click(page.getByRole('button', { name: 'New action' }))
  await expect.element(newTitle).toHaveFocus()
  await userEvent.keyboard('Ask for a prof{Enter}')
  await expect.element(page.getByRole('button', { name: 'Retry' })).toBeVisible()
  await expect.element(newTitle).toHaveFocus()
  // The second try has the same id, so the service answers with the 'Ask for a prof' that it made.
  // `create` compares the fields with those of the first try, finds a new title and sends it with
  // a PATCH.
  await userEvent.fill(newTitle, 'Ask for a proof')
  await userEvent.keyboard('{Enter}')
  await expect.element(titleField('Ask for a proof')).toBeVisible()
  await expect.element(page.getByRole('button', { name: 'New action' })).toHaveFocus()
  expect(await storedTitles()).toContain('Ask for a proof')
  expect(await storedTitles()).not.toContain('Ask for a prof')
})

test('keeps the details that a phone could not save, and offers them again', async () => {
  await page.viewport(390, 844)
  mount(screen)
  const details = page.getByRole('textbox', { name: 'Details' })
  // Refuses the first save. The sheet has closed by then, so the row has to show the failure.
  await service.next('PATCH /action-items/:id', { status: 422 })
  await userEvent.click(page.getByRole('button', { name: 'Edit action details' }).first())
  await userEvent.fill(details, 'A long story')
  await userEvent.click(page.getByRole('button', { name: 'Save', exact: true }))
  await expect.element(page.getByRole('button', { name: 'Retry save' })).toBeVisible()

  await userEvent.click(page.getByRole('button', { name: 'Edit action details' }).first())
  // The sheet opens with the text that wasn't saved, not with what the service has.
  await expect.element(details).toHaveValue('A long story')
  await userEvent.click(page.getByRole('button', { name: 'Save', exact: true }))
  await expect
    .poll(async () => (await stored()).map(({ description }) => description))
    .toContain('A long story')
})

test('keeps the details whose sheet a slip of the finger closed until its user gives them up', async () => {
  await page.viewport(390, 844)
  mount(screen)
  const details = page.getByRole('textbox', { name: 'Details' })
  const open = () => userEvent.click(page.getByRole('button', { name: 'Edit action details' }).last())
  await open()
  // What the sheet showed before anything was written, to be compared with at the end.
  const { value } = details.element() as HTMLTextAreaElement
  await userEvent.fill(details, 'Minutes of work')
  // Back closes the sheet but keeps the text; 'Close' further down throws it away.
  history.back()
  await expect.element(details).not.toBeInTheDocument()
  await open()
  await expect.element(details).toHaveValue('Minutes of work')
  await userEvent.click(page.getByRole('button', { name: 'Close' }))
  await open()
  await expect.element(details).toHaveValue(value)
})

test('replaces no details unasked that came while a phone’s sheet was open', async () => {
  await page.viewport(390, 844)
  mount(screen)
  await userEvent.click(page.getByRole('button', { name: 'Edit action details' }).first())
  // The first row of the page is the one whose details were opened above.
  const row = document.querySelector<HTMLElement>('[data-action-id]')
  const path = `/action-items/${row?.dataset.actionId}`
  // Changes the details behind the open sheet. Though the list is read again, the sheet still goes
  // by the text that it opened with, so its save names that as the one to replace and is turned
  // down.
  await api(path, 'PATCH', { description: 'Found out by a bot' })
  await refreshLibrary(library.actions)
  await userEvent.fill(page.getByRole('textbox', { name: 'Details' }), 'Written here')
  await userEvent.click(page.getByRole('button', { name: 'Save', exact: true }))
  const retry = page.getByRole('button', { name: 'Retry save' })
  await expect.element(retry).toBeVisible()
  const details = async () => (await stored()).map(({ description }) => description)
  expect(await details()).toContain('Found out by a bot')
  // The user has been shown the failure and asks for it again: now their text may replace the
  // other.
  retry.element().focus()
  await userEvent.keyboard('{Enter}')
  await expect.poll(details).toContain('Written here')
})

test('keeps the details that somebody was writing when they turned their phone', async () => {
  await page.viewport(390, 844)
  mount(screen)
  await userEvent.click(page.getByRole('button', { name: 'Edit action details' }).first())
  await userEvent.fill(page.getByRole('textbox', { name: 'Details' }), 'Half a sentence')
  // Turned sideways, the window gets the wide layout, where the sheet doesn't exist. A draft has
  // the same key in both layouts, so the text is taken over and saved though nobody pressed
  // 'Save'.
  await page.viewport(844, 390)
  await expect
    .poll(async () => (await stored()).map(({ description }) => description))
    .toContain('Half a sentence')
})
