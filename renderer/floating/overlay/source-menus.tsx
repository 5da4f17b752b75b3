/*
 * Draws the menu that the overlay's store names, for the picture or for the sounds, or nothing.
 * Both are built from the same pieces: a floating menu that minds focus and closing, labelled
 * groups, and entries that each carry one command. What is marked as chosen comes from the
 * recording, not from the click, so a new choice shows once a new state has arrived. The menu
 * takes the focus and listens for presses outside when it mounts, and undoes both when it
 * unmounts.
 */
import { Monitor } from 'lucide-react'
import { type ReactNode, useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import type { MeetingPlatform, OverlayState, WidgetCommand } from '#bridge/contract.ts'
import { t } from '#renderer/data/texts.ts'
import { icons } from '#renderer/kit/meeting-platform-icon.tsx'
import { focusFirstItem, moveByKey } from '#renderer/kit/menu-keys.ts'
import { CommandButton } from './command-button.tsx'
import type { Overlay } from './overlay.ts'
import '#renderer/kit/menu-entries.css'
import './source-menus.css'

const platformNames: Record<MeetingPlatform, string> = {
  slack: 'Slack',
  google_meet: 'Google Meet',
  teams: 'Microsoft Teams',
  zoom: 'Zoom',
  whatsapp: 'WhatsApp',
}

/** What is recorded: the choice of a screen, and of the sounds. */
export function SourceMenus({ overlay, recording }: { overlay: Overlay; recording: OverlayState }) {
  const { menu } = useStore(overlay.store)
  if (menu === 'screen') return <ScreenMenu overlay={overlay} recording={recording} />
  if (menu === 'audio') return <AudioMenu overlay={overlay} recording={recording} />
  return null
}

function ScreenMenu({ overlay, recording }: { overlay: Overlay; recording: OverlayState }) {
  const { video, windowTitle, detectedWindowTitle, detectedPlatform, platform } = recording
  const platformName = (name: MeetingPlatform | undefined) => name && platformNames[name]
  // The first name that isn't empty wins: without titles, a detected 'zoom' gives 'Zoom'. If none
  // is known while video is on, the entry says 'Meeting window'.
  const label = windowTitle || detectedWindowTitle || platformName(detectedPlatform) || platformName(platform)
  return (
    <Menu label={t('Screen')} overlay={overlay}>
      <Group label={t('Screen')}>
        <Entry overlay={overlay} command="video-off" isChosen={!video}>
          {t('None')}
        </Entry>
        {(detectedPlatform || platform || video) && (
          <Entry
            overlay={overlay}
            command="video-detected"
            isChosen={video}
            icon={<DetectedIcon recording={recording} />}
          >
            {label || t('Meeting window')}
          </Entry>
        )}
        <Entry overlay={overlay} command="video-on">
          {t('Select another window')}
        </Entry>
      </Group>
    </Menu>
  )
}

function DetectedIcon({
  recording: { video, sourceKind, sourceIcon, detectedPlatform },
}: {
  recording: OverlayState
}) {
  // For a whole display even a given sourceIcon is dropped, so the monitor is drawn.
  const filmed = sourceKind === 'display' ? undefined : sourceIcon
  // While video is on the icon is the source's; otherwise it is that of the detected platform, if
  // there is one.
  const image = video ? filmed : detectedPlatform && icons[detectedPlatform]
  return image ? <img src={image} alt="" /> : <Monitor aria-hidden />
}

function AudioMenu({ overlay, recording }: { overlay: Overlay; recording: OverlayState }) {
  const { microphone, microphoneName, systemAudio } = recording
  return (
    <Menu label={t('Audio')} overlay={overlay}>
      <Group label={t('Microphone')}>
        <Entry overlay={overlay} command="microphone-off" isChosen={!microphone}>
          {t('None')}
        </Entry>
        <Entry overlay={overlay} command="microphone-on" isChosen={microphone}>
          {microphoneName ? t(microphoneName as string) : t('System default microphone')}
        </Entry>
      </Group>
      <hr />
      <Group label={t('System Audio')}>
        <Entry overlay={overlay} command="system-off" isChosen={!systemAudio}>
          {t('No computer audio')}
        </Entry>
        <Entry overlay={overlay} command="system-on" isChosen={systemAudio}>
          {t('Record computer audio')}
        </Entry>
      </Group>
    </Menu>
  )
}

function Menu({ label, overlay, children }: { label: string; overlay: Overlay; children: ReactNode }) {
  const menu = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // Must be read before the next line moves the focus; the cleanup gives the focus back to this
    // element.
    const opener = document.activeElement
    focusFirstItem(menu.current, '[aria-checked="true"]')
    const closeOutside = ({ target }: PointerEvent) => {
      // Buttons that open a menu are left out: if the press closed it here, a click that then
      // calls toggleMenu would open it again.
      if (target instanceof Element && !target.closest('.menu, [aria-haspopup="menu"]')) overlay.closeMenu()
    }
    document.addEventListener('pointerdown', closeOutside)
    return () => {
      document.removeEventListener('pointerdown', closeOutside)
      if (opener instanceof HTMLElement) opener.focus()
    }
  }, [overlay])
  return (
    <div
      ref={menu}
      className="menu floating"
      role="menu"
      aria-label={label}
      onKeyDown={(event) => {
        // The browser's own action is stopped only when moveByKey says that it used the key. Tab
        // keeps its action, so the focus can move on while the menu closes.
        if (moveByKey(event.currentTarget, event.key)) event.preventDefault()
        else if (event.key === 'Tab') overlay.closeMenu()
      }}
    >
      {children}
    </div>
  )
}

/**
 * The visible label is hidden from screen readers because the fieldset already carries it as its
 * name.
 */
function Group({ label, children }: { label: string; children: ReactNode }) {
  return (
    <fieldset className="menu-entries" aria-label={label}>
      <p aria-hidden>{label}</p>
      {children}
    </fieldset>
  )
}

function Entry({
  overlay,
  command,
  isChosen,
  icon,
  children,
}: {
  overlay: Overlay
  command: WidgetCommand
  /** Missing where the entry is no choice but an act. */
  isChosen?: boolean
  icon?: ReactNode
  children: ReactNode
}) {
  // Only undefined makes a plain item: false still gives a radio entry with aria-checked false, so
  // that it is announced as a choice not taken.
  return (
    <CommandButton
      overlay={overlay}
      command={command}
      {...(isChosen === undefined
        ? { role: 'menuitem' }
        : { role: 'menuitemradio', 'aria-checked': isChosen })}
    >
      <span>{children}</span>
      {icon}
    </CommandButton>
  )
}
