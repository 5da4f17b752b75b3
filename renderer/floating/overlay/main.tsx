/*
 * Starts the overlay window: one overlay and one chat share the bridge to the main process. Each
 * state goes to the overlay first, and the overlay's store passes it on to the chat. The page is
 * rendered once the first state has arrived.
 */
import { createRoot } from 'react-dom/client'
import type { OverlayState, RecorderBridge } from '#bridge/contract.ts'
import { getLocale, setLocale } from '#renderer/data/texts.ts'
import { reducedMotion } from '#renderer/kit/reduced-motion.ts'
import { returnFocusAfterWork } from '#renderer/kit/return-focus-after-work.ts'
import { createLiveChat } from './live-chat.ts'
import { createOverlay } from './overlay.ts'
import { OverlayPage } from './overlay-page.tsx'
import '#renderer/styles/layers.css'

declare const recorder: RecorderBridge

const overlay = createOverlay(recorder)
const chat = createLiveChat({ bridge: recorder, ...(reducedMotion.matches && { fade: () => 0 }) })

function show(state: OverlayState) {
  document.documentElement.dataset.theme = state.theme
  document.documentElement.lang = state.locale
  if (state.locale !== getLocale()) setLocale(state.locale).catch(() => {})
  overlay.show(state)
}
// Answers of commands show in the same way as what is pushed.
overlay.store.subscribe(({ recording }, last) => {
  // Compared by identity: a change elsewhere in the store, such as an opened menu, leaves the chat
  // alone.
  if (recording && recording !== last.recording) chat.show(recording)
})
returnFocusAfterWork()
recorder.onState(show)
recorder.onLevel(overlay.hear)
// Asked for after the listeners are set, so no state pushed meanwhile is missed.
show(await recorder.state())

const root = document.getElementById('root')
if (root)
  createRoot(root).render(
    <div className="floating-window">
      <OverlayPage overlay={overlay} chat={chat} bridge={recorder} />
    </div>,
  )
