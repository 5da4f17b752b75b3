import { CloudDownload } from 'lucide-react'
import { createContext, type ReactNode, useContext, useEffect, useState } from 'react'
import type { UpdateSnapshot } from '#bridge/contract.ts'
import { desktop } from '#renderer/data/desktop.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { followUpdates } from './follow-updates.ts'
import './updates.css'

/** What is known of the app's next version; null in a browser, and until the main process has told. */
const Updates = createContext<UpdateSnapshot | null>(null)

export function DesktopUpdateProvider({ children }: { children: ReactNode }) {
  const [snapshot, show] = useState<UpdateSnapshot | null>(null)
  // The next push or the next look at the window brings what couldn't be read.
  useEffect(() => followUpdates(desktop, show, () => {}), [])
  return <Updates value={snapshot}>{children}</Updates>
}

/** Stands beside the account while an update waits for a restart. */
export function DesktopUpdateButton({ onClick }: { onClick: () => void }) {
  useLocale()
  const update = useContext(Updates)
  if (!update?.enabled || !update.ready) return null
  return (
    <IconButton className="update-ready" title={t('Update ready')} onClick={onClick}>
      <CloudDownload aria-hidden />
    </IconButton>
  )
}
