// This build of the client loads nothing from outside, so the session recorder has to come with it.
import 'posthog-js/dist/posthog-recorder'

export { default as posthog } from 'posthog-js/no-external'
