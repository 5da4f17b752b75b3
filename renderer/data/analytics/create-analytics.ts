import type { User } from '@supabase/auth-js'
import type { CaptureResult, PostHog, PostHogConfig } from 'posthog-js'
import type { BuildSettings } from '#common/build-settings.ts'
import { createRedaction, entryPath } from './redaction.ts'

type TrackedUser = Pick<User, 'id' | 'email'>

type Settings = Pick<
  BuildSettings,
  'webAppUrl' | 'analyticsHost' | 'analyticsWebHost' | 'analyticsProjectUrl' | 'analyticsExcludedEmails'
>

const product = 'korvel_bots'
const sessionStarted = 'korvel_bots_session_started'

/** Reports how signed-in users use the app, and records their sessions. `client` is the analytics service's own. */
export function createAnalytics(client: PostHog, settings: Settings) {
  const { entryAddress, cleanDesktopProperties, sessionLinks } = createRedaction(settings)
  /** The client can be started once for each page; it serves the reporter that was opened last. */
  let current: { redact: (event: CaptureResult) => CaptureResult | null } | undefined

  /** Neither signed-out use nor the accounts of tests and their makers are tracked. */
  function analyticsUserAllowed(user: TrackedUser | null) {
    const email = (user?.email ?? '').toLowerCase()
    return (
      Boolean(user?.id) && !settings.analyticsExcludedEmails.includes(email) && !email.endsWith('.invalid')
    )
  }

  function clientSettings(surface: string): Partial<PostHogConfig> {
    return {
      api_host: settings.analyticsHost,
      ui_host: settings.analyticsWebHost,
      persistence: 'localStorage',
      cross_subdomain_cookie: false,
      disable_external_dependency_loading: true,
      person_profiles: 'identified_only',
      respect_dnt: true,
      autocapture: true,
      mask_all_text: false,
      mask_all_element_attributes: true,
      capture_pageview: false,
      capture_pageleave: false,
      capture_performance: false,
      capture_exceptions: false,
      // What else the client offers would ask the service about people who aren't signed in.
      advanced_disable_feature_flags: true,
      disable_surveys: true,
      disable_product_tours: true,
      disable_conversations: true,
      enable_recording_console_log: false,
      disable_session_recording: true,
      session_recording: {
        maskAllInputs: false,
        maskInputOptions: { password: true },
        // Compressed ones would pass the redaction unread.
        compress_events: false,
        recordCrossOriginIframes: false,
        recordHeaders: false,
        recordBody: false,
        // The address of a recorded page comes as a request that has only a name.
        maskCapturedNetworkRequestFn: (request) =>
          Object.keys(request).join() === 'name' ? { ...request, name: entryAddress } : null,
      },
      loaded: (loaded) => loaded.register({ product, surface }),
      before_send: (event) => (event && current?.redact(event)) ?? null,
    }
  }

  function open(surface: string, token: string) {
    const storageKey = `korvel_bots_notified_session_${surface}`
    let user: TrackedUser | null = null
    let isActive = false
    let isStopped = false
    let lastSession: string | undefined

    function redact(event: CaptureResult) {
      if (!isActive) return null
      const properties = { ...event.properties }
      for (const name of ['$current_url', '$referrer', '$initial_current_url', '$initial_referrer']) {
        if (properties[name]) properties[name] = entryAddress
      }
      delete properties.$title
      // The client's own name for it.
      delete properties.title
      if (event.event === sessionStarted) {
        delete properties.session_replay_url
        Object.assign(properties, sessionLinks(properties.$session_id, properties.$has_recording))
      }
      return cleanDesktopProperties({ ...event, properties }) as CaptureResult
    }

    /** Tells once of each session, also when the page is loaded again during it. */
    function announce(session: string) {
      if (!isActive || !session || session === lastSession) return
      lastSession = session
      if (readAnnounced() === session) return
      rememberAnnounced(session)
      client.capture(sessionStarted, {
        product,
        surface,
        entry_path: entryPath,
        session_id: session,
        user_email: user?.email,
        is_test: false,
      })
    }

    function readAnnounced() {
      try {
        return localStorage.getItem(storageKey)
      } catch {
        // Without storage, a session is announced again after a reload.
        return null
      }
    }

    function rememberAnnounced(session: string) {
      try {
        localStorage.setItem(storageKey, session)
      } catch {
        // As above.
      }
    }

    function setUser(next: TrackedUser | null) {
      if (isStopped || (next?.id === user?.id && next?.email === user?.email)) return
      isActive = false
      client.stopSessionRecording()
      if (user) client.reset()
      user = next
      isActive = analyticsUserAllowed(next)
      if (!next || !isActive) return
      const { id, email } = next
      client.identify(id, { email, $email: email, $internal_or_test_user: false })
      client.startSessionRecording()
      client.capture('$pageview', { $current_url: entryAddress, product, surface })
      announce(client.get_session_id())
    }

    current = { redact }
    if (!client.__loaded) client.init(token, clientSettings(surface))
    const unsubscribe = client.onSessionId(announce)

    function stop() {
      isStopped = true
      isActive = false
      unsubscribe()
      client.stopSessionRecording()
    }

    return { setUser, stop }
  }

  return { open, analyticsUserAllowed }
}
