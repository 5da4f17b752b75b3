/*
 * Runs the attachment cards, their preview dialog and the files library in a real browser against
 * a test service. One signed-in session is made before the tests and shared by them, with its bots
 * and files. A test usually prepares the service's next answers, mounts cards, acts as a user
 * would, and then polls the page or the list of recorded requests. Prepared answers must be in
 * place before the action that asks for them. Whatever a test changes outside its own tree, such
 * as localStorage, root styles or the viewport's scale, it puts back itself.
 */
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import '#renderer/styles/layers.css'
import type { Attachment } from '#common/records/attachment.ts'
import type { Bot } from '#common/records/bot.ts'
import { Dialog } from '#renderer/kit/dialog.tsx'
import { Toaster } from '#renderer/kit/toaster.tsx'
import { mount } from '#renderer/mount.test-support.ts'
import { showPhone, touch } from '#renderer/phone.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'
import { stopTimers } from '#renderer/stop-timers.test-support.ts'
import type { ShownAttachment } from './attachment.ts'

/**
 * Its service prepares answers with next, lists what was asked with requests, and lets held
 * answers go with release.
 */
let session: Awaited<ReturnType<typeof signInPage>>
let bots: Bot[]
let files: Attachment[]
/**
 * Only types are taken here, which loads nothing. The modules themselves are imported in
 * beforeAll, once the session exists.
 */
let AttachmentCards: typeof import('./attachment-cards.tsx').AttachmentCards
let FilesLibrary: typeof import('./files-library.tsx').FilesLibrary

// The order matters: the account is there only after signing in, and the files are asked for by
// the ids of the bots loaded before them.
beforeAll(async () => {
  session = await signInPage({ account: 'lively' })
  const { account } = await import('#renderer/data/account.ts')
  const { api } = account()
  bots = await api('/bots')
  let loadFiles: typeof import('./files-library.tsx').loadFiles
  ;({ FilesLibrary, loadFiles } = await import('./files-library.tsx'))
  ;({ AttachmentCards } = await import('./attachment-cards.tsx'))
  files = await loadFiles(
    api,
    bots.map(({ id }) => id),
  )
})

// Takes back spies such as those on fetch and setItem, and the phone's size that an earlier test
// may have left.
beforeEach(async () => {
  vi.restoreAllMocks()
  await page.viewport(1000, 700)
})

/**
 * Patterns given to it mostly begin with ^, because the download and remove buttons of a card
 * contain the file's name too.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name })
const dialog = page.getByRole('dialog')
/**
 * Falls back to the first file when none is of the kind, and gives undefined if there are no files
 * at all.
 */
const stored = (kind: string) => files.find(({ mimeType }) => mimeType.startsWith(kind)) ?? files[0]

/** A picture that only this device has. */
async function localPhoto(name: string): Promise<ShownAttachment> {
  // Nothing is drawn, so the result is a blank PNG of 200 by 100.
  const canvas = new OffscreenCanvas(200, 100)
  canvas.getContext('2d')
  const file = new File([await canvas.convertToBlob()], name, { type: 'image/png' })
  // The name doubles as the id, so a test can tell from an id which file was meant. The path is
  // what the cards use as their key.
  return { id: name, path: `ada/${name}`, name, size: file.size, mimeType: file.type, file, status: 'ready' }
}

test('a stored picture shows a small copy, made once, and is stepped through with the others', async () => {
  const picture = stored('image/')
  const photo = await localPhoto('Harbour.png')
  // Must precede the mount, which asks for the picture at once.
  await session.service.next('GET /files/download', { status: 503 })
  const { unmount } = mount(<AttachmentCards chat items={[picture as Attachment, photo]} />)
  const first = button(new RegExp(`^${picture?.name.slice(0, 5)}`))
  // The first try fails; the card repeats it by itself.
  await expect.poll(() => first.element().querySelector('img')?.src).toContain('data:image/webp')
  unmount()
  // Counted between the two mounts: the second one has to find the small copy without a single
  // further request.
  const asked = (await session.service.requests()).length
  mount(<AttachmentCards chat items={[picture as Attachment, photo]} />)
  await expect.poll(() => first.element().querySelector('img')?.src).toContain('data:image/webp')
  expect((await session.service.requests()).length).toBe(asked)

  await first.click()
  await expect.element(page.getByRole('img', { name: picture?.name })).toBeVisible()
  // There are two pictures. The first press leads to Harbour.png, and the second, past the end,
  // has to leave it there instead of going round to the first.
  await userEvent.keyboard('{ArrowRight}{ArrowRight}')
  await expect.element(page.getByRole('img', { name: 'Harbour.png' })).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect.element(dialog).not.toBeInTheDocument()
})

