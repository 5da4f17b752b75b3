/*
 * Builds a one-time HTTP server for a single sign-in attempt, which the caller makes listen and
 * closes. A request passes the checks of host, state, method, origin and content type before its
 * body is read and the tokens are handed to `deliver`. Success focuses the app and redirects the
 * browser to the web app; every failure ends in the same text, with a status that tells the kinds
 * apart. `isDelivered` is the state that the requests share.
 */
import { timingSafeEqual } from 'node:crypto'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { SignInTokens } from '#bridge/contract.ts'
import { t } from '../texts.ts'

/**
 * Compared with the length of the decoded text, so it counts characters, not bytes.
 */
const bodyLimit = 32_768

class Refusal extends Error {
  readonly status: number
  constructor(status: number) {
    super()
    this.status = status
  }
}

/**
 * The server to which the web app's page posts the new session's tokens. It takes them once; afterwards its
 * `/open` only brings the app forward again.
 */
export function createSignInCallback({
  webOrigin,
  state,
  deliver,
  focus,
}: {
  /**
   * Must equal the browser's `Origin` header exactly, so without a slash at the end.
   */
  webOrigin: string
  /** 64 hexadecimal digits that only the sign-in page of this attempt knows. */
  state: string
  deliver: (tokens: SignInTokens) => void
  focus: () => void
}) {
  let isDelivered = false

  const server = createServer(
    { requestTimeout: 15_000, headersTimeout: 10_000, connectionsCheckingInterval: 1_000 },
    async (request, response) => {
      response.setHeader('Cache-Control', 'no-store')
      response.setHeader('Referrer-Policy', 'no-referrer')
      response.setHeader('Content-Security-Policy', "default-src 'none'; frame-ancestors 'none'")
      try {
        await answer(request)
        focus()
        // 303 makes the browser go on with a GET, so the tokens aren't posted again.
        response.writeHead(303, { Location: `${webOrigin}/open-app#opened=1` }).end()
      } catch (error) {
        refuse(request, response, error instanceof Refusal ? error.status : 400)
      }
    },
  )

  /** Returns when the request may continue to the web app, having delivered the tokens that it brought. */
  async function answer(request: IncomingMessage) {
    const { method, headers } = request
    // The port is known only once the server listens, so it is read with each request.
    if (headers.host !== `127.0.0.1:${(server.address() as AddressInfo).port}`) throw new Refusal(400)
    const { pathname, searchParams } = new URL(request.url ?? '', 'http://127.0.0.1')
    if (!isState(searchParams.get('state'))) throw new Refusal(403)
    // Before the delivery this falls through and ends in the 403 below.
    if (method === 'GET' && pathname === '/open' && isDelivered) return

    const isPost =
      method === 'POST' &&
      pathname === '/callback' &&
      headers.origin === webOrigin &&
      headers['content-type'] === 'application/x-www-form-urlencoded'
    if (!isPost || isDelivered) throw new Refusal(403)

    const tokens = readTokens(await readBody(request))
    // Checked again because other requests can run while the body is read. No await follows until
    // the flag is set, so only one post can deliver.
    if (isDelivered) throw new Refusal(409)
    // The flag is still unset, so a complete post can follow an incomplete one.
    if (!tokens) throw new Refusal(400)
    isDelivered = true
    deliver(tokens)
  }

  // The pattern goes first: `timingSafeEqual` throws when the lengths differ.
  function isState(value: string | null) {
    return (
      value !== null &&
      /^[0-9a-f]{64}$/.test(value) &&
      timingSafeEqual(Buffer.from(value), Buffer.from(state))
    )
  }

  return server
}

async function readBody(request: IncomingMessage) {
  let body = ''
  request.setEncoding('utf8')
  // The connection must outlive the loop, or the refusal would never arrive.
  for await (const part of request.iterator({ destroyOnReturn: false })) {
    body += part
    if (body.length > bodyLimit) throw new Refusal(413)
  }
  return body
}

/**
 * An empty token counts as missing; of a repeated field the first value is taken.
 */
function readTokens(body: string): SignInTokens | undefined {
  const form = new URLSearchParams(body)
  const access_token = form.get('access_token') ?? ''
  const refresh_token = form.get('refresh_token') ?? ''
  const isComplete =
    access_token && refresh_token && access_token.length <= 16_384 && refresh_token.length <= 4_096
  return isComplete ? { access_token, refresh_token } : undefined
}

function refuse(request: IncomingMessage, response: ServerResponse, status: number) {
  if (response.headersSent) return
  response.writeHead(status, { 'Content-Type': 'text/plain; charset=utf-8' })
  response.end(t('Sign-in link invalid or expired. Return to Tandelo and try again.'), () => {
    // The rest of an oversized body is never read, so the connection is cut, but only once the
    // answer has been sent.
    if (status === 413) request.destroy()
  })
}
