/*
 * Offers a button that opens a dialog with the files of all bots. The button only sets a local
 * flag; the dialog and the library in it are mounted while the flag is set, so each opening starts
 * with fresh state.
 */
import { ChevronRight, Files } from 'lucide-react'
import { useState } from 'react'
import { selectBots, useBots } from '#renderer/data/bots.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t } from '#renderer/data/texts.ts'
import { Dialog } from '#renderer/kit/dialog.tsx'
import { codeOnDemand, OnDemand } from '#renderer/kit/on-demand.tsx'

/**
 * The import stands in a function, so that loading this module does not load the library as well.
 */
const filesLibrary = codeOnDemand(() => import('../attachments/files-library.tsx'))

/** Opens everything that the user and the bots have sent each other. */
export function SharedFiles() {
  const bots = useBots(selectBots)
  const [isOpen, setIsOpen] = useState(false)
  // Decides only whether the dialog focuses an input when it opens.
  const mobile = usePhoneLayout()
  return (
    <>
      <button type="button" className="details-link" aria-haspopup="dialog" onClick={() => setIsOpen(true)}>
        <Files aria-hidden />
        {t('Shared files')}
        <ChevronRight aria-hidden />
      </button>
      {isOpen && (
        // On a phone the keyboard would cover the files.
        <Dialog
          title={t('Shared files')}
          className="shared-files"
          focusInput={!mobile}
          onClose={() => setIsOpen(false)}
        >
          <h2>{t('Shared files')}</h2>
          <OnDemand code={filesLibrary}>{({ FilesLibrary }) => <FilesLibrary bots={bots} />}</OnDemand>
        </Dialog>
      )}
    </>
  )
}
