/*
 * Shows the app's version, the state of its next one and the switch for automatic updates.
 * Snapshots arrive in two ways, through followUpdates and as the answer to a command, and both
 * replace the same state. Status text, button label and whether the button is enabled are all
 * derived from that one snapshot. Commands go through the run of the settings, which keeps them to
 * one at a time and takes care of failures.
 */
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import type { UpdateSnapshot } from '#bridge/contract.ts'
import { buildSettings } from '#common/build-settings.ts'
import { desktop } from '#renderer/data/desktop.ts'
import { t } from '#renderer/data/texts.ts'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { Toggle } from '#renderer/kit/toggle.tsx'
import type { Settings } from '../settings.ts'
import { SettingsGroup } from '../settings-group.tsx'
import { SettingsRow } from '../settings-row.tsx'
import { followUpdates, type UpdateBridge } from './follow-updates.ts'
import './updates.css'

type UpdatesSectionProps = {
  settings: Pick<Settings, 'operations' | 'run' | 'tell'>
  bridge?: UpdateBridge | undefined
}

/** The app's version, and the way to the next one. */
export function UpdatesSection({ settings, bridge = desktop }: UpdatesSectionProps) {
  // Null until the first snapshot: meanwhile a spinner stands in the status, the version comes
  // from the build, and both controls are disabled.
  const [update, show] = useState<UpdateSnapshot | null>(null)
  const isBusy = useStore(settings.operations, ({ busy }) => Boolean(busy))
  useEffect(() => followUpdates(bridge, show, settings.tell), [bridge, settings])
  // Shows the answer at once, without waiting for a push. A bridge that lacks the method gives
  // undefined, which leaves the last snapshot in place.
  const command = (ask: () => Promise<UpdateSnapshot> | undefined) =>
    void settings.run(async () => {
      const answer = await ask()
      if (answer) show(answer)
    })

  // The defaults keep the bar away before the first snapshot. A percent of null reaches the bar as
  // undefined, which makes it indeterminate instead of empty.
  const { downloading: isDownloading = false, percent = null } = update ?? {}
  // Stays true during a recording: the button keeps its primary look and is only disabled.
  const isReady = Boolean(update?.ready)
  return (
    <SettingsGroup title={t('Tandelo updates')}>
      <SettingsRow
        title={t('Automatic updates')}
        description={t('Check and download updates in the background.')}
      >
        <Toggle
          label={t('Automatic updates')}
          checked={update?.automatic !== false}
          disabled={!update?.enabled || update.installing || !bridge?.setAutomaticUpdates}
          pending={isBusy}
          onChange={(automatic) => command(() => bridge?.setAutomaticUpdates?.(automatic))}
        />
      </SettingsRow>
      <SettingsRow
        title={t('Version {{v0}}', { v0: update?.version ?? buildSettings.appVersion })}
        description={
          <span className="update-status" role="status" data-ready={isReady || undefined}>
            {update ? statusText(update) : <LoadingSpinner label={t('Loading update status')} size={14} />}
          </span>
        }
      >
        <button
          type="button"
          className={isReady ? 'button primary' : 'button'}
          disabled={isBusy || !update || isWaiting(update)}
          onClick={() => command(() => bridge?.checkUpdate?.())}
        >
          {t(commandOf(update))}
        </button>
      </SettingsRow>
      {isDownloading && (
        <progress
          className="update-progress"
          aria-label={t('Update progress')}
          max={100}
          value={percent ?? undefined}
        />
      )}
    </SettingsGroup>
  )
}

/** Nothing can be asked of it now. */
function isWaiting({ enabled, checking, installing, downloading, ready, recording }: UpdateSnapshot) {
  // A recording blocks only the restart. With ready false and recording true, checking is still
  // possible.
  return !enabled || checking || installing || downloading || (ready && recording)
}

/**
 * The first match wins, so the order matters: an update that is ready and also installing or
 * failed shows the label, not the invitation to restart.
 */
function statusText(update: UpdateSnapshot) {
  const { label, percent } = update
  if (!update.enabled) return t('Updates are available in installed releases.')
  if (update.ready && update.recording) return t('Finish recording before updating.')
  if (update.installing || update.failed) return label
  if (update.ready)
    return t('Tandelo {{version}} is ready. Restart to apply.', { version: update.availableVersion })
  // A known percent is rounded down: 99.9 reads 99%, so 100% never appears early.
  if (!update.downloading || percent === null) return label
  // Else a screen reader would read out each of a hundred steps. The bar below tells them on demand.
  return (
    <>
      {label}
      <span aria-hidden> · {Math.floor(percent)}%</span>
    </>
  )
}

/**
 * Returns the untranslated text, which the caller passes to t. Installing comes before ready
 * because both can be set at once; the restart under way must then win.
 */
function commandOf(update: UpdateSnapshot | null) {
  if (update?.installing) return 'Restarting to Update…'
  if (update?.ready) return 'Restart to update'
  if (update?.downloading) return 'Downloading Update…'
  if (update?.checking) return 'Checking for Updates…'
  return update?.failed ? 'Retry' : 'Check for updates'
}
