/*
 * Drives the recording controller through whole recordings, with a pretended engine, folders and
 * service, and checks its phase, pending list and error as well as the calls that reach the
 * service. Many tests keep one step open with `hold`, make further calls without awaiting them and
 * then let the step end: the order of those lines is what is tested. `stop` returns before the
 * upload has ended, so its results are polled for or awaited with `whenSent`.
 */
import { access, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { ben, hold, mira, pretendRecording } from './pretended-recording.test-support.ts'

const minute = 60_000
const otherAccount = 'Sign in to the recording’s account to save it. Local files retained.'

test('a recording is started, paused, resumed and stopped, and goes to the service', async () => {
  const { controller, update, saved, kept, stopAndSend } = await pretendRecording()
  const phases = [controller.phase]
  // Updates that leave the phase as it was are skipped, so the list holds only the changes.
  update.mockImplementation(() => {
    if (phases.at(-1) !== controller.phase) phases.push(controller.phase)
  })
  await controller.start('Budget', 'calendar')
  // A start while a recording runs is ignored: the title stays 'Budget', and the phases below
  // contain 'starting' just once.
  await controller.start('Another')
  expect(controller).toMatchObject({ active: { title: 'Budget' }, pending: [] })
  await controller.pause()
  await controller.resume()
  await stopAndSend()
  expect(phases).toEqual([
    'idle',
    'starting',
    'recording',
    'paused',
    'recording',
    'stopping',
    'uploading',
    'idle',
  ])
  // One call with one argument: the recording's id, which is also the name of its folder. The
  // folder is still there after the upload.
  expect(saved.mock.calls).toEqual([[(await kept())[0]]])
  expect(controller).toMatchObject({ active: null, pending: [], error: '' })
})

test('what is asked while another step runs is done after it', async () => {
  const { controller, engine, folders, upload } = await pretendRecording()
  const starting = hold(engine, 'start')
  void controller.start('Call', 'call', true)
  // The engine is still starting here, so the stop has to wait for its turn. Awaiting the start
  // first would never end, as only the line after this one releases it.
  const stopped = controller.stop()
  starting.resolve()
  await stopped
  expect(controller.phase).toBe('idle')

  await controller.start('Call', 'call', true)
  const confirming = hold(folders, 'confirmCountdown')
  void controller.confirmCountdown()
  const paused = controller.pause()
  // By the time this has its turn, the countdown is confirmed and the recording no longer
  // provisional. It must then do nothing, or the paused recording would be lost.
  const discarded = controller.discardProvisional()
  confirming.resolve()
  await Promise.all([paused, discarded])
  expect(controller).toMatchObject({ phase: 'paused', provisional: false })
  await controller.stop()
  // A count of one also shows that the first recording, stopped while still provisional, was not
  // sent.
  await expect.poll(() => upload).toHaveBeenCalledTimes(1)

  const startingAgain = hold(engine, 'start')
  void controller.start()
  // The second stop finds nothing left to stop: the uploads go from one to two, not to three.
  const stops = [controller.stop(), controller.stop()]
  startingAgain.resolve()
  await Promise.all(stops)
  await expect.poll(() => upload).toHaveBeenCalledTimes(2)
})

// Each row ends a provisional recording in its own way and names what must stay pending. Until the
// countdown is confirmed nothing is kept. After that, a recording that is broken off or cut off
// keeps its folder and the reason, and only discarding it removes both.
test.each([
  ['stopped before anybody confirmed it', async ({ controller }) => controller.stop(), []],
  [
    'thrown away',
    async ({ controller }) => {
      await controller.confirmCountdown()
      await controller.discard()
    },
    [],
  ],
  [
    'broken off during its countdown',
    async ({ controller }) => controller.interrupted(new Error('Helper gone')),
    [],
  ],
  [
    'broken off later',
    async ({ controller }) => {
      await controller.confirmCountdown()
      controller.interrupted(new Error('Helper gone'))
    },
    [{ title: 'Call', error: 'Helper gone' }],
  ],
  [
    'cut off because the app ends',
    async ({ controller }) => {
      await controller.confirmCountdown()
      await controller.shutdown()
      await controller.refresh()
      // A start after the shutdown does nothing, and doesn't throw either.
      await controller.start()
      expect(controller.phase).toBe('idle')
    },
    [{ title: 'Call', error: 'Recording needs attention. Local files retained.' }],
  ],
] as [string, (recorder: Awaited<ReturnType<typeof pretendRecording>>) => Promise<void>, object[]][])(
  'a recording that is %s',
  async (_, end, pending) => {
    const recorder = await pretendRecording()
    await recorder.controller.start('Call', 'call', true)
    await end(recorder)
    // Counting the folders shows that what isn't listed is really gone from the disk, not just
    // left out of the list.
    await expect.poll(recorder.kept).toHaveLength(pending.length)
    await expect.poll(() => recorder.controller.pending).toMatchObject(pending)
    expect(recorder.controller).toMatchObject({ phase: 'idle', active: null, provisional: false })
    expect(recorder.upload).not.toHaveBeenCalled()
  },
)

test('a start that fails leaves its folder only when the user asked for it', async () => {
  const { controller, engine, kept } = await pretendRecording()
  const { start } = engine
  engine.start = async (recording) => {
    // The engine's own start runs to its end first, so the failure strikes when its part of the
    // work is already done.
    await start(recording)
    throw new Error('Recording did not start')
  }
  // This start is provisional, so its folder goes although the error is said. The one below was
  // asked for by hand, and stays pending with its error.
  await controller.start('Call', 'call', true)
  expect(await kept()).toEqual([])
  expect(controller).toMatchObject({ phase: 'idle', error: 'Recording did not start', provisional: false })
  await controller.start('By hand')
  expect(controller.pending).toMatchObject([{ title: 'By hand', error: 'Recording did not start' }])
})

test('signing out and straight back in keeps a recording that is just being paused', async () => {
  const { controller, engine } = await pretendRecording()
  await controller.start()
  const pausing = hold(engine, 'pause')
  void controller.pause()
  // Both changes are made while the pause is still held. When the controller gets to them, the
  // owner is signed in again. Acting on the sign-out by itself would cut the recording off and
  // leave the phase 'idle'.
  const sessions = [controller.setSession(null), controller.setSession(mira)]
  pausing.resolve()
  await Promise.all(sessions)
  expect(controller.phase).toBe('paused')
})

test('a late complaint of the engine disturbs neither the upload nor the next start', async () => {
  const { controller, engine, upload } = await pretendRecording()
  const uploading = hold(engine, 'complete')
  await controller.start()
  await controller.stop()
  expect(controller.phase).toBe('uploading')
  // The recording has already been stopped, so this complaint concerns nothing that runs. It must
  // neither break off the upload nor mark the recording as failed.
  controller.interrupted(new Error('Recording stopped unexpectedly; local files retained.'))
  expect(controller.phase).toBe('uploading')
  uploading.resolve()
  await expect.poll(() => controller.phase).toBe('idle')
  expect(upload).toHaveBeenCalledTimes(1)
  await controller.start()
  expect(controller.phase).toBe('recording')
})

test('the next meeting is recorded while the one before is still being uploaded', async () => {
  const { controller, engine, saved, stopAndSend } = await pretendRecording()
  const uploading = hold(engine, 'complete')
  await controller.start('First')
  const first = controller.active?.id
  await controller.stop()
  await controller.start('Second')
  // The phase is that of the running recording, not of the upload beside it. The first one isn't
  // pending either: it is being sent and hasn't failed.
  expect(controller).toMatchObject({ phase: 'recording', active: { title: 'Second' }, pending: [] })
  // The first recording's folder is still there and not yet uploaded. Looking again must not list
  // it as pending while its upload runs.
  await controller.refresh()
  expect(controller.pending).toEqual([])
  const second = controller.active?.id
  uploading.reject(new Error('Upload interrupted'))
  await expect.poll(() => controller.pending).toMatchObject([{ id: first, error: 'Upload interrupted' }])
  // It isn't the running recording's trouble.
  expect(controller.error).toBe('')
  await stopAndSend()
  expect(saved.mock.calls).toEqual([[second]])
})

test('a recording that is thrown away while it is being stopped is never sent', async () => {
  const { controller, engine, kept, upload } = await pretendRecording()
  // `shutdown` has to be the second of the two, since no recording can be started after it.
  for (const end of [() => controller.stop(), () => controller.shutdown()]) {
    await controller.start()
    const stopping = hold(engine, 'stop')
    const ended = end()
    // The discard comes while the engine is still stopping, before the upload could begin. It must
    // win over the sending that would otherwise follow the stop.
    const discarded = controller.discard()
    stopping.resolve()
    await Promise.all([ended, discarded])
    await expect.poll(kept).toEqual([])
  }
  expect(upload).not.toHaveBeenCalled()
})

test('a recording that is thrown away while it begins is never sent', async () => {
  const { controller, engine, kept, upload } = await pretendRecording()
  for (const fails of [false, true]) {
    const starting = hold(engine, 'start')
    const started = controller.start()
    const discarded = controller.discard()
    // `start` doesn't reject when the engine fails, so the `Promise.all` below passes in both
    // rounds. The failure would usually leave a pending recording with an error, but this one is
    // no longer wanted.
    if (fails) starting.reject(new Error('Recording did not start'))
    else starting.resolve()
    await Promise.all([started, discarded])
    // Waits for whatever might be on its way to the service, so that an upload begun by mistake
    // would be seen below.
    await controller.whenSent()
    expect(controller).toMatchObject({ phase: 'idle', active: null, pending: [] })
    await expect.poll(kept).toEqual([])
  }
  expect(upload).not.toHaveBeenCalled()
})

test('a recording that is thrown away while it is being sent is gone, and nothing is said of it', async () => {
  const { controller, engine, kept, upload, saved, forget, removeRemote, stopAndSend } =
    await pretendRecording()
  upload.mockRejectedValueOnce(new Error('Upload interrupted'))
  await controller.start('Failed')
  await stopAndSend()
  const [{ id: failed } = { id: '' }] = controller.pending
  // Held before anything reaches the service, so the retry is under way but has uploaded nothing
  // when the recording is removed.
  const retrying = hold(engine, 'complete')
  const retried = controller.retry(failed)
  const uploading = hold(engine, 'complete')
  await controller.start('Next')
  const next = controller.active?.id ?? ''
  // The running recording isn't a pending one, so `remove` refuses it. Ending it is the task of
  // `stop` or `discard`.
  await expect(controller.remove(next)).rejects.toThrow('Pending recording unavailable.')
  await controller.stop()
  // The recording that was just stopped comes before the retry, although the retry began earlier.
  expect(controller.sending).toEqual([next, failed])
  const removals = [controller.remove(failed), controller.remove(next)]
  // Both count as gone at once, while the engine still holds their steps. The user needn't wait
  // for those to end.
  await expect.poll(() => [controller.phase, controller.sending]).toEqual(['idle', []])
  retrying.resolve()
  uploading.resolve()
  await Promise.all([retried, ...removals])
  await expect.poll(kept).toEqual([])
  expect(forget.mock.calls.map(([id]) => id).toSorted()).toEqual([failed, next].toSorted())
  // The single upload is the first try that failed, so neither held step went on to send anything.
  // The service is told through `forget` here, and `removeRemote` isn't called.
  expect([upload.mock.calls.length, saved.mock.calls, removeRemote.mock.calls]).toEqual([1, [], []])
  expect(controller).toMatchObject({ error: '', pending: [], phase: 'idle' })
})

test('a recording whose upload hangs is thrown away at once, and the service forgets it last', async () => {
  const { controller, upload, forget, saved, stopAndSend } = await pretendRecording()
  const hanging = Promise.withResolvers<void>()
  upload.mockReturnValueOnce(hanging.promise)
  await controller.start('Hangs')
  const hangs = controller.active?.id ?? ''
  await controller.stop()
  await expect.poll(() => upload).toHaveBeenCalledTimes(1)
  await controller.start('Behind it')
  const behind = controller.active?.id ?? ''
  await controller.stop()
  // This one hasn't reached the service yet, as the upload before it hangs. It can be forgotten at
  // once, while the hanging one has to wait.
  await controller.remove(behind)
  await controller.remove(hangs)
  await controller.start('Next')
  await stopAndSend()
  // The hanging upload no longer holds up the queue: the next recording arrives although the
  // promise of the first is still open.
  expect(saved).toHaveBeenCalledTimes(1)
  // The service may still be receiving the hanging recording, and could end up with it after all
  // if it were told to forget it now. That is why its own call comes only when the upload has
  // ended.
  await expect.poll(() => forget.mock.calls.map(([id]) => id)).toEqual([behind])
  hanging.resolve()
  await expect.poll(() => forget.mock.calls.map(([id]) => id)).toEqual([behind, hangs])
})

test('after four hours a recording is stopped and kept, and five minutes before there is a warning', async () => {
  const { controller, clock, onLimit, upload } = await pretendRecording()
  await controller.start()
  // Time spent in a pause counts towards the limit as well.
  await controller.pause()
  // Four hours are 14,400,000 ms, and the warning is due 300,000 ms earlier. This stops at
  // 14,099,999 ms, one millisecond short of it.
  clock.pass(4 * 60 * minute - 5 * minute - 1)
  expect(controller.limitWarning).toBe('')
  clock.pass(1000)
  expect(controller.limitWarning).toContain('four-hour limit')
  // Now 14,400,999 ms have passed, just over the limit: the recording ends by itself, is uploaded,
  // and takes its warning with it.
  clock.pass(5 * minute)
  await expect.poll(() => upload).toHaveBeenCalledTimes(1)
  expect(onLimit).toHaveBeenCalledTimes(1)
  expect(controller.limitWarning).toBe('')
})

test.each([
  ['runs', false],
  ['only begins', true],
])('a recording that %s when another user cuts it off is sent once its own is back', async (_, isHeld) => {
  const { controller, engine, folders, upload } = await pretendRecording()
  const failed = vi.spyOn(folders, 'failed')
  const starting = hold(engine, 'start')
  const started = controller.start()
  // In the first case the engine has started before the user changes. In the second it is still
  // held, and the switch has to wait for the start before it can cut the recording off.
  if (!isHeld) {
    starting.resolve()
    await started
  }
  const switched = controller.setSession(ben)
  starting.resolve()
  await switched
  // The flag `authRequired` is what lets the recording be sent without a click once its owner
  // signs in again.
  expect(failed).toHaveBeenCalledWith(expect.anything(), otherAccount, { authRequired: true })
  // Nothing is listed, because the signed-in user isn't the owner. The recording itself is kept,
  // as its upload below shows.
  expect([controller.phase, controller.pending, upload.mock.calls.length]).toEqual(['idle', [], 0])
  await controller.setSession(mira)
  await expect.poll(() => upload).toHaveBeenCalledTimes(1)
})

test('what failed for want of a session is sent when its owner signs in again', async () => {
  const { controller, upload, stopAndSend } = await pretendRecording()
  const refusal = Object.assign(new Error('Sign in to continue'), { authRequired: true })
  // One refusal for each of the two recordings. Later uploads succeed again.
  upload.mockRejectedValueOnce(refusal).mockRejectedValueOnce(refusal)
  for (const title of ['One', 'Two']) {
    await controller.start(title)
    await stopAndSend()
  }
  expect(controller.pending).toMatchObject([{ authRequired: true }, { authRequired: true }])
  await controller.setSession(null)
  // Without a session nobody's recordings are shown, though their folders stay where they are.
  expect(controller.pending).toEqual([])
  await controller.setSession(mira)
  await expect.poll(() => controller.pending).toEqual([])
  // Two refused tries and two that succeeded.
  expect(upload).toHaveBeenCalledTimes(4)
})

test('signing in sends all that waits for it, also after one that fails or is still being sent', async () => {
  const { controller, engine, upload, stopAndSend } = await pretendRecording()
  const refusal = Object.assign(new Error('Sign in to continue'), { authRequired: true })
  for (const title of ['One', 'Two', 'Three']) {
    upload.mockRejectedValueOnce(refusal)
    await controller.start(title)
    await stopAndSend()
  }
  const uploading = hold(engine, 'complete')
  await controller.start('Four')
  await controller.stop()
  // The same user signing in again counts as a new session and asks for all that waits. It comes
  // while 'Four' is still held, so the three others must follow that upload.
  await controller.setSession(mira)
  // These answers go to the next two uploads: the first arrives, the second fails for a reason no
  // session can mend. Only that one may stay pending, so the two after it must have been sent in
  // spite of the failure.
  upload.mockResolvedValueOnce().mockRejectedValueOnce(new Error('Invalid recording timing'))
  uploading.resolve()
  await expect.poll(() => controller.pending).toMatchObject([{ error: 'Invalid recording timing' }])
})

test('whoever signs out and straight back in while that is being sent has the rest sent, too', async () => {
  const { controller, folders, upload, stopAndSend } = await pretendRecording()
  const refusal = Object.assign(new Error('Sign in to continue'), { authRequired: true })
  for (const title of ['One', 'Two']) {
    upload.mockRejectedValueOnce(refusal)
    await controller.start(title)
    await stopAndSend()
  }
  const { pending } = folders
  // The looks at the folders are staged one by one: the first passes unchanged, the second has the
  // user sign out and in again before it answers, and the third is held back until the sending is
  // over.
  vi.spyOn(folders, 'pending')
    .mockImplementationOnce(pending)
    .mockImplementationOnce((owner) => {
      void controller.setSession(null)
      void controller.setSession(mira)
      return pending(owner)
    })
    // The new session's look at the folders ends after the one that follows the first upload.
    .mockImplementationOnce(async (owner) => {
      await controller.whenSent()
      return pending(owner)
    })
  await controller.setSession(mira)
  // Two refused tries and then one for each recording: the change of session in between loses
  // neither.
  await expect.poll(() => upload).toHaveBeenCalledTimes(4)
})

test('an outage while they are sent leaves the others waiting for the next session', async () => {
  const { controller, upload, stopAndSend } = await pretendRecording()
  const refusal = Object.assign(new Error('Sign in to continue'), { authRequired: true })
  for (const title of ['One', 'Two']) {
    upload.mockRejectedValueOnce(refusal)
    await controller.start(title)
    await stopAndSend()
  }
  // Of the two that wait for a session, the first to be tried now meets an outage. There is no
  // point in trying the other, so that one keeps its `authRequired`.
  upload.mockRejectedValueOnce(Object.assign(new Error('Upload interrupted'), { isOutage: true }))
  await controller.setSession(mira)
  // Sorting puts false before true, so the result doesn't depend on which of the two was tried
  // first.
  const states = () => controller.pending.map(({ authRequired }) => authRequired).toSorted()
  await expect.poll(states).toEqual([false, true])
  await controller.whenSent()
  // Two refusals and the outage, but no try for the other recording.
  expect(upload).toHaveBeenCalledTimes(3)
  await controller.setSession(mira)
  // The new session sends only what waited for one. What the outage kept back waits for the
  // service to answer instead.
  await expect.poll(states).toEqual([false])
})

test('what an outage kept back is sent by itself also when the app was started anew meanwhile', async () => {
  const before = await pretendRecording()
  before.upload.mockRejectedValueOnce(Object.assign(new Error('Upload interrupted'), { isOutage: true }))
  await before.controller.start()
  await before.stopAndSend()
  await before.controller.shutdown()

  // The same root gives the new controller the folders of the one before, as after a restart. The
  // upload mock is a new one, so its count begins at zero.
  const { controller, upload } = await pretendRecording({ root: before.root })
  // Finding the recording doesn't send it. That takes the sign that the service answers.
  expect([controller.pending.length, upload.mock.calls.length]).toEqual([1, 0])
  controller.serviceAnswers()
  await expect.poll(() => controller.pending).toEqual([])
  expect(upload).toHaveBeenCalledTimes(1)
})

test('what waited for its owner is sent when they are back, also when another look for it takes longer', async () => {
  const { controller, folders, upload } = await pretendRecording()
  await controller.start()
  await controller.setSession(null)
  const { pending } = folders
  const next = Promise.withResolvers<void>()
  const look = vi.spyOn(folders, 'pending').mockImplementationOnce(pending)
  // The second look for waiting recordings is held back, so that the first ends while the second
  // is still running.
  look.mockImplementationOnce((owner) => next.promise.then(() => pending(owner)))
  const isBack = controller.setSession(mira)
  controller.serviceAnswers()
  // Releases the second look only once the first has its result. The recording must be sent
  // although another look had begun before that result came.
  await expect.poll(() => look.mock.settledResults[0]?.type).toBe('fulfilled')
  next.resolve()
  await isBack
  await expect.poll(() => upload.mock.calls.length).toBe(1)
})

test('an outage is outlasted, is told once, and one recording that the service never takes holds up no other', async () => {
  const { controller, upload, stopAndSend, clock } = await pretendRecording()
  const outage = Object.assign(new Error('Upload interrupted'), { isOutage: true })
  let isOver = false
  let refused = ''
  upload.mockImplementation(async (folder) => {
    // The first folder that is ever uploaded, that of 'One', becomes the one the service never
    // takes, even when the outage is over.
    refused ||= folder
    if (!isOver || folder === refused) throw outage
  })
  for (const title of ['One', 'Two']) {
    await controller.start(title)
    await stopAndSend()
  }
  // `failureAt` is compared along with the title, because a further failure in the same outage
  // must not count as a new one.
  const waiting = () => controller.pending.map(({ title, failureAt }) => [title, failureAt]).toSorted()
  const before = waiting()
  // Each round lets five minutes pass before the service answers, and then waits until the tries
  // it caused have ended.
  async function answer(times: number) {
    for (let time = 0; time < times; time += 1) {
      clock.pass(5 * 60_000)
      controller.serviceAnswers()
      await controller.whenSent()
    }
  }
  // Twenty minutes of failed tries, and yet both recordings still bear the time of their first
  // failure.
  await answer(4)
  expect(waiting()).toEqual(before)
  isOver = true
  await answer(3)
  // Sorted by title, the first entry is 'One', still with its old time. 'Two' has been sent
  // although 'One' was refused in between.
  expect(waiting()).toEqual(before.slice(0, 1))
})

test('what was thrown away in an outage is deleted on the service as soon as that answers', async () => {
  const { controller, forget, kept } = await pretendRecording()
  forget.mockRejectedValue(new Error('No network'))
  await controller.start()
  await controller.discard()
  await expect.poll(() => forget.mock.settledResults[0]?.type).toBe('rejected')
  // The folder outlives the discard, as the service still has to be told. Deleting it now would
  // leave nothing to try again from.
  expect(await kept()).toHaveLength(1)
  forget.mockResolvedValue()
  controller.serviceAnswers()
  await expect.poll(kept).toEqual([])
})

test('a pending recording is sent again by hand, and beside the next one', async () => {
  const { controller, upload, stopAndSend } = await pretendRecording()
  upload.mockRejectedValueOnce(new Error('Upload interrupted')).mockRejectedValueOnce(new Error('Still out'))
  await controller.start('Failed')
  await stopAndSend()
  const [{ id } = { id: '' }] = controller.pending
  await controller.start('Next')
  await expect(controller.retry(id)).rejects.toThrow('Still out')
  // The retry's error replaces that of the first upload in the list.
  expect(controller.pending).toMatchObject([{ id, error: 'Still out' }])
  const retried = controller.retry(id)
  // Set as soon as `retry` is called, before anything is awaited, so that the user sees at once
  // which one is being sent.
  expect(controller.retryingId).toBe(id)
  await retried
  expect(controller).toMatchObject({ phase: 'recording', pending: [], retryingId: null })
})

test('a recording that is to be sent again while another begins or is sent follows it', async () => {
  const { controller, engine, upload, stopAndSend } = await pretendRecording()
  upload.mockRejectedValueOnce(new Error('Upload interrupted')).mockRejectedValueOnce(new Error('Still out'))
  for (const title of ['One', 'Two']) {
    await controller.start(title)
    await stopAndSend()
  }
  const [one = '', two = ''] = controller.pending.map(({ id }) => id)
  const starting = hold(engine, 'start')
  void controller.start('Three')
  // Neither retry is turned away because the engine is still starting or the other is being sent.
  // Each waits for its turn, and both succeed, as the two failures are used up.
  const retries = [controller.retry(one), controller.retry(two)]
  starting.resolve()
  await Promise.all(retries)
  expect(controller).toMatchObject({ phase: 'recording', pending: [] })
})

test('what goes wrong with a user’s recording is not said to the next one', async () => {
  const { controller, engine, upload } = await pretendRecording()
  upload.mockRejectedValue(new Error('Upload interrupted'))
  await controller.start()
  await controller.stop()
  await controller.whenSent()
  expect(controller.error).toBe('Upload interrupted')

  const uploading = hold(engine, 'complete')
  await controller.start()
  await controller.stop()
  // The owner changes while the upload is held. What comes of it belongs to mira, so nothing of it
  // may show up in ben's session.
  await controller.setSession(ben)
  uploading.resolve()
  await controller.whenSent()
  expect(controller.error).toBe('')
})

test('what went wrong is said until the recording has arrived', async () => {
  const { controller, upload } = await pretendRecording()
  upload.mockRejectedValueOnce(new Error('Upload interrupted')).mockRejectedValueOnce(new Error('Still out'))
  await controller.start()
  await controller.stop()
  await controller.whenSent()
  const [{ id } = { id: '' }] = controller.pending
  await expect(controller.retry(id)).rejects.toThrow()
  // Still the first failure, not 'Still out': the retry's own error goes to whoever called it.
  // Only an upload that arrives clears the message.
  expect(controller.error).toBe('Upload interrupted')
  await controller.retry(id)
  expect(controller.error).toBe('')
})

// Each row gives the service's answer, the state of the folder afterwards and what is still
// pending. With 'complete' the service already has the whole recording, so it counts as uploaded
// and its files stay.
test.each([
  ['removed', ['gone', []]],
  ['complete', ['uploaded', []]],
  [new Error('The service is out'), ['kept', [{ title: 'Failed' }]]],
] as const)('removing a pending recording, when the service says: %s', async (answer, [folder, pending]) => {
  const { controller, upload, root, removeRemote, stopAndSend } = await pretendRecording()
  upload.mockRejectedValueOnce(new Error('Upload interrupted'))
  await controller.start('Failed')
  await stopAndSend()
  const [{ id } = { id: '' }] = controller.pending
  if (answer instanceof Error) removeRemote.mockRejectedValue(answer)
  else removeRemote.mockResolvedValue(answer)
  const removal = controller.remove(id)
  if (answer instanceof Error) await expect(removal).rejects.toThrow(answer.message)
  else await removal
  expect(removeRemote).toHaveBeenCalledWith(id, mira.token)
  const has = (name: string) =>
    access(join(root, id, name)).then(
      () => true,
      () => false,
    )
  // The pair says whether the audio and the mark of a finished upload exist. After an error the
  // audio is there without the mark, which keeps the recording pending.
  expect([await has('system.m4a'), await has('uploaded.json')]).toEqual(
    { gone: [false, false], uploaded: [true, true], kept: [true, false] }[folder],
  )
  // Has the list made anew, so that it must agree with the folders and not just with what the
  // removal left in memory.
  await controller.refresh()
  expect(controller.pending).toMatchObject(pending)
})

test('a recording whose folder was deleted by hand is unavailable, and listed no longer', async () => {
  const { controller, upload, root, stopAndSend } = await pretendRecording()
  upload.mockRejectedValueOnce(new Error('Upload interrupted'))
  await controller.start()
  await stopAndSend()
  const [{ id } = { id: '' }] = controller.pending
  // Deleted without the controller's knowledge, so its list still names the recording. The failed
  // removal is what corrects that.
  await rm(join(root, id), { recursive: true })
  await expect(controller.remove(id)).rejects.toThrow('Pending recording unavailable.')
  expect(controller.pending).toEqual([])
})

test('what could not be removed is never sent, and goes as soon as its owner is back', async () => {
  const { controller, upload, removeRemote, kept, stopAndSend } = await pretendRecording()
  upload.mockRejectedValueOnce(Object.assign(new Error('Sign in to continue'), { authRequired: true }))
  await controller.start('Failed')
  await stopAndSend()
  const [{ id } = { id: '' }] = controller.pending
  removeRemote.mockRejectedValue(new Error('Could not remove recording. Please try again.'))
  await expect(controller.remove(id)).rejects.toThrow('Could not remove recording. Please try again.')
  // The failed removal is remembered, so this retry uploads nothing. It doesn't reject either.
  await controller.retry(id)
  // The sign-in tries the removal once more. The service still refuses, so the recording stays
  // listed as unwanted.
  await controller.setSession(mira)
  expect(controller.pending).toMatchObject([{ id, isUnwanted: true }])
  removeRemote.mockResolvedValue('removed')
  await controller.setSession(mira)
  await expect.poll(kept).toEqual([])
  // The only upload is the one refused at the start, before the recording was thrown away.
  expect(upload).toHaveBeenCalledTimes(1)
})

test('of several that could not be removed, a try for one begins none for the others', async () => {
  const { controller, upload, removeRemote, stopAndSend } = await pretendRecording()
  upload.mockRejectedValue(new Error('Upload interrupted'))
  for (const title of ['One', 'Other']) {
    await controller.start(title)
    await stopAndSend()
  }
  const [one = '', other = ''] = controller.pending.map(({ id }) => id)
  removeRemote.mockRejectedValue(new Error('No connection'))
  // What is just being tried by itself would be unavailable.
  for (const id of [one, other, one]) await expect(controller.remove(id)).rejects.toThrow('No connection')
  // Three calls of `remove` and three to the service. Had each also tried the others that wait to
  // be removed, there would be more.
  expect(removeRemote).toHaveBeenCalledTimes(3)
})

test('the app ends only when a running upload has', async () => {
  const { controller, engine, kept, root } = await pretendRecording()
  const uploading = hold(engine, 'complete')
  await controller.start()
  void controller.stop()
  let hasEnded = false
  const ended = controller.shutdown().then(() => {
    hasEnded = true
  })
  await expect.poll(() => controller.phase).toBe('uploading')
  // The phase shows that the upload has begun, and it can't end while the engine is held. So the
  // shutdown must still be waiting.
  expect(hasEnded).toBe(false)
  uploading.resolve()
  await ended
  const [id = ''] = await kept()
  // Read without polling: the mark of the finished upload has to be on the disk before `shutdown`
  // resolves.
  expect(JSON.parse(await readFile(join(root, id, 'uploaded.json'), 'utf8'))).toMatchObject({ id })
})
