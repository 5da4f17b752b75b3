import { useEffect } from 'react'
import { buildSettings } from '#common/build-settings.ts'
import type { createAnalytics } from './analytics/create-analytics.ts'
import { initialize, onSession } from './client.ts'

let loading: Promise<ReturnType<typeof createAnalytics>> | undefined

async function load() {
  const [{ posthog }, { createAnalytics }] = await Promise.all([
    import('./analytics/client.ts'),
    import('./analytics/create-analytics.ts'),
  ])
  return createAnalytics(posthog, buildSettings)
}

/** Nothing is reported from a browser, or from a page that a server delivers, as in development. */
async function startBrowserAnalytics(surface: string, token: string, desktopProduction = false) {
  if (!token || !desktopProduction || location.protocol !== 'file:') return undefined
  loading ??= load()
  return (await loading).open(surface, token)
}

/** Reports how signed-in people use the packaged desktop app. Shows nothing. */
export function DesktopAnalytics() {
  useEffect(followUser, [])
  return null
}

function followUser() {
  let isMounted = true
  let stopReporting = () => {}
  let stopFollowing = () => {}

  async function start() {
    const analytics = await startBrowserAnalytics('desktop', buildSettings.analyticsToken, true)
    if (!analytics) return
    stopReporting = analytics.stop
    if (!isMounted) return stopReporting()
    try {
      await initialize()
      if (isMounted) stopFollowing = onSession((session) => analytics.setUser(session?.user ?? null))
    } catch {
      // The screens tell that the start failed; usage is reported again once the page is loaded anew.
      stopReporting()
    }
  }

  start().catch((error: unknown) => console.error('Usage is not reported:', error))
  return () => {
    isMounted = false
    stopFollowing()
    stopReporting()
  }
}