test('a sent photo keeps its picture when the service’s record takes its place', async () => {
  const photo = await localPhoto('Ridge.png')
  const { render, place } = mount(<AttachmentCards chat items={[photo]} />)
  const before = place.querySelector('img')
  // Leaves out what only the draft had. The path stays, so the card keeps its key.
  const { file, status, id, ...record } = photo
  render(<AttachmentCards chat items={[record]} />)
  // Compares the element itself, not its looks: a card mounted anew would make another one and the
  // photo would flicker.
  expect(place.querySelector('img')).toBe(before)
  // Also rules out that there was no picture either time, since two nulls would pass the
  // comparison above.
  expect(before?.src).toContain('blob:')
})

test('of a huge picture only copies are shown, also after one couldn’t be made', async () => {
  // As a drawing it is huge without the minutes that a busy computer takes to read so many pixels.
  const drawing = '<svg xmlns="http://www.w3.org/2000/svg" width="10000" height="5001"/>'
  // Only the file is replaced by the drawing; the item keeps the type and size of the PNG it was
  // made from.
  const file = new File([drawing], 'Atlas.svg', { type: 'image/svg+xml' })
  const map = { ...(await localPhoto('Atlas.svg')), file }
  stopTimers()
  // Only the first call fails, later ones reach the real fetch. So the first card can't make its
  // copy and must show no picture rather than the huge one.
  vi.spyOn(window, 'fetch').mockRejectedValueOnce(new TypeError('Failed to fetch'))
  const { place, render } = mount(<AttachmentCards chat items={[map]} />)
  await expect.poll(() => place.querySelector('img')).toBeNull()
  // Another key makes React mount a new card without the state of the first, which then tries the
  // copy again.
  render(<AttachmentCards key="again" chat items={[map]} />)
  const picture = () => place.querySelector('img')
  // The card gets a copy 1280 wide, not the 10000 of the drawing.
  await expect.poll(() => picture()?.naturalWidth).toBe(1280)
  await expect.element(picture()).toBeVisible()
  await button(/^Atlas.svg/).click()
  const large = page.getByRole('img', { name: 'Atlas.svg' })
  await expect.element(large).toBeVisible()
  // The viewer has a larger copy of its own, still well below the full width.
  expect((large.element() as HTMLImageElement).naturalWidth).toBe(4096)
})

test('a drawing over which the page ended twice is not begun again, and after once it is', async () => {
  const url = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>'
  // Three answers are needed: two for Trap.svg, which is asked for twice, and one for Chart.svg.
  await session.service.next('GET /files/download', { body: { url } }, 3)
  const drawing = (name: string) => ({ name, path: `ada/${name}`, size: 9, mimeType: 'image/svg+xml' })
  const mark = 'unfinished-drawing:ada/Trap.svg'
  // The value counts how often the page ended over a drawing. With 2 it is refused, with 1 it gets
  // another chance.
  localStorage.setItem(mark, '2')
  localStorage.setItem('unfinished-drawing:ada/Chart.svg', '1')
  // The mark of Chart.svg needs no such removal, since finishing its copy takes it away, as the
  // last check demands.
  onTestFinished(() => localStorage.removeItem(mark))
  const { place, render } = mount(<AttachmentCards chat items={[drawing('Trap.svg')]} />)
  // Counts by name, because the service's list holds the requests of earlier tests as well.
  const asked = async () =>
    (await session.service.requests()).filter(({ path }) => path.includes('Trap.svg')).length
  // The card repeats by itself what has failed.
  await expect.poll(asked).toBe(2)
  expect(place.querySelector('img')).toBeNull()

  render(<AttachmentCards chat items={[drawing('Chart.svg')]} />)
  await expect.poll(() => place.querySelector('img')?.src).toContain('data:image/webp')
  // The finished drawing has lost its mark, the refused one keeps it.
  expect(unfinishedDrawings()).toEqual([mark])
})

/**
 * Being a constant, it exists only from here on, but the test above may use it because tests run
 * after the whole module was read.
 */
const unfinishedDrawings = () =>
  Object.keys(localStorage).filter((key) => key.startsWith('unfinished-drawing:'))

