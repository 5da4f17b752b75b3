import { expect, test } from 'vitest'
import type { Meeting } from '#common/records/meeting.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

const { service } = await signInPage({ account: 'lively' })
const { account } = await import('#renderer/data/account.ts')
const { meetings } = await import('../meetings.ts')

const { api } = account()
const { changes, removal } = meetings()

async function readMeeting(title: string) {
  const listed = (await api<Meeting[]>('/meetings')).find((meeting) => meeting.title === title)
  return api<Meeting>(`/meetings/${listed?.id}`)
}

test('a passage that was changed elsewhere is refused once, and replaced by the next try', async () => {
  const meeting = await readMeeting('Launch plan')
  const spoken = meeting.utterances?.[1]?.text ?? ''
  const utterance = { index: 1, text: 'From elsewhere', expected_text: spoken }
  await api(`/meetings/${meeting.id}`, 'PATCH', { utterance })

  const correct = () => changes.saveSegment(meeting, 1, 'Typed here', spoken)
  await expect(correct()).rejects.toThrow('This was changed elsewhere')
  await correct()
  expect((await readMeeting('Launch plan')).utterances?.[1]?.text).toBe('Typed here')
})

test('a meeting is removed once it has gone, with or without an answer', async () => {
  const meeting = await readMeeting('Saturday plans')
  await service.next('DELETE /meetings/:meeting', { drop: 'answer' })
  await removal(meeting, changes.settled)
  await expect(api(`/meetings/${meeting.id}`)).rejects.toThrow()
})
