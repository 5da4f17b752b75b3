/*
 * Checks the job card in a real browser page: first its switch against a service that refuses or
 * loses requests, then the line under the title. The card and the account are loaded only after
 * signing in, so beforeAll must finish before any test uses them. The switch test plays the
 * parent, rendering the card again from each list it reads.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { Bot } from '#common/records/bot.ts'
import type { Job, JobTrigger } from '#common/records/job.ts'
import type { Api } from '#renderer/data/create-api.ts'
import '#renderer/styles/layers.css'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

let service: Awaited<ReturnType<typeof signInPage>>['service']
let api: Api
/**
 * Only the type is taken here; the module itself is loaded in beforeAll.
 */
let JobCard: typeof import('./job-card.tsx').JobCard
let botId = ''

beforeAll(async () => {
  ;({ service } = await signInPage({ account: 'lively' }))
  ;({ api } = (await import('#renderer/data/account.ts')).account())
  ;({ JobCard } = await import('./job-card.tsx'))
  botId = (await api<Bot[]>('/bots')).find(({ name }) => name === 'Tandelo')?.id ?? ''
})

test('a job’s switch moves when the service’s list does; a lost answer is looked up', async () => {
  const read = () => api<Job[]>(`/bots/${botId}/jobs`)
  const [job] = await read()
  if (!job) throw new Error('The lively account has no job')
  const onError = vi.fn()
  const show = (shown: Job) => (
    <JobCard job={shown} botId={botId} refresh={refresh} onError={onError} onTrigger={() => {}} />
  )
  // Renders what the service now says. Without it the switch would never move, as the card follows
  // its job prop.
  const refresh = async () => {
    const jobs = await read()
    render(show(jobs[0] ?? job))
    return jobs
  }
  const { render } = mount(show(job))
  const toggle = page.getByRole('switch')
  const patch = 'PATCH /bots/:bot/jobs/:job'

  // A refusal and a request that never arrives both leave the job as it was: one error each, and
  // the switch stays on.
  for (const failure of [{ status: 422, body: { detail: 'No' } }, { drop: 'request' as const }]) {
    await service.next(patch, failure)
    await userEvent.click(toggle)
    await expect.poll(() => onError.mock.calls.length).toBe(1)
    await expect.element(toggle).toBeEnabled()
    await expect.element(toggle).toBeChecked()
    // The next round expects exactly one call again.
    onError.mockClear()
  }

  // Here the service has saved the change and only its answer is lost. The list read afterwards
  // shows the job paused, so nothing is reported.
  await service.next(patch, { drop: 'answer' })
  await userEvent.click(toggle)
  await expect.element(toggle).not.toBeChecked()
  await expect.element(toggle).toBeEnabled()
  await expect.element(toggle).toHaveAccessibleName(`Resume ${job.title}`)
  expect(onError).not.toHaveBeenCalled()
})

/**
 * A trigger in good order; each row below changes only what it is about.
 */
const mail: JobTrigger = {
  app: 'gmail',
  connected_account_id: 'c1',
  service: 'gmail',
  event: 'new-email',
  account_email: 'a@example.com',
  enabled: true,
  status: 'active',
}

// Attention is asked for only if both the job and its trigger are enabled, hence the second and
// third rows without it.
test.each<[Partial<Job>, string]>([
  [{ triggers: [{ ...mail, status: 'failed' }] }, 'New email to a@example.com · Needs attention'],
  [{ triggers: [{ ...mail, status: 'failed' }], enabled: false }, 'New email to a@example.com'],
  [{ triggers: [{ ...mail, status: 'failed', enabled: false }] }, 'New email to a@example.com'],
  [{ triggers: [{ ...mail, event: 'changed' }] }, 'Calendar change for a@example.com'],
  [{ triggers: [] }, 'No trigger selected'],
  [{ trigger: 'schedule', timezone: 'UTC' }, 'Scheduled · UTC'],
  [{ trigger: 'on-demand' }, 'On demand'],
])('%o reads “%s”', (details, text) => {
  // Has no title, so the card falls back to the name.
  const job = { id: 'j', name: 'Sort', trigger: 'event', instruction: '', enabled: true, running: false }
  const { place } = mount(
    <JobCard
      job={{ ...job, ...details }}
      botId={botId}
      refresh={async () => []}
      onError={() => {}}
      onTrigger={() => {}}
    />,
  )
  // textContent joins title and line without a gap, as in “SortOn demand”.
  expect(place.querySelector('.about')?.textContent).toBe(`Sort${text}`)
})
