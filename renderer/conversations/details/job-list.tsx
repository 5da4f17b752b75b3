import type { Bot } from '#common/records/bot.ts'
import { useApp } from '#renderer/app/use-app.ts'
import { t } from '#renderer/data/texts.ts'
import { MobileAnimatedList } from '#renderer/kit/mobile-animated-list.tsx'
import { app } from '#renderer/shell/app.ts'
import { JobCard } from '#renderer/tools/job-card.tsx'

/** What the bot does by itself. Jobs are made by asking for them. */
export function JobList({ bot }: { bot: Bot }) {
  const jobs = useApp((state) => state.jobs)

  function askForJob() {
    app.set(({ drafts }) => ({ drafts: { ...drafts, [bot.id]: t('Help me set up a job: ') } }))
    if (app.services.isPhone()) app.navigation.closeMobileDetails()
    app.services.focusComposer()
  }

  return (
    <section className="bot-jobs" aria-label={t('Jobs')}>
      <h2>{t('Jobs')}</h2>
      <MobileAnimatedList allSizes className="job-list">
        {jobs.map((job) => (
          <JobCard
            key={job.id}
            job={job}
            botId={bot.id}
            refresh={() => app.conversation.refreshBot(bot.id)}
            onError={app.fail}
            onTrigger={(returnedConnector) => app.set({ returnedConnector, modal: 'plugins' })}
          />
        ))}
        {!jobs.length && (
          <button key="ask" type="button" className="button" onClick={askForJob}>
            {t('Ask in chat to set a job')}
          </button>
        )}
      </MobileAnimatedList>
    </section>
  )
}