test('a page that ends while it copies drawings leaves at most the one unfinished that it is busy with', async () => {
  const url = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="8" height="8"/>'
  await session.service.next('GET /files/download', { body: { url } }, 3)
  const drawing = (name: string) => ({ name, path: `ada/${name}`, size: 8, mimeType: 'image/svg+xml' })
  const atOnce: number[] = []
  // Taken before the spy stands in its place. Inside the spy, Storage.prototype.setItem would call
  // the spy again without end.
  const { setItem } = Storage.prototype
  // The spy sits on the prototype because localStorage inherits the method from there, and is a
  // plain function so that it receives the storage as this. After each write it notes how many
  // marks exist at that moment.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (this: Storage, ...item) {
    setItem.apply(this, item)
    atOnce.push(unfinishedDrawings().length)
  })
  const { place } = mount(<AttachmentCards chat items={['Plan.svg', 'Map.svg', 'Logo.svg'].map(drawing)} />)
  await expect.poll(() => place.querySelectorAll('img[src^="data:image/webp"]').length).toBe(3)
  // A highest count of 1 means that the next drawing is begun only once the mark of the previous
  // one is gone. It also proves that marks were written, as an empty list would give -Infinity.
  expect(Math.max(...atOnce)).toBe(1)
})

test('a picture that can’t be read has its icon among those to step through', async () => {
  const whole = await localPhoto('Ridge.png')
  // One letter under the type of a PNG: it counts as a picture by its type, but can't be decoded.
  const torn = { ...(await localPhoto('Torn.png')), file: new File(['x'], 'Torn.png', { type: 'image/png' }) }
  mount(<AttachmentCards chat items={[whole, torn]} />)
  await button(/^Ridge.png/).click()
  await expect
    .poll(() => dialog.getByRole('button', { name: 'Torn.png' }).element().querySelector('svg'))
    .toBeTruthy()
})

test('a download that fails is told of, also after its file was closed', async () => {
  // The answer is held back until release, so the card can go away while its download is still
  // waiting.
  await session.service.next('GET /files/download', {
    hold: true,
    status: 503,
    body: { detail: 'Out for a moment.' },
  })
  const { render } = mount(<AttachmentCards items={[stored('text/markdown') as Attachment]} />)
  await button(/^Download/).click()
  // Takes the place of the cards, so the one that asked is gone when the failure arrives and only
  // a toast can tell of it.
  render(<Toaster />)
  await session.service.release()
  await expect.element(page.getByText('Out for a moment.')).toBeInTheDocument()
})

test('a draft shows what failed, and offers what helps', async () => {
  const onRetry = vi.fn()
  const onRemove = vi.fn()
  const draft = (name: string, size: number, status: ShownAttachment['status']) => ({
    ...{ id: name, path: `ada/${name}`, name, size, mimeType: '', status },
  })
  const failed = draft('Plan.pdf', 100, 'error')
  // One card for each case: a failure that a retry may mend, a file of 30 MB that no retry helps,
  // being above the maximum of 25, and an upload still running. Hence there is just one retry
  // button to find.
  const items = [failed, draft('Film.mov', 30 * 1024 * 1024, 'error'), draft('Notes.txt', 100, 'uploading')]
  mount(<AttachmentCards items={items} onRetry={onRetry} onRemove={onRemove} />)
  await expect.element(page.getByText('File too large')).toBeVisible()
  // It has no picture to show, so there is nothing to open before the upload ends.
  await expect.element(button(/^Notes/)).toBeDisabled()
  await button('Retry upload').click()
  expect(onRetry.mock.calls).toEqual([[failed]])
  await button('Remove Film.mov').click()
  expect(onRemove.mock.calls).toEqual([['Film.mov']])
})

