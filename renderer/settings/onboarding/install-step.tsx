/*
 * Leads from the downloaded installer to the running desktop app in two illustrated steps, whose
 * pictures and words both follow `isWindows`. The button in the lead calls
 * `onboarding.download()`, which looks up the installer's address anew on each press and stores a
 * step only if the user is still at 'capture'.
 */
import { CircleCheck } from 'lucide-react'
import { useStore } from 'zustand'
import type { LocaleCode } from '#common/locales.ts'
import { getLocale, t } from '#renderer/data/texts.ts'
import type { Onboarding } from './create-onboarding.ts'
import { InstallIllustration } from './install-illustration.tsx'

/** Ends the sentence whose last words are a button. */
const fullStops: Partial<Record<LocaleCode, string>> = { ja: '。', 'zh-Hans': '。', 'zh-Hant': '。', hi: '।' }

/** From here the user goes on in the desktop app, once it is installed. */
export function InstallStep({ onboarding }: { onboarding: Onboarding }) {
  // Fixed when the onboarding is created, so it is read directly and not from a store.
  const { isWindows } = onboarding
  const { busy } = useStore(onboarding.operations.store)
  // The lead is cut in two by its button, so the full stop has to follow separately: “。” in
  // Japanese, for example, and “.” for a language without an entry in `fullStops`.
  return (
    <>
      <p className="started" role="status">
        <CircleCheck aria-hidden />
        {t('Download started')}
      </p>
      <h1 tabIndex={-1}>{t('Just a few steps left')}</h1>
      <p className="lead">
        {t('Your download will begin automatically. If it didn’t start,')}{' '}
        <button
          type="button"
          className="button link"
          disabled={Boolean(busy)}
          onClick={() => void onboarding.download()}
        >
          {t('download Tandelo manually')}
        </button>
        {fullStops[getLocale()] ?? '.'}
      </p>
      <ol className="install-steps numbered">
        <li>
          <InstallIllustration windows={isWindows} step="download" />
          <p>{t('Open the Tandelo installer in Downloads.')}</p>
        </li>
        <li>
          <InstallIllustration windows={isWindows} step="install" />
          <p>
            {isWindows
              ? t('Run the installer, then open Tandelo.')
              : t('Drag Tandelo to Applications, then open it.')}
          </p>
        </li>
      </ol>
    </>
  )
}
