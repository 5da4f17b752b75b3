import { CalendarDays, SquareCheckBig } from 'lucide-react'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import '#renderer/kit/no-content.css'

/** Where the meetings and the actions will stand. */
export function LibraryPlace({ section }: { section: 'meetings' | 'action-items' }) {
  useLocale()
  const mobile = usePhoneLayout()
  const isMeetings = section === 'meetings'
  const Icon = isMeetings ? CalendarDays : SquareCheckBig
  return (
    <section className="no-content empty-place">
      <Icon aria-hidden />
      {/* A phone's bar says it already. */}
      {!mobile && <h2>{isMeetings ? t('Meetings') : t('Actions')}</h2>}
      <p>{isMeetings ? t('Transcripts and notes') : t('Actions from your meetings')}</p>
    </section>
  )
}