test('a markdown file is edited where it is read, also while its bot writes in it', async () => {
  const file = stored('text/markdown')
  mount(<AttachmentCards items={[file as Attachment]} />)
  await button(new RegExp(`^${file?.name.slice(0, 5)}`)).click()
  const text = dialog.getByRole('textbox', { name: 'Markdown document' })
  await text.click()
  // Control and End bring the caret to the end of the text, wherever the click has put it.
  await userEvent.keyboard('{Control>}{End}{/Control} First.')
  // Only accepted saves count, in the order of their arrival. Refused ones are left out, so the
  // last entry is what the service holds.
  const saves = async () =>
    (await session.service.requests())
      .filter(({ method, status }) => method === 'PATCH' && status === 200)
      .map(({ body }) => body as { content: string; expected_content: string })
  const saved = async () => (await saves()).at(-1)?.content
  await expect.poll(saved).toContain('First.')
  await userEvent.keyboard(' Second.')
  await expect.poll(saved).toContain('First. Second.')
  // Each save names the content it builds on. That of the second must be exactly what the first
  // has stored, or the service couldn't notice a change in between.
  const [first, second] = (await saves()).slice(-2)
  expect(second).toMatchObject({ expected_content: first?.content })
  expect(second?.content).toContain('First. Second.')

  const { account } = await import('#renderer/data/account.ts')
  // The bot writes above the user's words, so the two changes don't touch and both can be kept.
  const content = `From the bot.\n\n${second?.content}`
  // Builds on the editor's last accepted save, as a change from any other content would be
  // refused.
  const change = { path: file?.path, content, expected_content: second?.content }
  await account().api('/files/content', 'PATCH', change)
  await userEvent.keyboard(' Third.')
  // The bot's own request is in the list too, so waiting for its words alone would prove nothing:
  // the user's next ones must follow them. The s flag lets the dot cross line breaks.
  await expect.poll(saved).toMatch(/^From the bot\..* Third\./s)
  // It may be quicker several times.
  await session.service.next('PATCH /files/content', { status: 409 }, 3)
  await userEvent.keyboard(' Fourth.')
  await expect.poll(saved).toMatch(/^From the bot\..* Third\. Fourth\./s)

  // What arrived although its answer was lost is looked up, not sent again.
  await session.service.next('PATCH /files/content', { drop: 'answer' })
  await userEvent.keyboard(' Fifth.')
  // Unlike saves, it lists the tries of any outcome. Later saves contain these words as well and
  // are therefore counted from then on.
  const tries = async () =>
    (await session.service.requests())
      .filter(({ method, body }) => method === 'PATCH' && JSON.stringify(body).includes('Fifth.'))
      .map(({ status }) => status)
  await expect.poll(tries).toHaveLength(1)
  await userEvent.keyboard(' Sixth.')
  await expect.poll(saved).toContain('Fifth. Sixth.')
  // Had the fifth been sent again on its old basis, the service would have refused it, since it
  // had already stored it.
  expect(await tries()).not.toContain(409)

  // A refusal doesn't wait for its user while an outage hides what stands there.
  await session.service.next('PATCH /files/content', { status: 409 })
  await session.service.next('GET /attachments/:user/:file', { status: 503 })
  await userEvent.keyboard(' Seventh.')
  await expect.poll(saved).toContain('Sixth. Seventh.')
  // The refusal is settled without asking the user, although the first look at the stored file
  // failed.
  await expect.poll(() => dialog.getByRole('alert').query()).toBeNull()
})

test('last words that are still being saved stay in sight for whoever opens their file again, beside its bot’s', async () => {
  const file = stored('text/markdown')
  mount(<AttachmentCards items={[file as Attachment]} />)
  const card = button(new RegExp(`^${file?.name.slice(0, 5)}`))
  const text = dialog.getByRole('textbox', { name: 'Markdown document' })
  await card.click()
  await text.click()
  // Holds only the editor's next save; the bot's, sent later, goes through at once.
  await session.service.next('PATCH /files/content', { hold: true })
  await userEvent.keyboard('{Control>}{End}{/Control} Last words.')
  await dialog.getByRole('button', { name: 'Close' }).click()
  // Looks at the last save of any outcome, because the one of interest is still held and has no
  // answer yet.
  const lastSave = async () =>
    (await session.service.requests()).findLast(({ method }) => method === 'PATCH')?.body as
      | { content: string; expected_content: string }
      | undefined
  await expect.poll(async () => (await lastSave())?.content).toContain('Last words.')

  const { account } = await import('#renderer/data/account.ts')
  // The bot starts from the same content as the held save, and is stored first. Once released,
  // that save is outdated and has to be joined with the bot's words.
  const expected_content = (await lastSave())?.expected_content
  const content = `Also from the bot.\n\n${expected_content}`
  await account().api('/files/content', 'PATCH', { path: file?.path, content, expected_content })
  await card.click()
  // Gives undefined while the dialog isn't there, so that the poll goes on instead of failing.
  const shown = () => text.query()?.textContent
  // Checked before the release: the words must come from this page, as the service hasn't stored
  // them yet.
  await expect.poll(shown).toContain('Last words.')
  await session.service.release()
  await expect.poll(shown).toMatch(/^Also from the bot\..*Last words\./)
})

