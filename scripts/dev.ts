/*
 * Serves the web app through Vite as middleware of the given HTTP server. Hot reloading shares
 * that server, and the HTML passes through writeForBrowser with the service's address.
 */
import { fileURLToPath } from 'node:url'
import { createServer } from 'vite'
import { openWebApp } from './open-web-app.ts'
import { writeForBrowser } from './serve-page.ts'

await openWebApp(async ({ apiUrl }, server) => {
  const vite = await createServer({
    configFile: fileURLToPath(new URL('../vite.config.ts', import.meta.url)),
    server: { middlewareMode: true, hmr: { server } },
    plugins: [{ name: 'web-app', transformIndexHtml: (page) => writeForBrowser(page, apiUrl) }],
  })
  return vite.middlewares
})
