/** What a build is told once and can't be changed by its user. `scripts/build-settings.ts` fills it in. */
export type BuildSettings = {
  /** Base of the application API, without a trailing slash. */
  apiUrl: string
  /** Origin of the hosted web app (browser sign-in, legal pages); empty when the build has none. */
  webAppUrl: string
  /** The product's website, which offers the apps; empty when the build has none. */
  siteUrl: string
  /** Origin of the online viewer that shows Office documents. */
  officeViewerUrl: string
  /** Origin of the connector service's pictures of apps. */
  connectorLogoUrl: string
  /** The connector service's page about how it keeps connections safe. */
  connectorSecurityUrl: string
  appVersion: string
  /** The commit this build was made of: 40 hexadecimal digits. */
  sourceCommit: string
  /** Token of the product-analytics project; empty switches analytics off. */
  analyticsToken: string
  /** Takes the events. */
  analyticsHost: string
  /** Shows them to people. */
  analyticsWebHost: string
  /** The project's page there, which lists sessions and their recordings. */
  analyticsProjectUrl: string
  /** E-mail addresses of accounts that are never tracked, in lower case. */
  analyticsExcludedEmails: string[]
}

declare const __BUILD_SETTINGS__: BuildSettings | undefined

export const defaultBuildSettings: BuildSettings = {
  apiUrl: 'http://127.0.0.1:57321/functions/v1/application-api/v1',
  webAppUrl: 'http://127.0.0.1:57323',
  siteUrl: 'http://127.0.0.1:57323',
  officeViewerUrl: 'https://view.officeapps.live.com',
  connectorLogoUrl: 'https://logos.composio.dev',
  connectorSecurityUrl: 'https://composio.dev/enterprise',
  appVersion: '1.0.0',
  sourceCommit: '0'.repeat(40),
  analyticsToken: '',
  analyticsHost: '',
  analyticsWebHost: '',
  analyticsProjectUrl: '',
  analyticsExcludedEmails: [],
}

/** Programs that run straight from the source (the local service, tests) get the defaults. */
export const buildSettings: BuildSettings =
  typeof __BUILD_SETTINGS__ === 'undefined' ? defaultBuildSettings : __BUILD_SETTINGS__