test('the end of a markdown file stays above a phone’s keyboard', async () => {
  await showPhone()
  const file = stored('text/markdown')
  mount(<AttachmentCards items={[file as Attachment]} />)
  await button(new RegExp(`^${file?.name.slice(0, 5)}`)).click()
  await expect.element(dialog.getByRole('textbox')).toBeVisible()
  const { style } = document.documentElement
  // Stands in for a keyboard 336 pixels high. In a window of 800 the dialog would have to end at
  // 464, with its top still inside the window.
  style.setProperty('--keyboard-height', '336px')
  onTestFinished(() => void style.removeProperty('--keyboard-height'))
  await expect
    .poll(() => dialog.element().getBoundingClientRect())
    .toMatchObject({ top: expect.toSatisfy((top) => top > 0), bottom: innerHeight - 336 })
})

test('a finger on a picture that is zoomed in moves it, and leads neither to another one nor out', async () => {
  await showPhone()
  const photos = [await localPhoto('Harbour.png'), await localPhoto('Ridge.png')]
  mount(<AttachmentCards chat items={photos} />)
  await button(/^Ridge/).click()
  const shown = (name: string) => dialog.getByRole('heading', { name })
  await expect.element(shown('Ridge.png')).toBeVisible()
  // Before, the fingers would touch what it slides over.
  await Promise.all(
    dialog
      .element()
      .getAnimations()
      .map(({ finished }) => finished),
  )
  // An own property hides the scale that the viewport inherits. Deleting it brings the real one
  // back.
  Object.defineProperty(visualViewport, 'scale', { configurable: true, value: 2.5 })
  onTestFinished(() => void Reflect.deleteProperty(visualViewport ?? {}, 'scale'))
  // 200 to the right and 5 down is a swipe to the previous picture, and the later drag of 500 down
  // is one that closes. Zoomed in, neither may have its effect.
  await touch.drag([100, 400], [300, 405])
  await touch.lift()
  await touch.drag([200, 200], [205, 700])
  await touch.lift()
  await expect.element(shown('Ridge.png')).toBeVisible()
  // A dialog on its way out may still be in the page, so its closing mark is looked at as well.
  expect(dialog.element().dataset.closing).toBeUndefined()

  Reflect.deleteProperty(visualViewport ?? {}, 'scale')
  // The same swipe as before now leads to Harbour.png, which shows that it was the zoom that held
  // it back.
  await touch.drag([100, 400], [300, 405])
  await touch.lift()
  await expect.element(shown('Harbour.png')).toBeVisible()
})

test('a file that never comes is given up, and can be asked for again', async () => {
  // Prepared twice, for the first attempt and for the retry.
  const answer = { status: 200, body: { url: 'data:text/plain,Words' } }
  await session.service.next('GET /files/download', answer, 2)
  mount(<AttachmentCards items={[{ path: 'ada/a.txt', name: 'a.txt', size: 1, mimeType: 'text/plain' }]} />)
  // Kept before the spy is set, which would otherwise call itself for every address it passes on.
  const { fetch } = window
  // The service still answers with an address, but reading the content at that address never ends.
  const silent = vi.spyOn(window, 'fetch').mockImplementation((address, options) => {
    return `${address}`.startsWith('data:') ? new Promise(() => {}) : fetch(address, options)
  })
  stopTimers()
  // The card puts title and ending into separate elements, so the button's name has a space
  // between them. Photos carry the whole name in their label instead.
  await button(/^a .txt/).click()
  // Only when the content was asked for is the timer that gives it up pending; fired earlier, it
  // would be missed.
  await expect.poll(() => silent.mock.lastCall?.[0]).toBe(answer.body.url)
  vi.runOnlyPendingTimers()
  // The retry needs running timers and a fetch that answers.
  vi.useRealTimers()
  silent.mockRestore()
  await expect.element(dialog.getByText('Could not load this file.')).toBeVisible()
  await button('Retry preview').click()
  await expect.element(dialog.getByText('Words')).toBeVisible()
})

