import { toast } from 'sonner'
import { blur, focusComposer, transcript } from '#renderer/conversations/composer-handle.ts'
import { api } from '#renderer/data/api.ts'
import { clearBotLists, readBotList, writeBotList } from '#renderer/data/bot-list-cache.ts'
import { clearChatOwner, prepareChat } from '#renderer/data/chat-history/chat-cache.ts'
import { apiBase, initialize, onSession, readSession, supabase } from '#renderer/data/client.ts'
import { closeBrowser } from '#renderer/data/cloud-computer.ts'
import { desktop } from '#renderer/data/desktop.ts'
import { clearLibraryOwner } from '#renderer/data/library-cache.ts'
import { enqueueMessage, onMessageAccepted } from '#renderer/data/outbox.ts'
import { isPhoneLayout } from '#renderer/data/platform.ts'
import { t } from '#renderer/data/texts.ts'
import { uploadChatAttachment } from '#renderer/data/uploads.ts'
import { mobileScreenTransition } from '#renderer/kit/mobile-screen-transition.ts'
import { setToastOwner } from '#renderer/kit/toast-owner.ts'
import { createApp } from './create-app.ts'

/** The page's one application. */
export const app = createApp({
  api,
  apiBase,
  backend: supabase,
  initialize,
  onSessionChange: onSession,
  async endSession() {
    const { error } = await supabase().auth.signOut({ scope: 'local' })
    // The device is signed out also when the service can't be told.
    if (error && (await readSession())) throw error
  },
  enqueueMessage,
  uploadChatAttachment,
  onMessageAccepted,
  closeBrowser,
  readBotList,
  prepareConversation: (owner, bot) => prepareChat(`${apiBase()}:${owner}:${bot}`),
  writeBotList,
  clearCaches(keyPrefix) {
    void clearBotLists(keyPrefix)
    void clearChatOwner(keyPrefix)
    void clearLibraryOwner(keyPrefix)
  },
  desktop,
  // Recording isn't part of the app yet, so no computer has anything left to set up for it.
  desktopSetupComplete: () => true,
  calendarConnectionReturned: () => dispatchEvent(new Event('calendar-connection-returned')),

  isPhone: isPhoneLayout,
  screenTransition: mobileScreenTransition,
  focusComposer,
  pinTranscript: () => transcript.pin(),
  blur,

  setToastOwner,
  // Several operations may fail for one reason: it is told once.
  showError: (text) => toast.error(text, { id: text }),
  showSuccess: (text) => toast.success(text, { duration: 4_000 }),
  async showNotice(notice, bot, open) {
    const { showNotice } = await import('#renderer/conversations/notifications/show-notice.tsx')
    showNotice({ ...notice, kind: notice.bot ? 'message' : 'meeting' }, bot, open)
  },
  meetingFailed: () => toast.error(t('Meeting processing failed, please try again.')),
  recordingRemoved: () => toast(t('No speech was detected in this meeting.')),
})
