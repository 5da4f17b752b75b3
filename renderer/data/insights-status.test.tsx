import { expect, it, onTestFinished, vi } from 'vitest'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

const { owner, service } = await signInPage({ account: 'empty' })
const { publishEvent } = await import('./events/event-bus.ts')
const { useInsightsStatus } = await import('./insights-status.ts')

function Unread({ owner }: { owner: string | null }) {
  const { bot_id, unread, busy } = useInsightsStatus(owner)
  return `${bot_id} ${unread} ${busy}`
}

const answer = (unread: number) => Response.json({ bot_id: 'insights', unread, busy: false })
const markRead = () => dispatchEvent(new Event('insights-read'))

it('follows the insights bot of whoever is signed in; the newest request wins', async () => {
  await service.next('GET /insights/status', { body: { bot_id: 'insights', unread: 3, busy: false } })
  const { place, render } = mount(<Unread owner={owner} />)
  const shows = (text: string) => expect.poll(() => place.textContent).toBe(text)
  expect(place.textContent).toBe('null 0 false')
  await shows('insights 3 false')

  const late = Promise.withResolvers<Response>()
  const fetch = vi.spyOn(window, 'fetch').mockReturnValueOnce(late.promise).mockResolvedValueOnce(answer(0))
  onTestFinished(() => fetch.mockRestore())
  publishEvent(null)
  await expect.poll(() => fetch).toHaveBeenCalledTimes(1)
  markRead()
  await shows('insights 0 false')
  late.resolve(answer(2))

  fetch.mockResolvedValueOnce(new Response(null, { status: 503 })).mockResolvedValueOnce(answer(1))
  markRead()
  await expect.poll(() => fetch).toHaveBeenCalledTimes(3)
  expect(place.textContent).toBe('insights 0 false')
  markRead()
  await shows('insights 1 false')

  render(<Unread owner={null} />)
  expect(place.textContent).toBe('null 0 false')
  publishEvent(null)
  markRead()
  await new Promise((resolve) => setTimeout(resolve, 150))
  expect(fetch).toHaveBeenCalledTimes(4)
})
