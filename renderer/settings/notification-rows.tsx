/*
 * Offers two switches for being alerted: one for the desktop app's notifications, one for the
 * sounds of the web page. The desktop one keeps a local copy of a setting that lives behind the
 * bridge, reads it on mount and moves ahead of the answer when changed. The web one follows a
 * store outside React and moves only when that store does.
 */
import { useEffect, useState, useSyncExternalStore } from 'react'
import { desktop } from '#renderer/data/desktop.ts'
import { chatErrorMessage } from '#renderer/data/error-message.ts'
import { t } from '#renderer/data/texts.ts'
import {
  setWebSoundsEnabled,
  subscribeWebSounds,
  webSoundsEnabled,
} from '#renderer/data/web-notifications.ts'
import { Toggle } from '#renderer/kit/toggle.tsx'
import { useOperation } from '#renderer/kit/use-operation.ts'
import { SettingsRow } from './settings-row.tsx'

/** Whether this computer calls the user to new messages. */
export function DesktopNotifications({ bridge = desktop }: { bridge?: typeof desktop }) {
  /** Null until the main process has told. */
  const [isOn, setOn] = useState<boolean | null>(null)
  const { busy, error, run } = useOperation()
  // Kept apart from the operation's error, which comes first when both are set.
  const [readingError, setReadingError] = useState('')
  useEffect(() => {
    // The bridge's answer can't be called off, so this flag makes a late one count for nothing
    // after unmounting or a change of bridge.
    let isOver = false
    // Without a bridge nothing answers, `isOn` stays null and the switch stays disabled.
    bridge?.notificationsEnabled?.().then(
      (enabled) => isOver || setOn(enabled),
      (failure: unknown) => isOver || setReadingError(chatErrorMessage(failure)),
    )
    return () => {
      isOver = true
    }
  }, [bridge])

  function change(enabled: boolean) {
    void run(async () => {
      // Moves the switch at once, before the bridge has answered.
      setOn(enabled)
      try {
        // The answer wins over the wish: asked for true and told false, the switch goes back to
        // off. With no answer the wish stands.
        setOn((await bridge?.setNotificationsEnabled?.(enabled)) ?? enabled)
      } catch (failure) {
        // Back to the opposite of what was asked. The error is thrown on with a readable message,
        // so that `run` can show it in the row.
        setOn(!enabled)
        throw new Error(chatErrorMessage(failure), { cause: failure })
      }
    })
  }

  return (
    <SettingsRow title={t('Notifications')} error={t(error || readingError)}>
      <Toggle
        label={t('Notifications')}
        checked={isOn === true}
        disabled={isOn === null}
        pending={busy}
        onChange={change}
      />
    </SettingsRow>
  )
}

/** Whether the page makes itself heard. The browser may have to allow it first. */
export function WebNotificationSounds() {
  const isOn = useSyncExternalStore(subscribeWebSounds, webSoundsEnabled)
  // The text given here is for failures to switch the sounds; an error takes the place of the
  // description.
  const { busy, error, run } = useOperation(t('Unable to enable sounds.'))
  return (
    <SettingsRow
      title={t('Notification sounds')}
      description={error ? undefined : t('Play a sound in browser.')}
      error={t(error)}
    >
      <Toggle
        label={t('Enable sounds')}
        checked={isOn}
        pending={busy}
        onChange={(enabled) => void run(() => setWebSoundsEnabled(enabled))}
      />
    </SettingsRow>
  )
}
