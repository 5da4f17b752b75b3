export type ThreadEventType =
  | 'account'
  | 'action-items'
  | 'bots'
  | 'calendar'
  | 'connectors'
  | 'exchanges'
  | 'jobs'
  | 'meetings'
  | 'messages'
  | 'onboarding'
  | 'people'
  | 'provisioning'
  | 'recording-preferences'
  | 'recording-removals'
  | 'recordings'
  | 'resources'
  | 'runs'
  | 'settings'

/** A row of the live feed: something of the user changed. */
export type ThreadEvent = {
  id: string
  user_id: string
  event_type: ThreadEventType
  operation: 'INSERT' | 'DELETE'
  entity_id: string
  bot_id?: string | null
  /** Of an exchange between two bots: the other one. */
  peer_bot_id?: string | null
}
