import { expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { CaptureBridge, CaptureCommand, RecorderFile } from '#bridge/contract.ts'
import { createRecorder } from './recorder.ts'

const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0)

/** The real recorder, in a page whose microphone and screen hum, and may be missing, unplugged or slow to come. */
function openRecorder() {
  const context = new AudioContext()
  const microphones: MediaStreamTrack[] = []
  const screens: MediaStreamTrack[] = []
  const recorders: MediaRecorder[] = []
  const hum = () => {
    // Nothing is connected to it, so its track is live but silent. That is enough: encoded silence
    // has bytes too, and size counts bytes.
    const { stream } = context.createMediaStreamDestination()
    return stream
  }
  const devices = {
    microphone: async () => {
      const stream = hum()
      microphones.push(...stream.getAudioTracks())
      return stream
    },
    screen: async () => {
      const stream = hum()
      screens.push(...stream.getAudioTracks())
      return stream
    },
    window: async () => new MediaStream(),
  }
  const { mediaDevices } = navigator
  // The arrow looks the function up at each call, so one that a test replaces later is used from
  // then on.
  vi.spyOn(mediaDevices, 'getDisplayMedia').mockImplementation(() => devices.screen())
  // Film asks through getUserMedia as well, with audio false: that tells a window from the
  // microphone.
  vi.spyOn(mediaDevices, 'getUserMedia').mockImplementation((wanted) =>
    wanted?.audio ? devices.microphone() : devices.window(),
  )
  vi.stubGlobal(
    'MediaRecorder',
    class extends MediaRecorder {
      constructor(...args: ConstructorParameters<typeof MediaRecorder>) {
        super(...args)
        // Kept so that a test can break one by hand. The computer's sound is recorded first, so
        // its recorder is at index 0.
        recorders.push(this)
      }
    },
  )

  const chunk = vi.fn(async (_file: RecorderFile, _bytes: Uint8Array) => {})
  const event = vi.fn()
  const answers = new Map<string, PromiseWithResolvers<unknown>>()
  const bridge = {
    chunk,
    event,
    result(id: string, value: unknown, error?: string) {
      const answer = answers.get(id)
      if (error) answer?.reject(new Error(error))
      else answer?.resolve(value)
    },
  } as unknown as CaptureBridge
  const obey = createRecorder(bridge)
  function ask<Command extends CaptureCommand>(command: Omit<Command, 'id'>) {
    const id = crypto.randomUUID()
    const answer = Promise.withResolvers<unknown>()
    answers.set(id, answer)
    obey({ ...command, id } as unknown as CaptureCommand)
    return answer.promise
  }
  async function start(begins = 0) {
    // No page may be heard before its user has touched it.
    await userEvent.click(document.body)
    return ask({ action: 'start', value: { microphone: true, systemAudio: true, begins } })
  }
  const stop = () => ask({ action: 'stop' })
  // One entry for each file, in the order of their first pieces: pieces of a, a and b give a and
  // b.
  const files = (track: RecorderFile['track']) => [
    ...new Map(
      chunk.mock.calls.flatMap(([file]) => (file.track === track ? [[file.id, file]] : [])),
    ).values(),
  ]
  // Counts a piece as soon as it is handed to the bridge, whether or not its saving has finished.
  const size = (track: RecorderFile['track']) =>
    sum(chunk.mock.calls.map(([file, bytes]) => (file.track === track ? bytes.byteLength : 0)))
  onTestFinished(async () => {
    // Most tests have stopped already, and a second stop is rejected. It isn't awaited, because
    // where a picture's bytes never come, stop doesn't settle.
    void stop().catch(() => {})
    vi.unstubAllGlobals()
    vi.restoreAllMocks()
    await context.close()
  })
  return { devices, microphones, screens, recorders, chunk, event, ask, start, stop, files, size }
}

