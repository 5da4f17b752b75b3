/*
 * Answers `GET /config` with the service addresses from the context, under the names that clients
 * read, and two downloads below the web app's address. The paths bring their own slash because no
 * address ends with one.
 */
import { Hono } from 'hono'
import type { ServiceContext } from './context.ts'

/** Tells clients where every other service is. Needs no sign-in. */
export function createConfig({ addresses }: ServiceContext) {
  return new Hono().get('/config', (request) =>
    request.json({
      functions_url: addresses.functionsUrl,
      runtime_url: addresses.runtimeUrl,
      attachment_upload_url: addresses.uploadUrl,
      browser_service_url: addresses.browserServiceUrl,
      file_service_url: addresses.fileServiceUrl,
      supabase_url: addresses.supabaseUrl,
      supabase_anon_key: addresses.supabaseAnonKey,
      downloads: {
        macos: `${addresses.webAppUrl}/downloads/Tandelo.dmg`,
        windows: `${addresses.webAppUrl}/downloads/Tandelo-Setup.exe`,
      },
    }),
  )
}
