import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from 'vite'
import { defineBuildSettings } from './build-settings.ts'
import { listen } from './listen.ts'
import { servePage } from './serve-page.ts'

/** Builds the page of a folder of this one, as small as the app's own, and serves it beside the given service. */
export async function openSite(name: string, apiUrl = '') {
  const folder = mkdtempSync(join(tmpdir(), 'tandelo-site-'))
  try {
    await build({
      configFile: false,
      root: join(import.meta.dirname, name),
      logLevel: 'error',
      define: defineBuildSettings(),
      build: { outDir: folder, emptyOutDir: true, target: 'es2024' },
    })
    const server = createServer(servePage(folder, apiUrl))
    const url = await listen(server, { first: 0 })
    return {
      url,
      close() {
        server.close()
        server.closeAllConnections()
      },
    }
  } finally {
    rmSync(folder, { recursive: true })
  }
}
