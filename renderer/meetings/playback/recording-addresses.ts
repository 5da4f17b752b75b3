import { isFinalRefusal, statusOf } from '#common/answer-error.ts'
import { requestPath } from '#common/request-path.ts'
import { callAt } from '#renderer/data/call-at.ts'
import type { Api } from '#renderer/data/create-api.ts'
import { watchEvents } from '#renderer/data/events.ts'
import { createRetryTimer } from '#renderer/data/retry-timer.ts'
import { t } from '#renderer/data/texts.ts'

/** Where a recording can be played from. The addresses are signed, and end long before the recording does. */
export type PlaybackMedia = {
  /** With its sound */
  video?: string | null
  audio?: string | null
  /** The end of the recording itself */
  expires_at?: string
  url_expires_at?: string
}

/** How long addresses last that don't say it */
const usualLife = 600_000
/** They are renewed this long before they end, */
const margin = 30_000
/** and never more often than this. */
const shortestPause = 1000

const signature = /^x-amz-/i
const olderSignature = ['AWSAccessKeyId', 'Signature', 'Expires']

/** The address without its signature: two that differ only there name the same recording. */
export function recordingAsset(address?: string | null) {
  if (!address) return address
  const asset = new URL(address)
  for (const name of [...asset.searchParams.keys()])
    if (signature.test(name) || olderSignature.includes(name)) asset.searchParams.delete(name)
  return asset.href
}

/** Asks for a recording's addresses. What isn't a whole address can't be played. */
export async function readPlaybackMedia(api: Api, id: string): Promise<PlaybackMedia> {
  const path = requestPath('recordings', id, 'playback')
  const media = await api<PlaybackMedia>(path, 'GET', undefined, { timeoutMs: 15_000 })
  const whole = (address: unknown) =>
    typeof address === 'string' && URL.canParse(address) ? address : undefined
  return { ...media, video: whole(media.video), audio: whole(media.audio) }
}

type Options = {
  /** The recording's, which is its meeting's as well */
  id: string
  api: Api
  /** Hears of everything that comes of it: where to play from, or why there is nothing to play. */
  onChange: (media: PlaybackMedia | null, error: string) => void
}

/** Keeps a recording's addresses valid for as long as somebody may want to play it. */
export function createRecordingAddresses({ id, api, onChange }: Options) {
  let media: PlaybackMedia | null = null
  let validUntil = 0
  let wasDueAtOnce = false
  let newest = 0
  let cancelRenewal = () => {}
  const retries = createRetryTimer(() => void load())

  /** Only the newest request counts. A renewal wants new addresses even where the old ones would do. */
  async function load({ isRenewal = false } = {}) {
    const own = ++newest
    cancelRenewal()
    retries.cancel()
    // The old ones no longer do, also when news of the recording overtakes the new ones.
    if (isRenewal) validUntil = 0
    const answer = await readPlaybackMedia(api, id).catch((error: unknown) => ({ error }))
    if (own !== newest) return
    if ('error' in answer) {
      if (!isFinalRefusal(answer.error)) retries.schedule()
      const hasNone = statusOf(answer.error) === 404
      return drop(hasNone ? '' : t('Could not load the recording. Please try again.'))
    }
    retries.reset()
    if (!answer.video && !answer.audio) return drop('')
    if (!isRenewal && isStillGood(answer)) {
      const { video, audio, url_expires_at } = media ?? {}
      media = { ...answer, video, audio, url_expires_at }
    } else {
      media = answer
      validUntil = endOf(answer)
    }
    scheduleRenewal()
    onChange(media, '')
  }

  /** A player that changes its source stops for a moment, so it keeps one that still works. */
  function isStillGood({ video, audio }: PlaybackMedia) {
    return (
      media !== null &&
      validUntil > Date.now() + margin &&
      recordingAsset(video) === recordingAsset(media.video) &&
      recordingAsset(audio) === recordingAsset(media.audio)
    )
  }

  function endOf({ url_expires_at = '' }: PlaybackMedia) {
    const told = Date.parse(url_expires_at)
    const isDueAtOnce = told - margin <= Date.now() + shortestPause
    // On a computer whose clock is ahead, every new address seems to end at once.
    const isDoubtful = isDueAtOnce && wasDueAtOnce
    wasDueAtOnce = isDueAtOnce
    return Number.isNaN(told) || isDoubtful ? Date.now() + usualLife : told
  }

  function scheduleRenewal() {
    const retentionEnd = Date.parse(media?.expires_at ?? '') || Number.POSITIVE_INFINITY
    const due = validUntil < retentionEnd - 1000 ? validUntil - margin : retentionEnd
    cancelRenewal = callAt(Math.max(due, Date.now() + shortestPause), () => {
      if (Date.now() < retentionEnd) void load({ isRenewal: true })
      else drop(t('This recording has expired. The transcript is still available.'))
    })
  }

  function drop(error: string) {
    media = null
    onChange(null, error)
  }

  function begin() {
    void load()
    const unwatch = watchEvents((event) => {
      if (event === null) return retries.hasten()
      const isOurs = event.event_type === 'recordings' && event.entity_id === id
      if (isOurs || event.event_type === 'recording-preferences') void load()
    })
    return () => {
      newest++
      cancelRenewal()
      retries.end()
      unwatch()
    }
  }

  return { begin, load }
}
