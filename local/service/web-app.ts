/*
 * Serves the web pages that the desktop app sends people to, with their styles, script and
 * pictures. Each HTML route fills the shared frame of `page`. Connecting a calendar or an app
 * takes two steps that meet in the `authorizations` map: the GET shows a form for the entry under
 * `state`, and the POST takes that entry out, connects the account and leads back to the app where
 * it can. Sign-in is only markup here; `sign-in.js` does its work in the browser.
 */
import { readFile } from 'node:fs/promises'
import { Hono } from 'hono'
import { html, raw } from 'hono/html'
import { HTTPException } from 'hono/http-exception'
import { drawLogo, type LogoShape } from './app-logos.ts'
import type { Authorization, ServiceContext } from './context.ts'

/** The app's own look, and the two files that only these pages have. */
const files = {
  'reset.css': '../../renderer/styles/reset.css',
  'tokens.css': '../../renderer/styles/tokens.css',
  'controls.css': '../../renderer/kit/controls.css',
  'web-app.css': './web-app/web-app.css',
  'sign-in.js': './web-app/sign-in.js',
  'logo.svg': '../../assets/logo.svg',
}

/**
 * Keyed by file ending; a new kind of file in `files` needs its type here, or it goes out as plain
 * text.
 */
const types: Record<string, string> = { css: 'text/css', js: 'text/javascript', svg: 'image/svg+xml' }

/** The hosted web app's pages around the desktop app: sign-in through the browser, and what the law wants. */
export function createWebApp({ addresses, authorizations }: ServiceContext) {
  const routes = new Hono()

  // The script finds these elements by their ids and the fields by their names, so both sides have
  // to change together. Both forms start hidden, and the e-mail step appears only once the script
  // has accepted the callback address. The backend's address and key reach it through the data
  // attributes.
  routes.get('/', (request) =>
    request.html(
      page({
        title: 'Continue to Tandelo',
        content: html`
          <p id="explanation">Sign in to Tandelo on this computer.</p>
          <form id="email-step" hidden>
            <input class="text-input large" name="email" type="email" aria-label="Email address"
              placeholder="Email address" autocomplete="email" maxlength="254" required>
            <button class="button primary large">Continue</button>
          </form>
          <form id="code-step" hidden>
            <input class="text-input large code" name="code" aria-label="Code" inputmode="numeric"
              autocomplete="one-time-code" placeholder="000000" required>
            <button class="button primary large">Sign in</button>
            <button class="button link" type="button" id="other-email">Use a different email</button>
          </form>
          <p id="error" class="error-line" role="alert"></p>
          <script type="module" src="/sign-in.js" data-backend="${addresses.supabaseUrl}"
            data-key="${addresses.supabaseAnonKey}"></script>`,
        footer: html`<a href="/terms">Terms of Service</a> <a href="/privacy">Privacy Policy</a>`,
      }),
    ),
  )

  // The button's link has a scheme of its own, which the browser hands to the program registered
  // for it.
  routes.get('/open-app', (request) =>
    request.html(
      page({
        title: 'You’re signed in',
        content: html`
          <p>Tandelo is ready. You can close this page.</p>
          <a class="button primary large" href="korvel-bots://open">Open Tandelo</a>`,
      }),
    ),
  )

  // An unknown state still shows this page, with an empty account field; the POST is what answers
  // 404. The form has no action, so it posts to the page's own address and the state in the query
  // comes along.
  routes.get('/connect-calendar', (request) =>
    request.html(
      page({
        title: 'Let Tandelo see your calendar?',
        content: html`
          <p>It reads what is coming up, and records the meetings that you choose.</p>
          <form method="post">${accountField(authorizations.get(request.req.query('state') ?? ''))}
            <button class="button primary large">Allow</button></form>`,
      }),
    ),
  )

  routes.get('/connect-app', (request) => {
    const authorization = authorizations.get(request.req.query('state') ?? '')
    // Checked before drawing, since the title needs the app's name from the entry.
    if (!authorization) throw new HTTPException(404, { message: 'This page has expired.' })
    return request.html(
      page({
        title: `Let Tandelo use ${authorization.app}?`,
        content: html`
          <p>Your bots can then work with this account. You can take it back at any time.</p>
          <form method="post">${accountField(authorization)}
            <button class="button primary large">Allow</button></form>`,
      }),
    )
  })

  // One handler finishes both pages; the path matters only for the closing title.
  routes.on('POST', ['/connect-calendar', '/connect-app'], async (request) => {
    const state = request.req.query('state') ?? ''
    const authorization = authorizations.get(state)
    if (!authorization) throw new HTTPException(404, { message: 'This page has expired.' })
    const account = new URLSearchParams(await request.req.text()).get('account')
    // Removed before connecting, so a state works once: pressing Allow a second time gets the 404,
    // and so does a retry after a failed connect.
    authorizations.delete(state)
    // An emptied or missing account field falls back to the suggested account.
    if (!authorization.connect(account || authorization.suggestion))
      throw new HTTPException(404, { message: 'This page has expired.' })
    // The desktop app listens on this computer; no other place is told.
    const app = URL.parse(authorization.returnTo)
    if (app?.protocol === 'http:' && app.hostname === '127.0.0.1') {
      app.searchParams.set('status', 'success')
      // With 303 the browser follows by GET, so the form's content isn't posted again to the app.
      return request.redirect(app.href, 303)
    }
    const title = request.req.path === '/connect-calendar' ? 'Your calendar' : authorization.app
    return request.html(
      page({ title: `${title} is connected`, content: html`<p>You can close this page.</p>` }),
    )
  })

  // The pictures of the apps that share one maker's host.
  routes.get('/api/:slug', (request) => {
    // The table stands further down the module, which works because this runs only when a request
    // comes in.
    const logo = googleLogos[request.req.param('slug')]
    if (!logo) throw new HTTPException(404, { message: 'No such picture.' })
    return request.body(drawLogo(...logo), 200, { 'Content-Type': 'image/svg+xml' })
  })

  // Installers are made by `npm run package`, on the system that they are for.
  routes.get('/downloads/:name', (request) => {
    const name = request.req.param('name')
    const disposition = `attachment; filename*=UTF-8''${encodeURIComponent(name)}`
    // A download link can be tried this way: the browser saves this sentence under the requested
    // name.
    return request.body('The local service has no installers.', 200, { 'Content-Disposition': disposition })
  })

  routes.get('/terms', (request) =>
    request.html(
      page({
        title: 'Terms of Service',
        content: html`
          <p>This is Tandelo’s local service. It runs on your own computer, for trying the app and for testing it.</p>
          <p>There is nothing to agree to. A hosted service shows its terms here.</p>`,
      }),
    ),
  )

  routes.get('/privacy', (request) =>
    request.html(
      page({
        title: 'Privacy Policy',
        content: html`
          <p>The local service keeps everything in this computer’s memory and forgets it when it ends.</p>
          <p>Nothing is sent anywhere. A hosted service tells here what it does with your data.</p>`,
      }),
    ),
  )

  // The routes come from the fixed list, so a request can't name a path of its own.
  for (const [name, path] of Object.entries(files)) {
    routes.get(`/${name}`, async (request) => {
      // For `web-app.css` the part after the last dot is `css`, which gives `text/css`.
      const type = types[name.slice(name.lastIndexOf('.') + 1)] ?? 'text/plain'
      // Read anew for each request, so an edited style shows after a reload. Paths are relative to
      // this module, not to the folder the service was started from.
      return request.body(await readFile(new URL(path, import.meta.url), 'utf8'), 200, {
        'Content-Type': type,
      })
    })
  }

  return routes
}

