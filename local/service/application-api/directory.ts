import { Hono } from 'hono'
import type { ActionItem } from '#common/records/action-item.ts'
import type { Person } from '#common/records/person.ts'
import type { ServiceContext } from '../context.ts'
import type { Account } from '../world.ts'
import { actionItemsOf, peopleOf } from './meeting-records.ts'
import {
  pageOf,
  readBody,
  refuse,
  refuseStaleEdit,
  requireId,
  requireText,
  type SignedIn,
} from './requests.ts'

/** People and the action items that they are given. */
export function directory({ world, now }: ServiceContext) {
  const routes = new Hono<SignedIn>()
  const time = () => new Date(now()).toISOString()

  const changeAction = (account: Account, item: ActionItem, changes: Record<string, unknown>) => {
    const { content, description, due_date, assignee, assignee_person_id, completed } = changes
    if (content !== undefined) item.content = requireText(content, 'content', 240)
    if (typeof description === 'string') item.description = description.slice(0, 4000)
    if (typeof due_date === 'string') {
      item.due_date = /^(\d{4}-\d{2}-\d{2})?$/.test(due_date)
        ? due_date
        : refuse(422, 'due_date must be a day.')
    }
    if (typeof completed === 'boolean') item.completed = completed
    if (assignee_person_id !== undefined) {
      const person = peopleOf(account).find(({ id }) => id === assignee_person_id)
      item.assignee_person_id = person?.id ?? null
      item.assignee = person?.name ?? (typeof assignee === 'string' ? assignee : '')
    }
    world.announce(account.user.id, { type: 'action-items', entity: item.id })
    return item
  }

  routes.get('/action-items', (request) => request.json(pageOf(actionItemsOf(request.var.account), request)))
  routes.post('/action-items', async (request) => {
    const { account } = request.var
    const body = await readBody(request)
    const id = requireId(body.id, 'id')
    const known = actionItemsOf(account).find((item) => item.id === id)
    if (known) return request.json(known)
    const item: ActionItem = {
      id,
      content: requireText(body.content, 'content', 240),
      completed: false,
      created_at: time(),
    }
    actionItemsOf(account).unshift(item)
    return request.json(changeAction(account, item, body))
  })
  routes.patch('/action-items/:id', async (request) => {
    const { account } = request.var
    const item = actionItemsOf(account).find(({ id }) => id === request.req.param('id'))
    if (!item) refuse(404, 'Action not found')
    const body = await readBody(request)
    refuseStaleEdit(item, body.expected)
    return request.json(changeAction(account, item, body))
  })
  routes.delete('/action-items/:id', (request) => {
    const { account } = request.var
    const id = request.req.param('id')
    const kept = actionItemsOf(account).filter((item) => item.id !== id)
    account.documents.set('/action-items', kept)
    world.announce(account.user.id, { type: 'action-items', operation: 'DELETE', entity: id })
    return request.json({})
  })

  const changePerson = (account: Account, person: Person, { name, email }: Record<string, unknown>) => {
    person.name = requireText(name, 'name', 200)
    person.email = typeof email === 'string' && email.trim() ? email.trim() : null
    world.announce(account.user.id, { type: 'people', entity: person.id })
    return person
  }
  const findPerson = (account: Account, id: string) => {
    const person = peopleOf(account).find((person) => person.id === id)
    return person && !person.is_self ? person : refuse(404, 'Person not found')
  }

  routes.get('/people', (request) => request.json(pageOf(peopleOf(request.var.account), request)))
  routes.post('/people', async (request) => {
    const { account } = request.var
    const body = await readBody(request)
    const id = requireId(body.id, 'id')
    const known = peopleOf(account).find((person) => person.id === id)
    if (known) return request.json(known)
    const person = changePerson(account, { id, name: '', email: null, is_self: false }, body)
    peopleOf(account).push(person)
    return request.json(person)
  })
  routes.patch('/people/:id', async (request) => {
    const { account } = request.var
    const person = findPerson(account, request.req.param('id'))
    const body = await readBody(request)
    if (body.restore === true) person.deleted_at = null
    refuseStaleEdit(person, body.expected)
    return request.json(changePerson(account, person, body.restore === true ? person : body))
  })
  routes.delete('/people/:id', (request) => {
    const { account } = request.var
    const person = findPerson(account, request.req.param('id'))
    person.deleted_at = time()
    world.announce(account.user.id, { type: 'people', operation: 'DELETE', entity: person.id })
    return request.json({})
  })

  return routes
}
