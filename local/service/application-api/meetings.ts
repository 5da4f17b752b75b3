import { Hono } from 'hono'
import type { Meeting } from '#common/records/meeting.ts'
import type { ServiceContext } from '../context.ts'
import type { Account } from '../world.ts'
import { actionItemsOf, meetingsOf, requireMeeting } from './meeting-records.ts'
import {
  documentOf,
  pageOf,
  readBody,
  refuse,
  refuseStaleEdit,
  requireText,
  type SignedIn,
} from './requests.ts'
import { editSpeakers, undoSpeakerEdit } from './speaker-edits.ts'

const hidden = ['scheduled', 'capturing', 'canceled']

export function meetings(context: ServiceContext) {
  const { world } = context
  const routes = new Hono<SignedIn>()

  const announce = (
    account: Account,
    type: 'meetings' | 'recordings',
    entity: string,
    operation?: 'DELETE',
  ) => world.announce(account.user.id, { type, entity, operation })
  const withActions = (account: Account, meeting: Meeting) => ({
    ...meeting,
    action_items: actionItemsOf(account).filter(({ meeting_id }) => meeting_id === meeting.id),
  })
  /** Lists leave out what only the detail shows. */
  const listed = ({ utterances, transcript, ...meeting }: Meeting) => ({
    ...meeting,
    participants: meeting.participants ?? [...new Set(utterances?.map(({ speaker }) => speaker))],
  })

  routes.get('/meetings', (request) => {
    const shown = meetingsOf(request.var.account).filter(({ status }) => !hidden.includes(status ?? ''))
    return request.json(pageOf(shown, request).map(listed))
  })
  routes.get('/meetings/:id', (request) => {
    const { account } = request.var
    return request.json(withActions(account, requireMeeting(account, request.req.param('id'))))
  })

  routes.patch('/meetings/:id', async (request) => {
    const { account } = request.var
    const meeting = requireMeeting(account, request.req.param('id'))
    const { title, notes, transcript, expected, utterance, speakers, undo } = await readBody(request)
    let undoToken: string | undefined
    refuseStaleEdit(meeting, expected)
    if (title !== undefined) {
      meeting.title = requireText(title, 'title', 240)
      for (const item of actionItemsOf(account))
        if (item.meeting_id === meeting.id) item.meeting_title = meeting.title
    }
    if (typeof notes === 'string') meeting.notes = notes
    if (typeof transcript === 'string') meeting.transcript = transcript
    if (utterance !== undefined) {
      const { index, text, expected_text } = utterance as Record<string, unknown>
      const segment = meeting.utterances?.[Number(index)]
      if (!segment || typeof text !== 'string') refuse(422, 'The transcript has no such segment.')
      refuseStaleEdit(segment, { text: expected_text })
      segment.text = text
    }
    if (speakers !== undefined) undoToken = editSpeakers(meeting, speakers as Record<string, unknown>)
    if (undo !== undefined) undoSpeakerEdit(meeting, undo)
    announce(account, 'meetings', meeting.id)
    return request.json({ ...withActions(account, meeting), ...(undoToken && { undo_token: undoToken }) })
  })

  routes.delete('/meetings/:id', (request) => {
    const { account } = request.var
    const meeting = requireMeeting(account, request.req.param('id'))
    const all = meetingsOf(account)
    all.splice(all.indexOf(meeting), 1)
    const others = actionItemsOf(account).filter(({ meeting_id }) => meeting_id !== meeting.id)
    account.documents.set('/action-items', others)
    announce(account, 'meetings', meeting.id, 'DELETE')
    return request.json({})
  })

  for (const path of ['/meetings/:id/process', '/recordings/:id/retry'] as const) {
    routes.post(path, (request) => {
      const { account } = request.var
      const meeting = requireMeeting(account, request.req.param('id'))
      Object.assign(meeting, {
        status: 'ready',
        processing_status: undefined,
        processing_stage: 'ready',
        error: undefined,
      })
      announce(account, 'meetings', meeting.id)
      return request.json(withActions(account, meeting))
    })
  }

  routes.get('/recordings', (request) => request.json(meetingsOf(request.var.account).map(listed)))
  routes.get('/recordings/:id', (request) =>
    request.json(requireMeeting(request.var.account, request.req.param('id'))),
  )
  routes.get('/recording-removals', (request) => request.json(removalsOf(request.var.account)))
  routes.post('/recording-removals', async (request) => {
    const { ids } = await readBody(request)
    if (!Array.isArray(ids)) refuse(422, 'ids must be a list.')
    const { account } = request.var
    account.documents.set(
      '/recording-removals',
      removalsOf(account).filter(({ id }) => !ids.includes(id)),
    )
    return request.json({})
  })

  return routes
}

const removalsOf = (account: Account) =>
  documentOf<{ id: string; reason: string }[]>(account, '/recording-removals', () => [])
