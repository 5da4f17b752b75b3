/*
 * Draws four scenes, one for each pairing of system and step, on a common ground of 316 by 184.
 * `InstallIllustration` picks the scene, and the scenes are put together from the smaller pieces
 * below, which move themselves to the `x` and `y` they are given. SVG paints in the order of the
 * markup, so what comes later covers what came before; moving an element changes what it hides.
 */
import { ArrowDown, Check, LayoutGrid } from 'lucide-react'
import type { ReactElement, ReactNode } from 'react'
import appIcon from '#assets/icon.svg'
import { t, useLocale } from '#renderer/data/texts.ts'
import { brandLogo } from '#renderer/kit/brand-logo.tsx'
import './install-illustration.css'

/** Shows, without words, where the installer is and what to do with it. */
export function InstallIllustration({ windows, step }: { windows: boolean; step: 'download' | 'install' }) {
  useLocale()
  // Both elements are created, but only the one that `step` picks gets rendered.
  const scenes = windows
    ? { download: <WindowsDownloads />, install: <WindowsInstaller /> }
    : { download: <MacDownloads />, install: <MacInstaller /> }
  // Hidden from screen readers, because the install step says the same in words next to each
  // picture.
  return (
    <svg className="install-illustration" viewBox="0 0 316 184" aria-hidden>
      {scenes[step]}
    </svg>
  )
}

/**
 * The folder is centred: 89 + 138 / 2 = 158, half of 316. The installer's `x` and `y` count from
 * the folder's corner, so -34 lets it stick out at the top, at 56 - 34 = 22, while the folder's
 * front covers its lower part.
 */
function MacDownloads() {
  return (
    <Folder x={89} y={56} width={138} sign={<ArrowDown />}>
      <Installer x={45} y={-34} />
    </Folder>
  )
}

/**
 * Each label's `x` is the middle of what stands above it: 64 + 56 / 2 = 92 for the icon and 191 +
 * 66 / 2 = 224 for the folder. Whoever moves one has to move the other.
 */
function MacInstaller() {
  return (
    <>
      <rect className="window" x="28.5" y="18.5" width="259" height="147" rx="10" />
      <path
        className="window-ground"
        d="M29 43h258v112.5a9.5 9.5 0 0 1-9.5 9.5h-239a9.5 9.5 0 0 1-9.5-9.5z"
      />
      <g className="window-dots">
        <circle cx="42" cy="31" r="3.5" />
        <circle cx="53" cy="31" r="3.5" />
        <circle cx="64" cy="31" r="3.5" />
      </g>
      <AppIcon x={64} y={66} size={56} />
      <text x="92" y="142">
        Tandelo
      </text>
      <path className="way" d="M139 94h36m-8-8 8 8-8 8" />
      <Folder x={191} y={69} width={66} sign={<LayoutGrid />} />
      <text x="224" y="142">
        {t('Applications')}
      </text>
    </>
  )
}

/**
 * The selection comes before the installer to lie behind it, and both share the middle 215: 176 +
 * 78 / 2 and 191 + 48 / 2. The pointer comes last, on top.
 */
function WindowsDownloads() {
  return (
    <WindowsWindow>
      <Folder x={62} y={75} width={80} sign={<ArrowDown />} />
      <rect className="selection" x="176" y="58" width="78" height="96" rx="4" />
      <Installer x={191} y={66} ending=".exe" />
      <Pointer x={230} y={122} />
    </WindowsWindow>
  )
}

/**
 * The bar is three quarters full, 144 of 192. Bar and button end at the same edge: 62 + 192 = 202
 * + 52 = 254.
 */
function WindowsInstaller() {
  return (
    <WindowsWindow>
      <image href={brandLogo} x="60" y="54" width="28" height="28" />
      <text className="name" x="95" y="74">
        Tandelo
      </text>
      <rect className="track" x="62" y="98" width="192" height="6" rx="3" />
      <rect className="done" x="62" y="98" width="144" height="6" rx="3" />
      <rect className="next" x="202" y="122" width="52" height="26" rx="5" />
      <Check className="next-sign" x={220} y={127} width={16} height={16} />
      <Pointer x={239} y={138} />
    </WindowsWindow>
  )
}

/**
 * Puts no transform around its children, so they count from the corner of the whole picture and
 * not from the window's.
 */
function WindowsWindow({ children }: { children: ReactNode }) {
  return (
    <>
      <rect className="window" x="28.5" y="18.5" width="259" height="147" rx="6" />
      <path className="window-signs" d="M224.5 31.5h8M244.5 27.5h8v8h-8zM264.5 27.5l8 8m0-8-8 8" />
      {children}
    </>
  )
}

/** What lies in it stands between its back and its front. */
function Folder(props: { x: number; y: number; width: number; sign: ReactElement; children?: ReactNode }) {
  // The outline is drawn 96 wide and scaled to `width`; for 138 that is 1.4375. The children are
  // scaled back by 96 / 138, so they keep their own size, while the sign grows and shrinks with
  // the folder.
  const { x, y, width, sign, children } = props
  return (
    <g className="folder" transform={`translate(${x} ${y}) scale(${width / 96})`}>
      <path d="M0 9a7 7 0 0 1 7-7h22c2.5 0 4.5.9 6.2 2.6L38.5 8c1.3 1.3 2.9 2 4.7 2H89a7 7 0 0 1 7 7v48H0z" />
      <g transform={`scale(${96 / width})`}>{children}</g>
      <path className="front" d="M0 27a7 7 0 0 1 7-7h82a7 7 0 0 1 7 7v40a7 7 0 0 1-7 7H7a7 7 0 0 1-7-7z" />
      <g transform="translate(36 35)">{sign}</g>
    </g>
  )
}

/** A file of 48 by 64 that bears the app's icon. */
function Installer({ x, y, ending }: { x: number; y: number; ending?: string }) {
  // Icon and ending share the sheet's middle: 11 + 26 / 2 = 24, half of 48.
  return (
    <g transform={`translate(${x} ${y})`}>
      <path className="sheet" d="M0 5a5 5 0 0 1 5-5h28l15 15v60a5 5 0 0 1-5 5H5a5 5 0 0 1-5-5z" />
      <path className="sheet-fold" d="M33 0l15 15H37a4 4 0 0 1-4-4z" />
      <AppIcon x={11} y={23} size={26} />
      {ending && (
        <text x="24" y="66">
          {ending}
        </text>
      )}
    </g>
  )
}

/** The app's icon with round corners, as systems show it. */
function AppIcon({ x, y, size }: { x: number; y: number; size: number }) {
  // The radius grows with the icon, so the corners look alike at any size: 12.6px at 56 and 5.85px
  // at 26.
  const clipPath = `inset(0 round ${size * 0.225}px)`
  return <image href={appIcon} x={x} y={y} width={size} height={size} style={{ clipPath }} />
}

/**
 * The path starts at its tip, so `x` and `y` say where the pointer points.
 */
function Pointer({ x, y }: { x: number; y: number }) {
  return (
    <path
      className="pointer"
      transform={`translate(${x} ${y})`}
      d="M0 0v19.5l4.7-4.3 3 7 3.7-1.6-3-6.8h6.4z"
    />
  )
}
