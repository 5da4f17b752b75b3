import { createStore } from 'zustand/vanilla'
import { requestPath } from '#common/request-path.ts'
import type { Api } from '#renderer/data/create-api.ts'
import { downloadFile } from '#renderer/data/download-file.ts'
import { t } from '#renderer/data/texts.ts'
import { timeLimits } from '#renderer/data/time-limits.ts'
import {
  createRecordingAddresses,
  type PlaybackMedia,
  readPlaybackMedia,
  recordingAsset,
} from './recording-addresses.ts'

export type PlayerState = {
  media: PlaybackMedia | null
  isLoading: boolean
  error: string
  /** The address of a picture to be shown while it is untouched */
  preview: string
  /** It stands at its beginning, where nobody has sent it anywhere yet. */
  isUntouched: boolean
  /** In seconds; the length is 0 until it is known. */
  position: number
  duration: number
  isPlaying: boolean
  isMuted: boolean
  speed: number
  /** It has been played, so there are controls. */
  hasStarted: boolean
  /** The user chose what to hear, so the transcript shows it before anything is played. */
  hasChosen: boolean
  /** There is a picture of the position. */
  isReady: boolean
  /** It would play on if only it had more of the file. */
  isStalled: boolean
}

const firstState: PlayerState = {
  media: null,
  isLoading: true,
  error: '',
  preview: '',
  isUntouched: true,
  position: 0,
  duration: 0,
  isPlaying: false,
  isMuted: false,
  speed: 1.25,
  hasStarted: false,
  hasChosen: false,
  isReady: false,
  isStalled: false,
}

const mediaEnding = /\.(mp4|m4a|mp3|wav|webm|ogg)$/i

type Options = { id: string; api: Api; download?: typeof downloadFile }

