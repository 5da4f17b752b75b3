import type { Plugin } from 'vite'
import { readBuildSettings } from './build-settings.ts'

/**
 * What the desktop app's page may load. The services' addresses are only known once it runs, and pictures and
 * previews come from anywhere, so both are held to secure schemes; code comes from the app alone.
 */
export function desktopContentPolicy(apiUrl: string) {
  // Services on the developer's own computer or network have no certificate.
  const { protocol, hostname } = new URL(apiUrl)
  const hosts = protocol === 'http:' ? [...new Set(['127.0.0.1', hostname])] : []
  const anywhere = ["'self' https: data: blob:", ...hosts.map((host) => `http://${host}:*`)].join(' ')
  const live = ['wss:', ...hosts.map((host) => `ws://${host}:*`)].join(' ')
  return [
    "default-src 'self'",
    "script-src 'self'",
    "worker-src 'self' blob:",
    "style-src 'self' 'unsafe-inline'",
    "font-src 'self' data:",
    `img-src ${anywhere}`,
    `media-src ${anywhere}`,
    `frame-src ${anywhere}`,
    `connect-src ${anywhere} ${live}`,
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'none'",
  ].join('; ')
}

/**
 * Writes `desktop.html` beside `index.html`: the same page with its content policy. It stands in the page
 * because a file has no headers. Browsers get theirs from whoever serves the web app, whose page also shows
 * the cloud browser's viewer, a document with scripts of its own.
 */
export function desktopPage(): Plugin {
  const policy = desktopContentPolicy(readBuildSettings().apiUrl)
  return {
    name: 'desktop-page',
    apply: 'build',
    enforce: 'post',
    generateBundle(_options, bundle) {
      const page = bundle['index.html']
      if (page?.type !== 'asset') throw new Error('The page was not built.')
      const html = String(page.source)
      const source = html.replace(
        /<meta charset="utf-8"\s*\/?>/,
        (charset) => `${charset}\n    <meta http-equiv="Content-Security-Policy" content="${policy}" />`,
      )
      if (source === html)
        throw new Error("The page's charset is not as expected, so it got no content policy.")
      this.emitFile({ type: 'asset', fileName: 'desktop.html', source })
    },
  }
}
