import { chatTransport, initialize, isRuntimeReachable, onSession, requestApi } from './client.ts'
import { desktop } from './desktop.ts'
import { productClientContext } from './outbox/client-context.ts'
import { createMessageOutbox } from './outbox/message-outbox.ts'
import { prepareOutboxAttachments } from './outbox/outbox-attachments.ts'
import { botOfPath, isMessagePost, type MessageBody, type OutboxEntry } from './outbox/outbox-entry.ts'
import { browserOutboxStorage } from './queue-storage.ts'
import { reconcileChat, submitChat } from './runs.ts'
import { timeLimits } from './time-limits.ts'
import { attachmentUploads, finishDirectAttachment, uploadChatAttachment } from './uploads.ts'

export {
  botOfPath,
  isMessagePost,
  isWaiting,
  type MessageBody,
  type OutboxEntry,
  outboxMessage,
} from './outbox/outbox-entry.ts'
export { retainedByOutbox } from './outbox/user-outbox.ts'

const outboxStorage = browserOutboxStorage<OutboxEntry>()
const acceptedListeners = new Set<(entry: OutboxEntry) => void>()

/** The page's messages on their way to the service. */
export const messageOutbox = createMessageOutbox({
  storage: outboxStorage,
  clientContext: productClientContext,
  async deliver(entry, beforeNativeSubmit) {
    const { owner, path } = entry
    const bot = botOfPath(path)
    if (!bot) {
      const question = { ...entry.body, mode: 'interrupt', attachments: [] }
      return requestApi(path, 'POST', question, AbortSignal.timeout(timeLimits.message), owner)
    }
    const body = await prepareOutboxAttachments(entry, outboxStorage, {
      upload: (file) => uploadChatAttachment(bot, file, owner),
      finish: (file) =>
        file.client_prepared
          ? attachmentUploads.finish(owner, bot, file)
          : finishDirectAttachment(owner, bot, file, chatTransport),
    })
    return submitChat(owner, bot, body, chatTransport, beforeNativeSubmit)
  },
  async reconcile({ owner, path, id }) {
    const bot = botOfPath(path)
    return bot ? reconcileChat(owner, bot, id, chatTransport) : null
  },
  isReachable: isRuntimeReachable,
  onAccepted(entry) {
    for (const listener of acceptedListeners) listener(entry)
  },
})

onSession((session) => messageOutbox.setOwner(session?.user.id ?? null))
addEventListener('online', messageOutbox.wake)
addEventListener('focus', messageOutbox.wake)

/** One whose files can't be taken is only here, until its user has changed it. On the desktop no window would close. */
const holdsRefused = () => messageOutbox.getSnapshot().some(({ state }) => state === 'refused')
if (!desktop) addEventListener('beforeunload', (event) => holdsRefused() && event.preventDefault())

/** Resolves once the message is safe on the device; its delivery follows by itself. */
export async function enqueueMessage(path: string, body: MessageBody) {
  if (!isMessagePost(path, 'POST')) throw new Error('Invalid message path')
  const session = await initialize()
  if (!session) throw new Error('Account changed')
  const user = session.user.id
  const loading = messageOutbox.setOwner(user)
  // It shows at once, also while a slow device still reads the others.
  const [queued] = await Promise.all([messageOutbox.enqueue(user, path, body), loading])
  return queued
}

/** Tells of every message that has arrived at the service. */
export function onMessageAccepted(listener: (entry: OutboxEntry) => void) {
  acceptedListeners.add(listener)
  return () => void acceptedListeners.delete(listener)
}