/** Plays one meeting's recording in the video element that it is given, through every change of its address. */
export function createRecordingPlayer({ id, api, download = downloadFile }: Options) {
  const store = createStore<PlayerState>(() => firstState)
  const { getState: get, setState: set } = store
  const addresses = createRecordingAddresses({ id, api, onChange: takeMedia })
  let video: HTMLVideoElement | undefined
  /** Keeps the last picture while a new source comes. */
  let lastPicture: HTMLCanvasElement | null = null
  let isActive = true
  /** A new source comes. Until it shows a picture, position and playing are what they were, whatever the element says. */
  let isRestoring = false
  /** The element has given its source up, perhaps only for want of a network. */
  let isStranded = false
  let previewRequest = new AbortController()

  function takeMedia(media: PlaybackMedia | null, error: string) {
    const former = get().media
    if (media?.video !== former?.video || media?.audio !== former?.audio) holdPlace()
    if (!media) {
      video?.pause()
      set({ isPlaying: false, isReady: false })
    }
    set({ media, error, isLoading: false })
    if (recordingAsset(media?.video) !== recordingAsset(former?.video)) void loadPreview()
  }

  function holdPlace() {
    if (video?.readyState && !isRestoring) {
      set({ position: video.currentTime, isPlaying: !video.paused && !video.ended })
      holdPicture(video)
    }
    isRestoring = true
    set({ isReady: false, isStalled: false })
  }

  function holdPicture(video: HTMLVideoElement) {
    if (!lastPicture) return
    lastPicture.width = video.videoWidth
    lastPicture.height = video.videoHeight
    lastPicture.getContext('2d')?.drawImage(video, 0, 0)
  }

  async function loadPreview() {
    previewRequest.abort()
    set({ preview: '' })
    if (!get().media?.video) return
    previewRequest = new AbortController()
    const signal = AbortSignal.any([previewRequest.signal, AbortSignal.timeout(35_000)])
    try {
      const path = requestPath('recordings', id, 'preview')
      const { image } = await api<{ image?: unknown }>(path, 'GET', undefined, { signal })
      if (typeof image === 'string' && !signal.aborted) set({ preview: image })
    } catch {
      // The recording's own first picture is there a moment later.
    }
  }

  async function reload() {
    holdPlace()
    set({ media: null, isLoading: true, error: '' })
    await addresses.load({ isRenewal: true })
  }

  function recover() {
    if (!isStranded) return
    // Nobody may be listening any more.
    video?.pause()
    void addresses.load({ isRenewal: true })
  }

  /** A pause or a new source that comes between is no refusal. */
  async function play() {
    try {
      await video?.play()
    } catch (error) {
      if (error instanceof DOMException && error.name === 'AbortError') return
      set({ isPlaying: false, error: video?.error ? get().error : t('Playback could not start. Try again.') })
    }
  }

  function toggle() {
    if (!isActive || !video) return
    if (isRestoring) set({ isPlaying: !get().isPlaying })
    else if (video.paused) void play()
    else video.pause()
  }

  /** Goes to a moment; `isChoice` says that the user chose it. */
  function seek(seconds: number, isChoice = true) {
    const { duration, hasChosen } = get()
    const position = Math.min(Math.max(0, seconds || 0), duration || Number.POSITIVE_INFINITY)
    set({ position, isUntouched: false, hasChosen: hasChosen || isChoice })
    if (video?.readyState) video.currentTime = position
  }

  function setSpeed(speed: number) {
    set({ speed })
    if (video) video.playbackRate = speed
  }

  function setMuted(isMuted: boolean) {
    set({ isMuted })
    if (video) video.muted = isMuted
  }

  /** The transcript is on view or not: what nobody sees doesn't play. */
  function setActive(next: boolean) {
    isActive = next
    if (next) return
    set({ isPlaying: false })
    video?.pause()
  }

  async function save() {
    const media = await readPlaybackMedia(api, id)
    const address = media.video || media.audio
    if (!address || Date.parse(media.expires_at ?? '') <= Date.now())
      throw new Error(t('This recording is no longer available.'))
    const ending = mediaEnding.exec(new URL(address).pathname)?.[1] ?? (media.video ? 'mp4' : 'm4a')
    await download(address, `meeting-${id}.${ending}`)
  }

  /** Takes the element that is on screen, until the returned function is called. */
  function attach(element: HTMLVideoElement) {
    const ending = new AbortController()
    let patience: ReturnType<typeof setTimeout> | undefined
    const on = (names: string, act: () => void) => {
      for (const name of names.split(' ')) element.addEventListener(name, act, { signal: ending.signal })
    }

    function prepare() {
      const { position, isMuted, speed } = get()
      takeDuration()
      element.playbackRate = speed
      element.muted = isMuted
      if (position > 0) element.currentTime = Math.min(position, get().duration || position)
    }

    function takeDuration() {
      set({ duration: Number.isFinite(element.duration) ? element.duration : 0 })
    }

    function showPicture() {
      if (!element.seeking && element.readyState >= element.HAVE_CURRENT_DATA) beReady()
    }

    function beReady() {
      isStranded = false
      set({ isReady: true, isStalled: false, error: '' })
      if (!isRestoring) return
      isRestoring = false
      if (get().isPlaying && isActive) void play()
    }

    function giveUp() {
      isStranded = true
      set({
        isReady: false,
        isStalled: false,
        error: t('Could not play this recording. Try reloading it.'),
      })
    }

    /** Where a service just doesn't answer, the element would wait for ever. */
    function waitForMore() {
      clearTimeout(patience)
      patience = setTimeout(() => {
        const { isReady, isStalled } = get()
        if (!isReady || isStalled) giveUp()
      }, timeLimits.read)
    }

    on('loadstart progress seeking waiting', waitForMore)
    on('loadedmetadata', prepare)
    on('durationchange', takeDuration)
    on('loadedmetadata loadeddata canplay seeked playing', showPicture)
    // Phones load no picture before the user plays; then this is all there is to wait for.
    on('suspend', () => element.readyState < element.HAVE_CURRENT_DATA && !element.error && beReady())
    on('timeupdate', () => isRestoring || set({ position: element.currentTime }))
    on('seeking waiting', () => set(get().hasStarted ? { isStalled: !element.paused } : { isReady: false }))
    on('play', () => {
      if (isActive) set({ isPlaying: true, hasStarted: true, isUntouched: false, error: '' })
      else element.pause()
    })
    on('pause', () => isRestoring || set({ isPlaying: false, isStalled: false }))
    on('ended', () => set({ isPlaying: false }))
    on('error', giveUp)

    video = element
    return () => {
      ending.abort()
      clearTimeout(patience)
      video = undefined
    }
  }

  function begin() {
    const end = addresses.begin()
    addEventListener('online', recover)
    return () => {
      end()
      removeEventListener('online', recover)
      previewRequest.abort()
    }
  }

  return {
    store,
    begin,
    attach,
    reload,
    toggle,
    seek,
    setSpeed,
    setMuted,
    setActive,
    save,
    fail: (error: string) => set({ error }),
    keepPictureIn(canvas: HTMLCanvasElement | null) {
      lastPicture = canvas
    },
  }
}

export type RecordingPlayer = ReturnType<typeof createRecordingPlayer>

/** The passage that is heard at the position; -1 while nothing was played or chosen. */
export function findActiveIndex(state: PlayerState, segmentStarts: readonly number[]) {
  if (!state.media?.video || !(state.hasStarted || state.hasChosen)) return -1
  // The element rounds the moment that it is sent to.
  const heard = state.position + 0.001
  return segmentStarts.findLastIndex((start) => start <= heard)
}
