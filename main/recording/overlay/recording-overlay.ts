import type { BrowserWindow, Rectangle } from 'electron'
import type { OverlayState, RecorderChannels, WidgetCommand } from '#bridge/contract.ts'
import type { Electron } from '../../program.ts'
import { getLocale, t } from '../../texts.ts'
import { createWindowMessages } from '../../window-messages.ts'
import type { CreateOverlay } from '../equipment/recording-overlay.ts'
import {
  createOverlayPlace,
  foldedWidth,
  isHeadsUp,
  isShown,
  type OverlayNeeds,
  within,
} from './overlay-place.ts'
import { requireQuestion, requireUpload } from './overlay-requests.ts'

type Surroundings = {
  electron: Pick<Electron, 'BrowserWindow' | 'ipcMain' | 'screen'>
  platform: NodeJS.Platform
  /** The path of a file that comes with the program. */
  file: (path: string) => string
}

const sides = ['x', 'y', 'width', 'height'] as const

type Point = { x: number; y: number }

/**
 * The small window over all others while a meeting is recorded. It takes neither the keyboard nor, beside its card, the
 * pointer from the meeting, and no recording shows it.
 */
export const createRecordingOverlay =
  ({ electron, platform, file }: Surroundings): CreateOverlay =>
  ({ state: read, command, configure, question, upload, answersAreSeen, endPromptReady }) => {
    const { screen } = electron
    const isMac = platform === 'darwin'
    const isWindows = platform === 'win32'
    const needs: OverlayNeeds = { isExpanded: false, chatHeight: 0, cardWidth: foldedWidth }
    let window: BrowserWindow | undefined
    let drag: { pointer: Point; start: Point } | undefined
    /** Where the window was put last. */
    let bounds: Rectangle | undefined
    const ownPlace = createOverlayPlace()

    const messages = createWindowMessages<RecorderChannels>({
      ...electron,
      page: () => window?.webContents,
      refusal: () => t('Untrusted recording widget'),
    })
    const stateNow = (): OverlayState => {
      const recording = read()
      return { ...recording, locale: getLocale(), isShown: isShown(recording), opens: ownPlace.opens() }
    }
    const pushState = () => messages.push('recorder-overlay-state', stateNow())
    const meeting = () => read().live?.id
    const isChatOpen = () => needs.chatHeight > 0

    /** Clicks beside the card go to what lies below. Its page still hears where the pointer is. */
    function letThrough(isThrough: boolean) {
      window?.setIgnoreMouseEvents(isThrough, isThrough ? { forward: true } : undefined)
    }

    function open() {
      const opened = new electron.BrowserWindow({
        width: 376,
        height: 140,
        show: false,
        frame: false,
        transparent: true,
        hasShadow: false,
        resizable: false,
        skipTaskbar: isWindows,
        // A click must not take the keyboard from the meeting.
        ...(isMac ? { type: 'panel' } : { focusable: false }),
        webPreferences: {
          preload: file('out/bridge/recorder-overlay.cjs'),
          sandbox: true,
          contextIsolation: true,
          backgroundThrottling: false,
        },
      })
      window = opened
      bounds = undefined
      opened.setAlwaysOnTop(true, 'floating')
      // Without the last option a Mac takes the app out of the Dock, and its menu from the screen.
      opened.setVisibleOnAllWorkspaces(true, { visibleOnFullScreen: true, skipTransformProcessType: true })
      if (isMac || isWindows) opened.setContentProtection(true)
      letThrough(true)
      opened.webContents.setWindowOpenHandler(() => ({ action: 'deny' }))
      opened.webContents.on('will-navigate', (event) => event.preventDefault())
      opened.webContents.on('did-finish-load', () => {
        pushState()
        if (isShown(read())) opened.showInactive()
      })
      // The next change of the recording opens a new one.
      opened.webContents.on('render-process-gone', () => {
        if (window === opened) window = undefined
        opened.destroy()
      })
      opened
        .loadFile(file('out/renderer/overlay.html'))
        .catch((error) => console.error('Could not load the overlay.', error))
      return opened
    }

    function setBounds(next: Rectangle) {
      // Not compared with what the system tells: where it scales the screen, that may be a pixel off.
      if (sides.every((side) => next[side] === bounds?.[side])) return
      bounds = next
      window?.setBounds(next)
    }

    function place() {
      if (!window) return
      const isVisible = window.isVisible()
      const { workArea: area } = isVisible
        ? screen.getDisplayMatching(window.getBounds())
        : screen.getDisplayNearestPoint(screen.getCursorScreenPoint())
      const last = ownPlace.opens()
      setBounds(ownPlace.place(read(), needs, area, isVisible))
      const { up, left } = ownPlace.opens()
      if (up !== last.up || left !== last.left) pushState()
    }

    function hide() {
      drag = undefined
      needs.chatHeight = 0
      if (window) {
        pushState()
        // Forwarded moves make other windows flicker while they are dragged.
        window.setIgnoreMouseEvents(true)
        window.hide()
        // Its user may have left the chat open. In view, this would take the keyboard from wherever they are by now.
        if (isWindows) window.setFocusable(false)
      }
      if (!needs.isExpanded) return
      needs.isExpanded = false
      configure(false)
    }

    function move(pointer: Point) {
      if (!drag || !bounds) return
      const area: Rectangle = screen.getDisplayNearestPoint(rounded(pointer)).workArea
      const { width, height } = bounds
      const x = within(drag.start.x + pointer.x - drag.pointer.x, area.x, area.width, width)
      const y = within(drag.start.y + pointer.y - drag.pointer.y, area.y, area.height, height)
      const next = { ...rounded({ x, y }), width, height }
      ownPlace.move(next, needs)
      setBounds(next)
    }

    const endings = [
      messages.answer('recorder-overlay-state', stateNow),
      messages.answer('recorder-overlay-command', async (action: WidgetCommand) => {
        if (typeof action !== 'string') throw new Error(t('Invalid command'))
        await command(action)
        return stateNow()
      }),
      messages.answer('recorder-overlay-hover', async (isOver) => letThrough(!drag && isOver !== true)),
      messages.answer('recorder-overlay-expand', async (isOpen) => {
        needs.isExpanded = isOpen === true
        configure(needs.isExpanded)
        place()
      }),
      messages.answer('recorder-overlay-chat-focus', async (isFocused) => {
        // On Windows each of these calls takes the keyboard from whichever window has it.
        if (!window || window.isFocused() === (isFocused === true)) return
        if (isFocused === true) {
          window.setFocusable(true)
          window.focus()
        } else if (isWindows) {
          window.blur()
          window.setFocusable(false)
        }
      }),
      messages.answer('recorder-overlay-end-ready', async (id) => {
        const { endPrompt, endPromptId } = read()
        if (window?.isVisible() && endPrompt && id === endPromptId) endPromptReady(id)
      }),
      messages.answer('recorder-overlay-upload', (value) => upload(requireUpload(value, meeting()))),
      messages.answer('recorder-overlay-question', (value) => {
        const { content, request_id, attachment_ids } = requireQuestion(value, meeting())
        return question(content, request_id, attachment_ids)
      }),
      messages.hear('recorder-overlay-chat-layout', (height) => {
        if (!Number.isFinite(height) || height < 0) return
        needs.chatHeight = Math.min(100_000, Math.ceil(height))
        place()
        if (isChatOpen()) answersAreSeen()
      }),
      messages.hear('recorder-overlay-size', (width) => {
        if (!(width >= 40 && width <= 504) || isHeadsUp(read())) return
        needs.cardWidth = Math.ceil(width)
        place()
      }),
      messages.hear('recorder-overlay-drag', (action, x, y) => {
        if (action === 'end') {
          drag = undefined
          place()
        } else if (window?.isVisible() && Number.isFinite(x) && Number.isFinite(y)) {
          if (action === 'move') return move({ x, y })
          drag = { pointer: { x, y }, start: window.getBounds() }
          letThrough(false)
        }
      }),
    ]

    return {
      update() {
        if (!isShown(read())) return hide()
        window ??= open()
        const wasVisible = window.isVisible()
        place()
        pushState()
        if (isChatOpen()) answersAreSeen()
        if (wasVisible) return
        letThrough(true)
        window.showInactive()
      },
      audioLevel(level) {
        const { deadline, phase } = read()
        const isListening = deadline !== null || phase === 'recording'
        if (window?.isVisible()) messages.push('recorder-overlay-level', isListening ? level : 0)
      },
      isChatOpen,
      destroy() {
        for (const end of endings) end()
        window?.destroy()
        window = undefined
      },
    }
  }

const rounded = ({ x, y }: Point) => ({ x: Math.round(x), y: Math.round(y) })
