import { execFileSync } from 'node:child_process'
import { type BuildSettings, defaultBuildSettings } from '#common/build-settings.ts'
import { withoutSlash } from '#common/request-path.ts'

/** Reads the build settings from the environment; `define` writes them into the bundles. */
export function readBuildSettings(): BuildSettings {
  const { env } = process
  // The local web app goes with the local services only.
  const webAppUrl = withoutSlash(
    env.TANDELO_WEB_APP_URL ?? (env.TANDELO_API_URL ? '' : defaultBuildSettings.webAppUrl),
  )
  return {
    apiUrl: withoutSlash(env.TANDELO_API_URL || defaultBuildSettings.apiUrl),
    webAppUrl,
    siteUrl: withoutSlash(env.TANDELO_SITE_URL || webAppUrl),
    officeViewerUrl: withoutSlash(env.TANDELO_OFFICE_VIEWER_URL || defaultBuildSettings.officeViewerUrl),
    // So do the pictures of apps that it draws.
    connectorLogoUrl:
      env.TANDELO_CONNECTOR_LOGO_URL ||
      (env.TANDELO_API_URL ? defaultBuildSettings.connectorLogoUrl : defaultBuildSettings.webAppUrl),
    connectorSecurityUrl: env.TANDELO_CONNECTOR_SECURITY_URL || defaultBuildSettings.connectorSecurityUrl,
    appVersion: defaultBuildSettings.appVersion,
    sourceCommit: currentCommit() ?? defaultBuildSettings.sourceCommit,
    analyticsToken: env.TANDELO_ANALYTICS_TOKEN ?? '',
    analyticsHost: env.TANDELO_ANALYTICS_HOST ?? '',
    analyticsWebHost: env.TANDELO_ANALYTICS_WEB_HOST ?? '',
    analyticsProjectUrl: withoutSlash(env.TANDELO_ANALYTICS_PROJECT_URL ?? ''),
    analyticsExcludedEmails:
      (env.TANDELO_ANALYTICS_EXCLUDED_EMAILS ?? '').toLowerCase().match(/[^\s,]+/g) ?? [],
  }
}

export function defineBuildSettings() {
  return { __BUILD_SETTINGS__: JSON.stringify(readBuildSettings()) }
}

function currentCommit() {
  try {
    return execFileSync('git', ['rev-parse', 'HEAD'], { encoding: 'utf8', stdio: 'pipe' }).trim()
  } catch {
    // An unpacked archive has no history; the default stands for "unknown".
    return undefined
  }
}
