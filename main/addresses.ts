import { pathToFileURL } from 'node:url'
import type { BuildSettings } from '#common/build-settings.ts'
import { withoutSlash } from '#common/request-path.ts'

/** Where the page and the services are. An installed app goes by its build alone, whatever its environment says. */
export function findAddresses({
  isPackaged,
  env,
  settings,
  pageFile,
}: {
  isPackaged: boolean
  env: NodeJS.ProcessEnv
  settings: BuildSettings
  pageFile: string
}) {
  const chosen = isPackaged ? {} : env
  return {
    pageUrl: chosen.ELECTRON_RENDERER_URL || pathToFileURL(pageFile).href,
    apiUrl: withoutSlash(chosen.TANDELO_API_URL || settings.apiUrl),
    /** Empty when the build has no web app. */
    webAppUrl: withoutSlash(chosen.TANDELO_WEB_APP_URL || settings.webAppUrl),
  }
}

export type Addresses = ReturnType<typeof findAddresses>
