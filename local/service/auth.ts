/*
 * Signs users in by e-mailed codes and manages their sessions and user record. Requests first pass
 * the check of the API key. A client then asks `/otp` for a code, exchanges it at `/verify` for a
 * session, renews that at `/token` and shows its bearer token to `/user` and `/logout`. Codes and
 * sessions are kept by `emailCodes` and `sessions`, while the handlers here turn their results
 * into answers, with errors in the form that `refuse` gives them.
 */
import { type Context, Hono } from 'hono'
import type { ServiceContext } from './context.ts'
import { bearerToken, describeUser } from './sessions.ts'

/**
 * Checks the shape only: one @ with text on both sides and no white space, so a domain without a
 * dot passes.
 */
const emailAddress = /^[^\s@]+@[^\s@]+$/

/** The hosted backend's sign-in: codes by e-mail, sessions, the user record. */
export function createAuth({ world, sessions, emailCodes, addresses }: ServiceContext) {
  const routes = new Hono()

  // Registered before the routes, since Hono runs handlers in the order of registration and the
  // key has to be checked first.
  routes.use(async (request, next) => {
    if (request.req.header('apikey') === addresses.supabaseAnonKey) return next()
    return refuse(request, 401, 'no_authorization', 'No API key found in request')
  })

  routes.post('/otp', async (request) => {
    const email = readEmail(await readObject(request))
    if (!email) return refuse(request, 400, 'validation_failed', 'The email address is invalid')
    emailCodes.send(email)
    return request.json({})
  })

  routes.post('/verify', async (request) => {
    const body = await readObject(request)
    const email = readEmail(body)
    // An unusable address or another `type` counts as a wrong code without asking `emailCodes`,
    // and gets the same 403 as a mistyped one.
    const result = email && body.type === 'email' ? emailCodes.check(email, String(body.token)) : 'wrong'
    if (result === 'right') return request.json(sessions.start(world.accountOf(email)))
    return result === 'exhausted'
      ? refuse(request, 429, 'over_request_rate_limit', 'Request rate limit reached')
      : refuse(request, 403, 'otp_expired', 'Token has expired or is invalid')
  })

  routes.post('/token', async (request) => {
    if (request.req.query('grant_type') !== 'refresh_token')
      return refuse(request, 400, 'validation_failed', 'Unsupported grant type')
    const { refresh_token } = await readObject(request)
    const renewed = sessions.refresh(refresh_token)
    return renewed
      ? request.json(renewed)
      : refuse(request, 400, 'refresh_token_not_found', 'Invalid Refresh Token: Refresh Token Not Found')
  })

  routes.on(['GET', 'PUT'], '/user', async (request) => {
    const known = sessions.read(bearerToken(request.req.raw.headers))
    if (!known) return refuse(request, 403, 'bad_jwt', 'invalid JWT: token is expired or was not issued here')
    // A token that can be read may belong to a session that has ended. That gets an error code of
    // its own, distinct from an unreadable token.
    if (!known.isOpen)
      return refuse(request, 403, 'session_not_found', 'Session of this token does not exist')
    const { user } = known.account
    if (request.req.method === 'PUT') {
      const { data } = await readObject(request)
      // New values are laid over the old ones and null deletes a key: `{name: 'Ann', theme:
      // 'dark'}` with `{theme: null}` leaves `{name: 'Ann'}`. Data that is not an object adds
      // nothing.
      const merged = Object.entries({ ...user.user_metadata, ...(isObject(data) && data) })
      user.user_metadata = Object.fromEntries(merged.filter(([, value]) => value !== null))
    }
    return request.json(describeUser(user))
  })

  routes.post('/logout', (request) => {
    const known = sessions.read(bearerToken(request.req.raw.headers))
    if (!known) return refuse(request, 403, 'bad_jwt', 'invalid JWT: token is expired or was not issued here')
    // Only the scope `local` limits the logout to this session; any other scope, or none, ends the
    // user's sessions everywhere.
    if (request.req.query('scope') === 'local') sessions.end(known.session)
    else sessions.endAll(known.account.user.id)
    return request.body(null, 204)
  })

  return routes
}

/** This service has an error form of its own. */
function refuse(request: Context, status: 400 | 401 | 403 | 429, error_code: string, msg: string) {
  return request.json({ code: status, error_code, msg }, status)
}

const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/**
 * Invalid JSON becomes an empty object, so the handlers' own field checks answer it in this
 * service's error form.
 */
async function readObject(request: Context) {
  const body: unknown = await request.req.json().catch(() => undefined)
  return isObject(body) ? body : {}
}

/**
 * Trimming and lower-casing let different spellings of an address lead to the same code and
 * account. An address that is too long or misshapen comes back empty, which callers treat as
 * invalid.
 */
function readEmail({ email }: Record<string, unknown>) {
  const address = typeof email === 'string' ? email.trim().toLowerCase() : ''
  return address.length <= 254 && emailAddress.test(address) ? address : ''
}
