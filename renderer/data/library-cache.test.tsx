import { expect, it, vi } from 'vitest'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

const { service, owner } = await signInPage({ account: 'empty' })
const { clearLibraryOwner, updateLibrary, useLibraryResource } = await import('./library-cache.ts')
const { apiBase } = await import('./client.ts')
const { library, libraryResource } = await import('./library.ts')

type Library = ReturnType<typeof useLibraryResource<string[]>>

type Props = { name: string | null; load: () => Promise<string[]>; rendered: (library: Library) => void }

function View({ name, load, rendered }: Props) {
  rendered(useLibraryResource(name === null ? null : libraryResource(name, load)))
  return null
}

function setUp() {
  const renders: Library[] = []
  const shown = () => renders.at(-1)
  const rendered = (library: Library) => void renders.push(library)
  const view = (name: string | null, load: Props['load']) => <View {...{ name, load, rendered }} />
  return { renders, shown, view }
}

it('shows what is known in the first frame, and what the service says after it', async () => {
  const first = setUp()
  const { render, unmount } = mount(first.view(null, async () => ['never read']))
  expect(first.shown()).toMatchObject({ error: '', loading: false })
  render(first.view('files', async () => ['a']))
  await expect.poll(() => first.shown()).toMatchObject({ data: ['a'], loading: false })
  unmount()

  const again = setUp()
  let files = ['a', 'b']
  mount(again.view('files', async () => files))
  expect(again.renders[0]).toMatchObject({ data: ['a'], loading: false })
  await expect.poll(() => again.shown()?.data).toEqual(['a', 'b'])
  files = ['c']
  await again.shown()?.refresh()
  await expect.poll(() => again.shown()?.data).toEqual(['c'])
})

it('never reads one key for another', async () => {
  const { shown, view } = setUp()
  const answer = Promise.withResolvers<string[]>()
  const loadFirst = vi.fn(() => answer.promise)
  const { render } = mount(view('first', loadFirst))
  updateLibrary(libraryResource<string[]>('first', loadFirst), (files) => files)
  render(view('second', async () => ['second']))
  await expect.poll(() => shown()?.data).toEqual(['second'])
  answer.resolve(['first'])
  // The first answer was outdated, so its key is read once more.
  await expect.poll(() => loadFirst).toHaveBeenCalledTimes(2)
  render(view('first', loadFirst))
  await expect.poll(() => shown()?.data).toEqual(['first'])
})

it('reads again after its owner was cleared', async () => {
  const { shown, view } = setUp()
  const load = vi.fn(async () => ['a'])
  const { render } = mount(view('cleared', load))
  await expect.poll(() => shown()?.data).toEqual(['a'])
  await clearLibraryOwner(`${apiBase()}:${owner}:`)
  render(view('cleared', load))
  expect(shown()?.data).toBeUndefined()
  await expect.poll(() => shown()?.data).toEqual(['a'])
})

it.each([
  ['/people', () => library.people.load(), '/people?offset=0', 'Could not load people. Please retry.'],
  ['/meetings', () => library.meetings.load(), '/meetings', 'Something went wrong. Please try again.'],
] as const)('reads all of %s, page by page', async (route, load, firstPath, problem) => {
  const paths = async () =>
    (await service.requests()).flatMap(({ path }) =>
      path.includes(route) ? [path.slice(path.indexOf(route))] : [],
    )
  const rows = Array.from({ length: 200 }, (_, id) => ({ id: `${id}` }))
  // A row that arrived between the first two pages moved the others on. The last two are asked for at once.
  for (const body of [rows.slice(0, 100), rows.slice(99, 199), rows.slice(199), rows.slice(199)])
    await service.next(`GET ${route}`, { body })
  expect(await load()).toEqual(rows)
  const [first, second, ...others] = await paths()
  expect([first, second]).toEqual([firstPath, `${route}?offset=100`])
  expect(others.sort()).toEqual([`${route}?offset=200`, `${route}?offset=300`])
  await service.next(`GET ${route}`, { body: { rows: [] } })
  await expect(load()).rejects.toThrow(problem)
})
