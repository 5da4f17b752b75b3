/*
 * Drives a recorder through forty random acts per seed, with pretended engine, disk and service
 * that dawdle or fail, and checks what must hold in the end. The wrapped folder functions note
 * which recordings were thrown away, and the wrapped upload notes what reached the service in
 * spite of that. Everything random comes from one dice function, so a seed fixes the draws. The
 * wrappers have to be in place before the first act, for the acts run against them.
 */
import { basename } from 'node:path'
import { expect, test } from 'vitest'
import { ben, mira, pretendRecording } from './pretended-recording.test-support.ts'

/** The same numbers from 0 to 1 for the same seed. */
function createDice(seed: number) {
  // Masking keeps the low 31 bits, so the state never turns negative. Seed 7919 gives 626273788
  // first, which is about 0.29.
  let state = seed
  return () => {
    state = (state * 1_103_515_245 + 12_345) & 0x7fffffff
    return state / 0x7fffffff
  }
}

async function letOthersRun(times: number) {
  // Each turn of the event loop lets waiting promise callbacks run, so other acts can get in
  // between.
  for (let time = 0; time < times; time += 1) await new Promise(setImmediate)
}

/** People, the engine, the account and the service act in any order, and each step takes its time or fails. */
async function recordAtRandom(seed: number) {
  const dice = createDice(seed)
  const { controller, engine, folders, upload, removeRemote } = await pretendRecording()
  const discarded = new Set<string>()
  const discardedBefore = new Set<string>()
  const arrived: string[] = []
  const sentInSpite: string[] = []
  const history: string[] = []
  const linger = () => letOthersRun(Math.floor(dice() * 4))

  // What is thrown away while it is being sent is deleted at the service afterwards.
  const { upload: send } = folders
  folders.upload = (recording, complete) => {
    // Judged at the moment the send is asked for. A recording thrown away later, in the middle of
    // its upload, may still arrive and isn't counted as a breach.
    if (discarded.has(recording.id)) discardedBefore.add(recording.id)
    return send(recording, complete)
  }
  upload.mockImplementation(async (folder) => {
    // Noted before the delay and the dice, so that an attempt which then fails counts too.
    if (discardedBefore.has(basename(folder))) sentInSpite.push(basename(folder))
    await linger()
    if (dice() < 0.3)
      throw Object.assign(new Error('No network'), { [dice() < 0.5 ? 'authRequired' : 'isOutage']: true })
    // Reached only when the attempt succeeds, so a retry after a failure is no duplicate.
    arrived.push(basename(folder))
  })
  removeRemote.mockImplementation(async () => {
    await linger()
    if (dice() < 0.3) throw new Error('No network')
    return 'removed'
  })
  for (const step of ['start', 'stop', 'pause', 'resume'] as const) {
    const real = engine[step] as (...args: unknown[]) => Promise<void>
    const falter = async (...args: unknown[]) => {
      await linger()
      // Thrown before the real step, so the pretended engine hasn't done it when the caller hears
      // of the failure.
      if (dice() < 0.1) throw new Error(`The engine fails to ${step}`)
      await real(...args)
    }
    Object.assign(engine, { [step]: falter })
  }
  const { cancel, confirmCountdown } = folders
  folders.confirmCountdown = async (id) => {
    await linger()
    if (dice() < 0.1) throw new Error('The disk fails')
    await confirmCountdown(id)
  }
  for (const step of ['discard', 'unwanted'] as const) {
    const real = folders[step]
    folders[step] = async (id) => {
      await real(id)
      // Added only once the real call has succeeded: a send that began before the mark was written
      // breaks no rule.
      discarded.add(id)
    }
  }
  folders.cancel = (id, ...how) => {
    discarded.add(id)
    return cancel(id, ...how)
  }

  const oldest = () => controller.pending[0]?.id ?? ''
  const acts: Record<string, () => unknown> = {
    // With its twin below, a plain start has two of the sixteen entries and is drawn twice as
    // often as any other act.
    start: () => controller.start(),
    'start again': () => controller.start(),
    'start with a countdown': () => controller.start('Call', 'call', true),
    confirm: () => controller.confirmCountdown(),
    pause: () => controller.pause(),
    resume: () => controller.resume(),
    stop: () => controller.stop(),
    discard: () => controller.discard(),
    'sign out': () => controller.setSession(null),
    'sign in': () => controller.setSession(mira),
    'sign in as another': () => controller.setSession(ben),
    'engine fails': () => controller.interrupted(new Error('The helper is gone')),
    retry: () => controller.retry(oldest()),
    'service answers': () => controller.serviceAnswers(),
    remove: () => controller.remove(oldest()),
    'remove what is being sent': () => controller.remove(controller.sending[0] ?? ''),
  }
  const running: Promise<unknown>[] = []
  for (let act = 0; act < 40; act += 1) {
    // The dice can give exactly 1, which points past the last entry. The fallback then makes this
    // a turn in which nothing is done.
    const [name = '', run] = Object.entries(acts)[Math.floor(dice() * Object.keys(acts).length)] ?? []
    history.push(`${name} (${controller.phase})`)
    // What fails tells its caller, or stands in the controller's error.
    running.push(
      Promise.resolve()
        .then(run)
        .catch(() => {}),
    )
    // Waits a few turns and not for the act itself, so that acts overlap.
    await linger()
  }
  await Promise.all(running)
  // Work that no act waited for gets some turns to go on before the controller is asked whether
  // all is sent.
  await letOthersRun(20)
  await controller.whenSent()
  return { controller, arrived, sentInSpite, history: `Seed ${seed}: ${history.join(', ')}` }
}

test('whatever happens in whichever order, the recorder stays usable and sends each recording once', async () => {
  for (let seed = 1; seed <= 100; seed += 1) {
    // The message shows the multiplied seed: round 3 appears as 23757, and that number goes into
    // `recordAtRandom` as it is to repeat the run.
    const { controller, arrived, sentInSpite, history } = await recordAtRandom(seed * 7_919)
    const { phase, active } = controller
    // Once all has settled, no countdown or upload may be left hanging as the phase.
    expect(['idle', 'recording', 'paused'], history).toContain(phase)
    expect(active === null, history).toBe(phase === 'idle')
    expect(sentInSpite, history).toEqual([])
    // Equal sizes mean that no id arrived twice. A recording that never arrived is allowed, since
    // uploads fail at random.
    expect(new Set(arrived).size, history).toBe(arrived.length)
    await controller.shutdown()
    expect(controller.phase, history).toBe('idle')
  }
})