test('a microphone that is unplugged, or missing at first, is silence until the next one comes', async () => {
  const { devices, microphones, event, ask, start, stop, files, size } = openRecorder()
  const { microphone } = devices
  // The start survives this: a missing microphone is reported in 'sounds', while missing computer
  // sound would throw.
  devices.microphone = () => Promise.reject(new DOMException('None', 'NotFoundError'))
  await start()
  expect(event).toHaveBeenCalledWith('sounds', { microphone: false, systemAudio: true })
  await expect.poll(() => size('microphone')).toBeGreaterThan(0)

  devices.microphone = microphone
  await ask({ action: 'reconnect' })
  expect(event).toHaveBeenLastCalledWith('sounds', { microphone: true, systemAudio: true })
  microphones[0]?.dispatchEvent(new Event('ended'))
  // Looked at in the same turn as the dispatch: the 'level' events of the recorder's timer would
  // soon be the last call.
  expect(event).toHaveBeenLastCalledWith('devices-changed', undefined)
  await ask({ action: 'reconnect' })
  expect(microphones).toHaveLength(2)
  await stop()
  // The recorder listens to the output of the SoundSource, not to the device, so a new microphone
  // goes on in the same file.
  expect(files('microphone')).toHaveLength(1)
  expect(event).not.toHaveBeenCalledWith('error', expect.anything())
})

test('the computer’s sound is followed to another loudspeaker, beside a microphone that stays', async () => {
  const { devices, microphones, screens, event, ask, start, stop, size, files } = openRecorder()
  const { screen } = devices
  const states = (tracks: MediaStreamTrack[]) => tracks.map(({ readyState }) => readyState)
  const speaker = { kind: 'audiooutput', deviceId: 'default', label: 'Default - Speakers' }
  vi.spyOn(navigator.mediaDevices, 'enumerateDevices').mockResolvedValue([speaker as MediaDeviceInfo])
  await start()
  // The loudspeaker's label is unchanged, so the screen isn't asked for again.
  await ask({ action: 'reconnect' })
  expect(states(screens)).toEqual(['live'])

  // enumerateDevices answers with this same object, so the next reconnect finds the new label.
  speaker.label = 'Default - Headset'
  navigator.mediaDevices.dispatchEvent(new Event('devicechange'))
  expect(event).toHaveBeenLastCalledWith('devices-changed', undefined)
  // After a refusal the recorder keeps the old sound and the old label; as the labels still
  // differ, the next reconnect tries again.
  devices.screen = () => Promise.reject(new DOMException('Not yet', 'NotReadableError'))
  await ask({ action: 'reconnect' })
  expect(states(screens)).toEqual(['live'])
  devices.screen = screen
  await ask({ action: 'reconnect' })
  expect(states(screens)).toEqual(['ended', 'live'])
  expect(states(microphones)).toEqual(['live'])
  await expect.poll(() => size('system')).toBeGreaterThan(0)
  await stop()
  expect(files('system')).toHaveLength(1)
})

test('sound that the browser suspends goes on', async () => {
  // The spy calls through and notes whose resume it was. It has to be there before the start,
  // which resumes the recording's context and the live transcript's.
  const { mock } = vi.spyOn(AudioContext.prototype, 'resume')
  const { start } = openRecorder()
  await start()
  // A copy: when the recorder's check wakes a context, that call is added to the mock's own list.
  const contexts = [...mock.contexts] as AudioContext[]
  expect(contexts).toHaveLength(2)
  for (const context of contexts) {
    await context.suspend()
    await expect.poll(() => context.state).toBe('running')
  }
})

test('a microphone that is unplugged while the recording begins is told of once it runs', async () => {
  const { microphones, event, start } = openRecorder()
  // Which sounds there are is told first.
  event.mockImplementationOnce(() => microphones[0]?.dispatchEvent(new Event('ended')))
  await start()
  // Drops what was told during the start. The answer arrives before the timeout that start sets at
  // its end, so the call awaited below is the one from that timeout.
  event.mockClear()
  await expect.poll(() => event.mock.calls).toContainEqual(['devices-changed', undefined])
})

