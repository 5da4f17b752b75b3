export { connectEvents } from './events/connect-events.ts'
export { watchEvents } from './events/event-bus.ts'
export { ofType, useLiveUpdates, watchUpdates, whileSeen } from './events/live-updates.ts'
