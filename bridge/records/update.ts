/** What the app knows about its next version. */
export type UpdateSnapshot = {
  /** False in builds that can't update themselves. */
  enabled: boolean
  /** Looks for updates by itself. */
  automatic: boolean
  checking: boolean
  /** Downloaded; a restart installs it. */
  ready: boolean
  installing: boolean
  /** Empty when there is none. */
  availableVersion: string
  downloading: boolean
  /** 0 to 100; null while unknown. */
  percent: number | null
  failed: boolean
  /** The state in the user's language. */
  label: string
  /** The running app's version. */
  version: string
  /** A recording is being prepared or runs, so no update may be installed. */
  recording: boolean
}