test('without the computer’s sound nothing is recorded, and the user is told', async () => {
  const { devices, start } = openRecorder()
  devices.screen = () => Promise.reject(new DOMException('None', 'NotFoundError'))
  await expect(start()).rejects.toThrow('Windows system audio is unavailable.')
})

test('a recorder that breaks is followed by another one, in a file and a place of its own', async () => {
  const { recorders, start, stop, files, size } = openRecorder()
  await start()
  await expect.poll(() => size('system')).toBeGreaterThan(0)
  recorders[0]?.dispatchEvent(new Event('error'))
  await expect.poll(() => files('system')).toHaveLength(2)
  await stop()
  const [first, second, ...others] = files('system')
  expect(others).toEqual([])
  expect(first?.begins).toBeLessThan(0.5)
  // File times count from the start of the recording, so the second file begins where the first
  // broke off, not at 0.
  expect(second?.begins).toBeGreaterThan(0.5)
  expect(files('microphone')).toHaveLength(1)
})

test('a recording taken up from another page goes on at the moment from which it is heard again', async () => {
  const { devices, start, size, files } = openRecorder()
  const { microphone } = devices
  devices.microphone = () => new Promise((resolve) => setTimeout(() => resolve(microphone()), 500))
  await start(12)
  await expect.poll(() => size('system')).toBeGreaterThan(0)
  // Opening the devices takes at least the microphone's half second, which is added to the 12:
  // about 12.5, with a tenth to spare.
  expect(files('system')[0]?.begins).toBeGreaterThan(12.4)
})

test('neither a slow disk nor a window or microphone that doesn’t answer holds up the sound', async () => {
  const { devices, microphones, chunk, ask, start, stop, size } = openRecorder()
  const disk = Promise.withResolvers<void>()
  // A piece lets the next one go once it is handed over, not once it is saved, so pieces keep
  // coming while this promise is open.
  chunk.mockImplementation(() => disk.promise)
  devices.window = () => new Promise(() => {})
  await start()
  void ask({ action: 'video', value: 'window:1:0' })
  devices.microphone = () => new Promise(() => {})
  // Silence is recorded, too.
  microphones[0]?.dispatchEvent(new Event('ended'))
  // This waits for a microphone that doesn't come, but in the queue for reconnect; stop runs in
  // another and isn't held up.
  void ask({ action: 'reconnect' })
  await expect.poll(() => size('system') > 0 && size('microphone') > 0 && size('video') > 0).toBe(true)
  let hasStopped = false
  const stopped = stop().then(() => {
    hasStopped = true
  })
  const sent = size('system')
  // Stopping still brings out the last pieces, though none before them has been saved.
  await expect.poll(() => size('system')).toBeGreaterThan(sent)
  expect(hasStopped).toBe(false)
  disk.resolve()
  await stopped
})

test('sound doesn’t wait for a picture that takes long', async () => {
  const { start, size } = openRecorder()
  const { arrayBuffer } = Blob.prototype
  vi.spyOn(Blob.prototype, 'arrayBuffer').mockImplementation(function (this: Blob) {
    // The bytes of a picture never arrive. Pieces wait for earlier ones of their own track, so the
    // sound's go on.
    return this.type.startsWith('video') ? new Promise(() => {}) : arrayBuffer.call(this)
  })
  await start()
  await expect.poll(() => size('system')).toBeGreaterThan(0)
  const heard = size('system')
  await expect.poll(() => size('system')).toBeGreaterThan(heard * 2)
})

test('a piece that can’t be saved ends the recording with a word', async () => {
  const { chunk, event, start, stop } = openRecorder()
  const full = 'Unable to save recording. Check available disk space.'
  await start()
  // One piece fails and later ones are saved, yet the first failure is kept: it is told at once
  // and stop is rejected with it.
  chunk.mockRejectedValueOnce(new Error(full))
  await expect.poll(() => event.mock.calls).toContainEqual(['error', full])
  await expect(stop()).rejects.toThrow(full)
})
