/*
 * Shows one job with its title, what starts it and a switch to pause it. The switch never runs
 * ahead: setEnabled sends the change, has the parent read the list again, and the new job prop
 * moves it. JobTime picks the line under the title by the kind of trigger, and a job started by
 * events gets one line with a button for each trigger.
 */
import { Zap } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { isFinalRefusal } from '#common/answer-error.ts'
import type { Job, JobTrigger } from '#common/records/job.ts'
import { requestPath } from '#common/request-path.ts'
import { useApi } from '#renderer/data/account.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { timeLimits } from '#renderer/data/time-limits.ts'
import { Translated } from '#renderer/data/translated.tsx'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { Toggle } from '#renderer/kit/toggle.tsx'
import { JobSubtitle } from './job-subtitle.tsx'
import './job-card.css'

/**
 * Carries the moment of the click, so a second click on the same trigger gives a destination that
 * differs from the first.
 */
type TriggerDestination = { slug: string; accountId: string; service: string; time: number }

type JobCardProps = {
  job: Job
  botId: string
  /** Reads the bot's jobs again. */
  refresh: () => Promise<readonly Job[]>
  onError: (error: unknown) => void
  /** Opens what starts the job. */
  onTrigger: (destination: TriggerDestination) => void
}

/** A bot's job: when it runs, whether it is running, and a switch to pause it. */
export function JobCard({ job, botId, refresh, onError, onTrigger }: JobCardProps) {
  useLocale()
  const api = useApi()
  const [saving, setSaving] = useState(false)
  // An empty title counts as none.
  const title = job.title || job.name

  // Sends the change, then lets the list decide what came of it. A final refusal is reported at
  // once; any other failure waits, since the service may have saved the change before the answer
  // was lost.
  async function setEnabled(enabled: boolean) {
    setSaving(true)
    const path = requestPath('bots', botId, 'jobs', job.id)
    let unanswered: unknown
    try {
      await api(path, 'PATCH', { enabled }, { timeoutMs: timeLimits.setting })
    } catch (error) {
      if (isFinalRefusal(error)) onError(error)
      else unanswered = error
    }
    // The switch moves when the list says so, also after a failure.
    const jobs = await refresh().catch(onError)
    // It may have been saved all the same.
    const isSaved = jobs?.some(({ id, enabled: now }) => id === job.id && now === enabled)
    // If the list can't be read either, jobs is undefined and nothing counts as saved. onError is
    // then called twice: for the reading and for the change.
    if (unanswered && !isSaved) onError(unanswered)
    // Comes after the list has been read, so the switch stays pending until its new position is
    // known.
    setSaving(false)
  }

  return (
    <article className="job-card">
      {(job.running || saving) && (
        <LoadingSpinner
          label={saving ? t('{{v0}} is updating', { v0: title }) : t('{{v0}} is running', { v0: title })}
          size={12}
        />
      )}
      <div className="about">
        <strong title={title}>{title}</strong>
        <JobTime job={job} onTrigger={onTrigger} />
      </div>
      <Toggle
        label={job.enabled ? t('Pause {{v0}}', { v0: title }) : t('Resume {{v0}}', { v0: title })}
        checked={job.enabled}
        pending={saving}
        onChange={setEnabled}
      />
    </article>
  )
}

function JobTime({ job, onTrigger }: Pick<JobCardProps, 'job' | 'onTrigger'>) {
  if (job.trigger === 'on-demand') return <JobSubtitle>{t('On demand')}</JobSubtitle>
  // Whatever is neither on demand nor an event is shown as scheduled. Without a label but with the
  // zone UTC it reads “Scheduled · UTC”; without a zone the separator goes, too.
  if (job.trigger !== 'event') {
    const when = job.schedule_label || 'Scheduled'
    const zone = job.timezone
    return <JobSubtitle>{zone ? t('{{v0}} · {{v1}}', { v0: when, v1: zone }) : when}</JobSubtitle>
  }
  // Covers a missing list as well as an empty one.
  if (!job.triggers?.length) return <small className="no-trigger">{t('No trigger selected')}</small>
  // Account, service and event together form the key, so a job's triggers must differ in at least
  // one of them.
  return job.triggers.map((trigger) => {
    const { app, connected_account_id, service, event, account_email } = trigger
    // A paused job asks for no attention, whatever state its triggers are in.
    const isAmiss = job.enabled && needsAttention(trigger)
    const open = () => onTrigger({ slug: app, accountId: connected_account_id, service, time: Date.now() })
    return (
      <JobSubtitle key={`${connected_account_id} ${service} ${event}`}>
        <Translated
          text={triggerText(trigger, isAmiss)}
          values={{ v0: account_email }}
          tags={{ event: <TriggerButton needsAttention={isAmiss} onClick={open} /> }}
        />
      </JobSubtitle>
    )
  })
}

/**
 * Returns whole sentences, so that a translation can move the tagged part and the address freely.
 * Any event but new-email reads as a calendar change.
 */
function triggerText({ event }: JobTrigger, needsAttention: boolean) {
  if (event === 'new-email')
    return needsAttention
      ? '<event>New email</event> to {{v0}} · Needs attention'
      : '<event>New email</event> to {{v0}}'
  return needsAttention
    ? '<event>Calendar change</event> for {{v0}} · Needs attention'
    : '<event>Calendar change</event> for {{v0}}'
}

type TriggerButtonProps = { needsAttention: boolean; onClick: () => void; children?: ReactNode }

/**
 * Its children are the words between the event tags. With false the attribute becomes undefined
 * and React leaves it out, so a style can test for its mere presence.
 */
function TriggerButton({ needsAttention, onClick, children }: TriggerButtonProps) {
  return (
    <button type="button" data-attention={needsAttention || undefined} onClick={onClick}>
      <Zap aria-hidden />
      {children}
    </button>
  )
}

/**
 * An error counts even while the status is active; a trigger that is switched off is never amiss.
 */
function needsAttention({ enabled, status, error }: JobTrigger) {
  return enabled && (status !== 'active' || Boolean(error))
}
