/*
 * Runs the recording panel against a test service whose answers are lined up beforehand. It covers
 * a retry that fails and then works, and the order of answers when events make the panel read
 * again while an earlier read is still open. Held answers are released by hand, so the overlap is
 * certain and doesn't hang on timing. The shared helper brings a failed recording to the point
 * where its retry has started the second read.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { ThreadEvent } from '#common/records/thread-event.ts'
import type { Interference } from '#local/service/contract.ts'
import { publishEvent } from '#renderer/data/events/event-bus.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

const { service } = await signInPage({ account: 'lively' })
/**
 * Loaded after signing in, which a static import would precede.
 */
const { RecordingPanel } = await import('./recording-panel.tsx')

test('a stuck recording says why, tries again, and has the meeting read anew once it got on', async () => {
  const id = crypto.randomUUID()
  const failed = { id, status: 'failed', error: 'The recording has no sound.' }
  await service.next(`GET /recordings/${id}`, { body: failed }, 2)
  await service.next(`POST /recordings/${id}/retry`, { status: 503 })
  const onChange = vi.fn()
  mount(<RecordingPanel meeting={{ id, title: 'Launch plan' }} hidesStatus={false} onChange={onChange} />)
  const panel = page.getByRole('region', { name: 'Meeting recordings' })
  // Reads the element anew at each call, so polling sees the current text.
  const text = () => panel.element().textContent
  await expect.poll(text).toContain('Recording failed — The recording has no sound.')
  const retry = panel.getByRole('button', { name: 'Retry recording processing' })
  await userEvent.click(retry)
  await expect.poll(text).toContain('The service is not available right now.')
  // A refused retry changes nothing about the meeting, so its owner isn't asked to read it again.
  expect(onChange).not.toHaveBeenCalled()

  await service.next(`POST /recordings/${id}/retry`, { body: {} })
  await service.next(`GET /recordings/${id}`, { body: { id, status: 'queued' } })
  await userEvent.click(retry)
  // Compares the whole text, so neither the old failure nor the refusal may be left standing.
  await expect.poll(text).toBe('Waiting to process')
  expect(onChange).toHaveBeenCalledOnce()
})

/** A recording that failed is tried again. What is read from then on answers as given. */
async function retryFailed(...answers: Interference[]) {
  const id = crypto.randomUUID()
  const onChange = vi.fn()
  // The first read finds the failure that makes the retry button appear. The given answers follow
  // in order, from the second read on.
  for (const answer of [{ body: { id, status: 'failed' } }, ...answers]) {
    await service.next(`GET /recordings/${id}`, answer)
  }
  await service.next(`POST /recordings/${id}/retry`, { body: {} })
  const { place } = mount(
    <RecordingPanel meeting={{ id, title: 'Launch plan' }} hidesStatus={false} onChange={onChange} />,
  )
  await userEvent.click(page.getByRole('button', { name: 'Retry recording processing' }))
  // Each test has its own random id, so reads of other recordings don't count. The retry is a POST
  // and is left out as well.
  const reads = async () =>
    (await service.requests()).filter(({ method, path }) => method === 'GET' && path.endsWith(id))
  // Waits until the read after the retry has been requested. Its answer may still be held, so an
  // event announced from here on is surely the newer news.
  await expect.poll(reads).toHaveLength(2)
  const announce = () => publishEvent({ event_type: 'recordings', entity_id: id } as ThreadEvent)
  return { place, onChange, reads, announce }
}

// The second read is held with queued while the third answers transcribing. Once released, queued
// comes last but is older, and must not replace what is shown.
test('an answer that newer news of the recording has overtaken isn’t shown', async () => {
  const { place, onChange, reads, announce } = await retryFailed(
    { hold: true, body: { status: 'queued' } },
    { body: { status: 'transcribing' } },
    { body: { status: 'ready' } },
  )
  announce()
  await expect.element(page.getByText('Transcribing')).toBeVisible()
  await service.release()
  // Index 1 is the held read. The test goes on only when it has really been answered; otherwise
  // the late answer would not have been put to the test.
  await expect.poll(async () => (await reads())[1]?.status).toBe(200)
  // Starts the fourth read, which answers ready and leaves the panel empty.
  announce()
  await expect.poll(() => place.textContent).toBe('')
  expect(onChange).toHaveBeenCalledTimes(2)
})

// The counterpart to the test before: the third read gets no answer, so the older second one is
// still the latest known and has to be shown.
test('another try shows what came of it also while newer news is still being read', async () => {
  const { reads, announce } = await retryFailed(
    { hold: true, body: { status: 'queued' } },
    { silence: 'request' },
  )
  announce()
  // Makes sure the newer read is under way before the older answer is let go.
  await expect.poll(reads).toHaveLength(3)
  await service.release()
  await expect.element(page.getByText('Waiting to process')).toBeVisible()
})