test('a program never looks like a document', async () => {
  // The character turns the direction of what follows, so that the name would read Billexe.pdf. An
  // underscore in its place keeps the real ending in sight.
  mount(<AttachmentCards items={[{ path: 'ada/b', name: 'Bill\u202efdp.exe', size: 1, mimeType: '' }]} />)
  await button(/^Bill_fdp .exe/).click()
  await expect.element(dialog.getByRole('heading', { name: 'Bill_fdp.exe' })).toBeVisible()
  await expect.element(dialog.getByText('File not found')).toBeVisible()
})

test('a page from somebody else shows its words and runs nothing', async () => {
  // Both the script and the picture would act as soon as the page was let to: one by a message,
  // the other by a request.
  const html = '<b>Words</b><script>parent.postMessage("ran", "*")</script><img src="http://127.0.0.1:1/x">'
  const onMessage = vi.fn()
  addEventListener('message', onMessage)
  onTestFinished(() => removeEventListener('message', onMessage))
  const url = `data:text/html,${encodeURIComponent(html)}`
  await session.service.next('GET /files/download', { status: 200, body: { url } })
  mount(<AttachmentCards items={[{ path: 'ada/a.html', name: 'a.html', size: 1, mimeType: 'text/html' }]} />)
  // It doesn't bubble.
  const loaded = new Promise((done) => document.addEventListener('load', done, { capture: true, once: true }))
  await button(/^a .html/).click()
  const frame = () => dialog.element().querySelector('iframe')
  await expect.poll(() => frame()?.srcdoc).toContain('Words')
  // An empty value is the strictest sandbox and allows no scripts. Without the attribute this
  // would be null, and nothing would be restricted.
  expect(frame()?.getAttribute('sandbox')).toBe('')
  // The policy has to come first, since a meta element rules only what follows it.
  expect(frame()?.srcdoc).toMatch(/^<meta http-equiv="Content-Security-Policy" content="default-src 'none';/)
  // Before the page has loaded, the absence of a message would prove nothing.
  await loaded
  expect(onMessage).not.toHaveBeenCalledWith(expect.objectContaining({ data: 'ran' }))
})

// The content decides, not the name or the type: both come as text/html under a .pdf name, but
// only the one that begins with %PDF gets a frame.
test.each([
  ['%PDF-1.7 …', /^blob:/],
  ['<form>Your password, please</form>', undefined],
])('a file named .pdf that holds %s is framed only if it is one', async (content, source) => {
  const url = `data:text/html,${encodeURIComponent(content)}`
  await session.service.next('GET /files/download', { status: 200, body: { url } })
  mount(
    <AttachmentCards items={[{ path: 'ada/a.pdf', name: 'a.pdf', size: 1, mimeType: 'application/pdf' }]} />,
  )
  await button(/^a .pdf/).click()
  const frame = () => dialog.element().querySelector('iframe')
  // Returned so that the test waits for it. The checks below are for the file that isn't framed.
  if (source) return expect.poll(() => frame()?.src).toMatch(source)
  await expect
    .element(dialog.getByText('Could not display this file. Try again or download it.'))
    .toBeVisible()
  await expect.element(dialog.getByRole('button', { name: 'Download file' })).toBeEnabled()
  expect(frame()).toBeNull()
})

test('all shared files are found by name, and Escape closes a preview before their dialog', async () => {
  const onClose = vi.fn()
  mount(
    <Dialog title="Shared files" onClose={onClose}>
      <h2>Shared files</h2>
      <FilesLibrary bots={bots} />
    </Dialog>,
  )
  await expect.poll(() => document.querySelectorAll('.attachment-card').length).toBe(files.length)
  const search = page.getByRole('searchbox', { name: 'Search files' })
  // Spaces around the words and capital letters must make no difference.
  await search.fill(`  ${files[0]?.name.slice(0, 8).toUpperCase()} `)
  await expect.poll(() => document.querySelectorAll('.attachment-card').length).toBe(1)
  await search.fill('nothing like it')
  await expect.element(page.getByText('No matching files.')).toBeVisible()
  await button('Clear file search').click()
  await button(/^Pilot orders/).click()
  // The library's own dialog and the preview above it.
  await expect.poll(() => dialog.elements().length).toBe(2)
  await userEvent.keyboard('{Escape}')
  await expect.poll(() => dialog.elements().length).toBe(1)
  // Escape reached only the preview: the library wasn't asked to close and still lists all its
  // files.
  expect(onClose).not.toHaveBeenCalled()
  await expect.poll(() => document.querySelectorAll('.attachment-card').length).toBe(files.length)
})
