import { readdirSync, readFileSync } from 'node:fs'
import type { RequestListener } from 'node:http'
import { join, relative, sep } from 'node:path'
import { getMimeType } from 'hono/utils/mime'

/**
 * Serves the built page to browsers. It is read once: a page that is open keeps its parts while the next build
 * replaces the files.
 */
export function servePage(folder: string, apiUrl: string): RequestListener {
  const files = new Map(
    readdirSync(folder, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile())
      .map((entry) => join(entry.parentPath, entry.name))
      .map((file) => [`/${relative(folder, file).replaceAll(sep, '/')}`, readFileSync(file)]),
  )
  files.set('/', Buffer.from(writeForBrowser(String(files.get('/index.html')), apiUrl)))
  files.delete('/index.html')

  return ({ url = '/' }, response) => {
    const [path = '/'] = url.split('?', 1)
    const content = files.get(path)
    response.writeHead(content ? 200 : 404, {
      'Content-Type': getMimeType(path === '/' ? 'index.html' : path) ?? 'text/plain; charset=utf-8',
      // The names of assets change with their content.
      'Cache-Control': content && path.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache',
    })
    response.end(content ?? 'Not found')
  }
}

/** Tells the page that it runs in a browser and which service goes with it. */
export function writeForBrowser(page: string, apiUrl: string) {
  const marked = page
    .replace(/<html(?=[^>]*>)(?![^>]*\sclass=)/, '<html class="web-app"')
    .replace(
      '<head>',
      `<head>\n    <meta name="tandelo-api" content="${apiUrl.replaceAll('"', '&quot;')}" />`,
    )
  if (!marked.includes('<html class="web-app"') || !marked.includes('name="tandelo-api"')) {
    throw new Error("The page's <html> or <head> is not as expected, so it can't be told about its service.")
  }
  return marked
}
