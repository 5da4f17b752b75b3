import { BrainCircuit, ChevronRight, SquareTerminal } from 'lucide-react'
import { useState } from 'react'
import type { Bot } from '#common/records/bot.ts'
import { app } from '#renderer/app/app.ts'
import { t } from '#renderer/data/texts.ts'
import { Dialog } from '#renderer/kit/dialog.tsx'
import { codeOnDemand, OnDemand } from '#renderer/kit/on-demand.tsx'

const memory = codeOnDemand(() => import('#renderer/tools/bot/memory.tsx'))
const terminal = codeOnDemand(() => import('#renderer/tools/bot/cloud-terminal.tsx'))

/** The ways to what a bot remembers, and to the computer that it shares with the others. */
export function BotViews({ bot }: { bot: Bot }) {
  const [open, setOpen] = useState<'memory' | 'terminal' | null>(null)
  const close = () => setOpen(null)
  const { fail } = app()
  return (
    <>
      <button type="button" className="details-link" aria-haspopup="dialog" onClick={() => setOpen('memory')}>
        <BrainCircuit aria-hidden />
        {t('Memory')}
        <ChevronRight aria-hidden />
      </button>
      <button
        type="button"
        className="details-link"
        aria-haspopup="dialog"
        onClick={() => setOpen('terminal')}
      >
        <SquareTerminal aria-hidden />
        {t('Shared terminal')}
        <ChevronRight aria-hidden />
      </button>
      {open === 'memory' && (
        <Dialog title={t('Memory')} className="bot-memory" focusInput={false} onClose={close}>
          <OnDemand code={memory}>{({ Memory }) => <Memory bot={bot} onError={fail} />}</OnDemand>
        </Dialog>
      )}
      {open === 'terminal' && (
        <Dialog title={t('Shared terminal')} className="cloud-terminal" onClose={close}>
          <OnDemand code={terminal}>
            {({ CloudTerminal }) => <CloudTerminal bot={bot} onError={fail} />}
          </OnDemand>
        </Dialog>
      )}
    </>
  )
}
