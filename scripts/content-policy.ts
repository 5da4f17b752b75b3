import type { Plugin } from 'vite'
import { readBuildSettings } from './build-settings.ts'

/**
 * What the page may load. It shows what strangers write, and on the desktop it has a bridge to the computer: code comes
 * from the app alone. The services' addresses are only known once it runs, and pictures and files come from anywhere,
 * so those are held to secure schemes; services on the developer's own computer or network have no certificate.
 */
export function contentPolicy(apiUrl: string) {
  const { protocol, hostname } = new URL(apiUrl)
  const hosts = [...new Set(['127.0.0.1', 'localhost', ...(protocol === 'http:' ? [hostname] : [])])]
  const local = hosts.map((host) => `http://${host}:*`).join(' ')
  const live = hosts.map((host) => `ws://${host}:*`).join(' ')
  return [
    "default-src 'none'",
    // Photos of some phones are read by a WebAssembly module.
    "script-src 'self' 'wasm-unsafe-eval'",
    "worker-src 'self' blob:",
    "style-src 'self' 'unsafe-inline'",
    "font-src 'self' data:",
    `img-src 'self' data: blob: https: ${local}`,
    `media-src 'self' data: blob: https: ${local}`,
    `connect-src 'self' data: blob: https: wss: ${local} ${live}`,
    `frame-src 'self' blob: https: ${local}`,
    "object-src 'none'",
    "base-uri 'none'",
    // The sign-in through the browser posts to the waiting desktop app.
    "form-action 'self' http://127.0.0.1:*",
  ].join('; ')
}

/**
 * Writes the policy into the built page: on the desktop that is a file, which has no headers. The development server
 * needs scripts of its own.
 */
export function contentPolicyTag(): Plugin {
  const content = contentPolicy(readBuildSettings().apiUrl)
  return {
    name: 'content-policy',
    apply: 'build',
    transformIndexHtml: () => [
      { tag: 'meta', attrs: { 'http-equiv': 'Content-Security-Policy', content }, injectTo: 'head-prepend' },
    ],
  }
}
