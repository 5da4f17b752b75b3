import { type ReactElement, type ReactNode, useLayoutEffect } from 'react'
import googleMeet from '#assets/platforms/google-meet.svg'
import type { OverlayState, RecorderBridge } from '#bridge/contract.ts'
import { createLiveChat } from '#renderer/floating/overlay/live-chat.ts'
import { createOverlay } from '#renderer/floating/overlay/overlay.ts'
import { OverlayPage } from '#renderer/floating/overlay/overlay-page.tsx'
import { PermissionGuide } from '#renderer/floating/permission-guide/permission-guide.tsx'

const recording: OverlayState = {
  locale: 'en',
  isShown: true,
  opens: { up: true, left: false },
  permissionRequired: false,
  phase: 'recording',
  retryingId: null,
  sending: [],
  notesGenerating: false,
  endPrompt: false,
  endPromptId: null,
  endDeadline: null,
  theme: 'light',
  title: 'Launch plan',
  calendar: false,
  detectedPlatform: 'google_meet',
  detectedWindowTitle: 'Launch plan',
  microphone: true,
  microphoneName: 'MacBook Pro Microphone',
  systemAudio: true,
  countdownPausedAt: null,
  error: '',
  pending: [],
  deadline: null,
  video: true,
  screenCaptureAllowed: true,
  sourceKind: 'window',
  sourceIcon: googleMeet,
  windowTitle: 'Meet - Launch plan',
}
const live: NonNullable<OverlayState['live']> = {
  id: 'gallery',
  enabled: true,
  status: 'live',
  botName: 'Wren',
  transcript: '',
  error: '',
  replies: [],
}
const say = (id: string, role: 'user' | 'assistant', content: string) => ({
  id,
  role,
  content,
  attachments: [],
  created_at: '2026-05-04T09:00:00Z',
})
const answer = `Two things are still open:

- who answers the phone on **Saturdays**
- whether old tills can send their stock

Tom said he’d take the second one.`

const silent = async () => {}
const bridge: RecorderBridge = {
  state: async () => recording,
  onState() {},
  onLevel() {},
  command: async () => recording,
  question: silent,
  upload: () => new Promise(() => {}),
  endPromptReady: silent,
  hover: silent,
  expand: silent,
  chatFocus: silent,
  chatLayout() {},
  size() {},
  drag() {},
}

function show(
  change: Partial<OverlayState>,
  prepare?: (parts: {
    openChat: () => void
    openMenu: (menu: 'screen' | 'audio') => void
    discard: () => void
  }) => void,
) {
  const overlay = createOverlay(bridge)
  const chat = createLiveChat({ bridge })
  const state = { ...recording, ...change }
  overlay.show(state)
  chat.show(state)
  overlay.level.setState(0.6, true)
  prepare?.({
    openChat: () => chat.toggle(true),
    openMenu: overlay.toggleMenu,
    discard: () => overlay.confirmDiscard(true),
  })
  return (
    <OnDesktop>
      <OverlayPage overlay={overlay} chat={chat} bridge={bridge} />
    </OnDesktop>
  )
}

const guide = { drag() {}, close() {}, reveal() {}, onMotion() {} }
const halfTime = () => ({ deadline: Date.now() + 3_000, countdownPausedAt: Date.now() })

/** These windows are the desktop app's alone: however small, they aren't for fingers. */
function OnDesktop({ children }: { children: ReactNode }) {
  useLayoutEffect(() => {
    const { classList } = document.documentElement
    const wasWeb = classList.contains('web-app')
    classList.remove('web-app')
    return () => void classList.toggle('web-app', wasWeb)
  }, [])
  return children
}

/** What floats over the screen while a meeting is recorded. */
export const overlayScreens: Record<string, ReactElement> = {
  'overlay-bar': show({ live }),
  'overlay-paused': show({ phase: 'paused', live }),
  'overlay-discarding': show({ phase: 'paused' }, ({ discard }) => discard()),
  'overlay-error': show({
    error: 'The microphone has been disconnected',
    permissionRequired: true,
    video: false,
  }),
  'overlay-screen-menu': show({}, ({ openMenu }) => openMenu('screen')),
  'overlay-audio-menu': show({ ...halfTime() }, ({ openMenu }) => openMenu('audio')),
  'overlay-countdown': show({ ...halfTime() }),
  'overlay-end-prompt': show({ endPrompt: true, endPromptId: 'gallery', endDeadline: null }),
  'overlay-notes': show({ notesGenerating: true, phase: 'uploading' }),
  'overlay-chat': show(
    {
      live: {
        ...live,
        messages: [say('1', 'user', 'What did we leave open?'), say('2', 'assistant', answer)],
      },
    },
    ({ openChat }) => openChat(),
  ),
  'permission-guide': (
    <OnDesktop>
      <PermissionGuide bridge={guide} audio={false} />
    </OnDesktop>
  ),
  'permission-guide-audio': (
    <OnDesktop>
      <PermissionGuide bridge={guide} audio />
    </OnDesktop>
  ),
}
