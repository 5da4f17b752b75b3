import { EventEmitter } from 'node:events'
import { createEvent, type MembersOf } from './stand-in.ts'

/** The notices on the screen, oldest first. */
export const notifications = new Set<Notification>()

export class Notification extends EventEmitter implements MembersOf<Electron.Notification> {
  readonly options: Electron.NotificationConstructorOptions
  title: string
  body: string

  static isSupported() {
    return true
  }

  constructor(options: Electron.NotificationConstructorOptions = {}) {
    super()
    this.options = options
    this.title = options.title ?? ''
    this.body = options.body ?? ''
  }

  show() {
    notifications.add(this)
    this.emit('show', createEvent())
  }

  close() {
    if (notifications.delete(this)) this.emit('close', createEvent())
  }

  /** Nobody looked: Windows moves the notice into its list. */
  timeOut() {
    this.emit('close', createEvent({ reason: 'timedOut' }))
  }

  /** A person chooses the notice, or one of its buttons. */
  choose(action?: number) {
    notifications.delete(this)
    if (action === undefined) this.emit('click', createEvent())
    else this.emit('action', createEvent({ actionIndex: action }), action)
  }
}
