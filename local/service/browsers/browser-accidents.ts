/*
 * Draws a form for each bot browser that runs and carries out what the form sends. A button posts
 * the bot's id and the name of an accident; the route checks that name, calls the matching method
 * on the computers that computersOf shares within one context, and leads back to the list.
 */
import { Hono } from 'hono'
import { html } from 'hono/html'
import { HTTPException } from 'hono/http-exception'
import type { ServiceContext } from '../context.ts'
import type { ComputerAccident } from '../contract.ts'
import { computersOf } from './browser-computers.ts'

/**
 * The keys are also the names of methods on the object from computersOf, so a new accident needs a
 * method of the same name there.
 */
const accidents: Record<ComputerAccident, string> = {
  disconnect: 'Break the connection',
  restart: 'Start anew',
  stop: 'End',
}

const isAccident = (name: string | null): name is ComputerAccident => name !== null && name in accidents

/** What can happen to the bots' browsers that run now. */
export function browserAccidents(context: ServiceContext) {
  const { look } = computersOf(context)
  const bots = [...context.world.accounts.values()].flatMap(({ bots }) => bots)
  return bots.flatMap(({ id, name }) => {
    const computer = look(id)
    if (!computer) return []
    return html`<form method="post" action="/happenings/browser">
      <p>${name}’s browser${computer.isControlled ? ', which its user controls' : ''}</p>
      <input type="hidden" name="bot" value="${id}">
      ${Object.entries(accidents).map(
        ([accident, label]) =>
          html`<button class="button" name="accident" value="${accident}">${label}</button> `,
      )}
    </form>`
  })
}

export function createBrowserAccidents(context: ServiceContext) {
  return new Hono().post('/happenings/browser', async (request) => {
    const form = new URLSearchParams(await request.req.text())
    const accident = form.get('accident')
    if (!isAccident(accident)) throw new HTTPException(422, { message: 'Nothing like that can happen.' })
    computersOf(context)[accident](form.get('bot') ?? '')
    // Status 303 makes the browser fetch the list with GET, so reloading it doesn't repeat the
    // accident.
    return request.redirect('/happenings', 303)
  })
}
