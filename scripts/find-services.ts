import { defaultBuildSettings } from '#common/build-settings.ts'
import { startLocalService } from '#local/service/service.ts'
import { readBuildSettings } from './build-settings.ts'
import { isPortInUse } from './listen.ts'

export type Services = { apiUrl: string; webAppUrl: string }

/** The services that the settings name, else local ones that end with this process. */
export async function findServices(): Promise<Services> {
  if (process.env.TANDELO_API_URL) return readBuildSettings()
  try {
    return await startLocalService({ account: 'lively' })
  } catch (error) {
    if (!(error instanceof Error) || !isPortInUse(error.cause)) throw error
    // Another command's services have the usual ports. These go anywhere: the page is told where.
    return startLocalService({ account: 'lively', port: 0 })
  }
}

/** Local services that another command started, so that both show the same account. */
export async function findRunningServices(): Promise<Services | undefined> {
  if (process.env.TANDELO_API_URL) return undefined
  const { apiUrl, webAppUrl } = defaultBuildSettings
  const config = await fetch(`${apiUrl}/config`, { signal: AbortSignal.timeout(1000) })
    .then((answer) => answer.json())
    .catch(() => undefined)
  return config?.runtime_url && { apiUrl, webAppUrl }
}
