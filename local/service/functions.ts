/*
 * Answers requests to provision or delete an account, and requests to transcribe a recording.
 * Every handler begins with authenticate on the raw request, and what it returns is what
 * provisioning and deletion work on.
 */
import { Hono } from 'hono'
import { deleteAccount } from './account-deletion.ts'
import { refuse } from './application-api/requests.ts'
import type { ServiceContext } from './context.ts'
import { provision } from './provisioning.ts'

/** Setting up and removing accounts, and speech to text. */
export function createFunctions(context: ServiceContext) {
  const { authenticate } = context
  const routes = new Hono()

  routes.post('/provision-user', (request) => request.json(provision(context, authenticate(request.req.raw))))

  routes.delete('/deprovision-user', (request) => {
    deleteAccount(context, authenticate(request.req.raw))
    return request.json({})
  })

  // Nothing here can hear: every recording is answered with the same sentence.
  routes.post('/provider-proxy/deepgram/v1/listen', async (request) => {
    authenticate(request.req.raw)
    const audio = await request.req.arrayBuffer()
    // The size is checked before the fixed sentence is given, because that sentence would
    // otherwise answer a recording without a single byte.
    if (audio.byteLength === 0) refuse(400, 'The recording is empty.')
    const transcript = 'What should I prepare for my meetings tomorrow?'
    // Callers look for the text where Deepgram puts it: in the first alternative of the first
    // channel.
    return request.json({ results: { channels: [{ alternatives: [{ transcript }] }] } })
  })

  return routes
}
