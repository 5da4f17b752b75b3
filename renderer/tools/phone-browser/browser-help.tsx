/*
 * Shows a fixed help dialog, built from a list of groups with rows and a map from row titles to
 * icons. The component walks the groups and finds each icon by the row's title, so that text is
 * heading, React key and lookup key in one. It keeps no state: closing is up to the caller,
 * through `onClose`.
 */
import { Clipboard, Eye, Keyboard, List, MousePointer2, MoveVertical, Undo2, X, ZoomIn } from 'lucide-react'
import { Dialog } from '#renderer/kit/dialog.tsx'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import './browser-help.css'

/**
 * The keys are the very titles shown on screen, down to the curly apostrophe in the last one.
 * Change a title here and in its row together.
 */
const helpIcons = {
  'Take control': Eye,
  Scroll: MoveVertical,
  'Click and drag': MousePointer2,
  'Right-click': List,
  'Zoom in': ZoomIn,
  Type: Keyboard,
  'Paste from Phone': Clipboard,
  'I’m done': Undo2,
}

/**
 * Limiting titles to the icon map's keys makes a row without an icon a type error, so the lookup
 * while rendering needs no fallback.
 */
type HelpRow = { title: keyof typeof helpIcons; description: string }

/** English only, as is the remote browser's own screen. */
const browserHelp: { title: string; rows: HelpRow[] }[] = [
  {
    title: 'Moving around',
    rows: [
      {
        title: 'Take control',
        description: 'You start out watching. Tap Take Control to click and type.',
      },
      {
        title: 'Scroll',
        description: 'When zoomed all the way out, drag with two fingers to scroll.',
      },
      {
        title: 'Click and drag',
        description: 'Tap to click where you tapped. Drag with one finger to move items.',
      },
      { title: 'Right-click', description: 'Tap with two fingers, or press and hold.' },
      {
        title: 'Zoom in',
        description:
          'Pinch to zoom. When zoomed in, drag with two fingers to move the whole browser. Bring any edge or corner into the middle to tap it.',
      },
    ],
  },
  {
    title: 'Typing and the clipboard',
    rows: [
      {
        title: 'Type',
        description: 'Taking control opens the keyboard. Use the keyboard button to hide or show it.',
      },
      {
        title: 'Paste from Phone',
        description: 'Copy text on your phone, then tap the clipboard button to paste into the browser.',
      },
    ],
  },
  {
    title: 'Handing it back',
    rows: [
      {
        title: 'I’m done',
        description:
          'Tap I’m done to return to chat and ask your bot to check the selected page and continue if needed. The back button returns without notifying your bot.',
      },
    ],
  },
]

/** How fingers move a browser that was made for a mouse. */
export function BrowserHelp({ onClose }: { onClose: () => void }) {
  // The heading inside brings its own close button, which shares `onClose` with the dialog.
  return (
    <Dialog
      title="Using the Browser"
      className="browser-help"
      showClose={false}
      focusInput={false}
      onClose={onClose}
    >
      <div className="heading">
        <h2>Using the Browser</h2>
        <IconButton title="Close" className="small" onClick={onClose}>
          <X aria-hidden />
        </IconButton>
      </div>
      {browserHelp.map(({ title, rows }) => (
        <section key={title}>
          <h3 className="group-heading">{title}</h3>
          <ul>
            {rows.map(({ title, description }) => {
              // The name needs its capital, since JSX takes a lowercase tag for an HTML element.
              // For 'Scroll' this is `MoveVertical`.
              const Icon = helpIcons[title]
              return (
                <li key={title}>
                  <Icon aria-hidden />
                  <div>
                    <strong>{title}</strong>
                    <p>{description}</p>
                  </div>
                </li>
              )
            })}
          </ul>
        </section>
      ))}
    </Dialog>
  )
}
