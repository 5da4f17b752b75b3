import { buildSettings } from '#common/build-settings.ts'
import { desktop } from '../desktop.ts'

/** What the service learns of the app that a message was written in. */
export type ClientContext = {
  platform: 'macos' | 'windows' | 'linux' | 'web'
  layout: 'mobile' | 'desktop'
  app_version: string
  source_commit: string
}

const platforms: Record<string, ClientContext['platform']> = { darwin: 'macos', win32: 'windows' }

export function productClientContext(platform: string | undefined = desktop?.platform): ClientContext {
  return {
    platform: platform === undefined ? 'web' : (platforms[platform] ?? 'linux'),
    layout: matchMedia('(max-width: 767px)').matches ? 'mobile' : 'desktop',
    app_version: buildSettings.appVersion,
    source_commit: buildSettings.sourceCommit,
  }
}