/**
 * Keyed by the slug in `/api/:slug`; the shape and colour are passed to `drawLogo` in this order.
 */
const googleLogos: Record<string, [LogoShape, string]> = {
  gmail: ['letter', '#d9534f'],
  googlecalendar: ['day', '#3f7de0'],
  googledrive: ['folder', '#e0a52e'],
  googledocs: ['page', '#3f7de0'],
  googlesheets: ['table', '#2f9e60'],
  googleslides: ['page', '#e0a52e'],
}

/**
 * The `html` template escapes the suggestion, so a quote in it can't end the attribute.
 */
const accountField = (authorization?: Authorization) =>
  html`<input class="text-input large" name="account" aria-label="Account" value="${authorization?.suggestion ?? ''}">`

type Html = ReturnType<typeof html>

/**
 * A plain string such as the title is escaped, while `content` and `footer` go in as markup, so
 * callers have to build them with `html`. The page's own stylesheet is linked last and can
 * override the shared ones.
 */
export function page({ title, content, footer = raw('') }: { title: string; content: Html; footer?: Html }) {
  return html`<!doctype html>
<html lang="en" class="web-app">
  <head>
    <meta charset="utf-8">
    <meta name="viewport" content="width=device-width, initial-scale=1">
    <title>${title}</title>
    <link rel="icon" href="/logo.svg">
    ${['reset.css', 'tokens.css', 'controls.css', 'web-app.css'].map((name) => html`<link rel="stylesheet" href="/${name}">`)}
  </head>
  <body>
    <main>
      <img src="/logo.svg" alt="Tandelo" width="40" height="40">
      <h1>${title}</h1>
      ${content}
    </main>
    <footer>${footer}</footer>
  </body>
</html>`
}
