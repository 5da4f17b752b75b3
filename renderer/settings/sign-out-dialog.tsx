/*
 * Asks before signing out, and leaves both the signing out and the closing to its caller's
 * callbacks.
 */
import { t } from '#renderer/data/texts.ts'
import { QuestionDialog } from '#renderer/kit/question-dialog.tsx'

/**
 * Translated at render, so that loading the module fixes no language.
 */
const SIGN_OUT_MESSAGE = 'You’ll need to sign in again to use your Tandelo account.'

export function SignOutDialog({ onSignOut, onClose }: { onSignOut: () => void; onClose: () => void }) {
  return (
    <QuestionDialog title={t('Sign out?')} text={t(SIGN_OUT_MESSAGE)} onClose={onClose}>
      <button type="button" className="button danger" onClick={onSignOut}>
        {t('Sign out')}
      </button>
    </QuestionDialog>
  )
}
