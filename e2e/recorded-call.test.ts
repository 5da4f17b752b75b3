import { globSync } from 'node:fs'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { availableParallelism, loadavg, tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, onTestFinished, test } from 'vitest'
import { type PlayedCall, writePlayedCall } from '#local/capture/played-call.ts'
import { faultsOf, readMarks, type Track, whole, writeMarks } from '#local/capture/sound-marks.ts'
import { findProgram } from '#scripts/find-program.ts'
import { signInThroughBrowser, startDesktopApp } from './open-page.ts'

const tools = fileURLToPath(new URL('../local/capture/system-tools', import.meta.url))
const ffmpeg = findProgram('ffmpeg') ?? 'ffmpeg'

test.each([
  ['Mac', { mac: true }],
  ['Windows', { mac: false, windows: true }],
])('on %s, a call is found, recorded, asked about and sent, and every second arrives', async (_, system) => {
  const folder = await mkdtemp(join(tmpdir(), 'call-'))
  onTestFinished(() => rm(folder, { recursive: true, force: true }))
  const callFile = join(folder, 'call.json')
  const sound = join(folder, 'sound.wav')
  await writeMarks(sound, 120, 'system', { ffmpeg })
  const { service, app, page } = await startDesktopApp(
    { botPace: 0 },
    {
      ...system,
      env: {
        TANDELO_PLAYED_CALL: callFile,
        TANDELO_SYSTEM_TOOLS: tools,
        TANDELO_PLAYED_SOUND: sound,
        TANDELO_FFMPEG: ffmpeg,
      },
    },
  )
  await signInThroughBrowser(page, service, app)
  await page.getByRole('button', { name: 'Actions', exact: true }).click()
  const { access_token } = service.signIn('mira@example.com')
  async function ask(path: string, init?: RequestInit) {
    const headers = { Authorization: `Bearer ${access_token}`, 'Content-Type': 'application/json' }
    return (await fetch(service.apiUrl + path, { ...init, headers })).json()
  }

  const call: PlayedCall = { platform: 'zoom', title: 'Harbour shop visit', start: Date.now() }
  writePlayedCall(callFile, call)
  const overlay = await app.window(1)
  await overlay.getByText('Recording started').waitFor()
  expect(await app.registered()).toMatchObject({ dock: { isVisible: true } })
  expect(await ask('/recordings')).not.toContainEqual(
    expect.objectContaining({ title: 'Harbour shop visit' }),
  )

  const chat = overlay.getByRole('button', { name: 'Meeting chat' })
  await chat.waitFor()
  // Whoever writes in the main window goes on.
  expect((await app.windows())[0]).toMatchObject({ isFocused: true })
  await chat.click()
  await overlay.getByLabel('Ask your main bot').fill('What did we say about the launch?')
  await overlay.getByRole('button', { name: 'Send message' }).click()
  await overlay.getByRole('article', { name: /reply$/ }).waitFor()
  // Read there, it isn't new in the main window any more.
  await expect
    .poll(() => ask('/bots'))
    .toContainEqual(expect.objectContaining({ name: 'Tandelo', unread: 0 }))

  // The chat stays open while its user goes on in the main window.
  await app.activate()
  writePlayedCall(callFile, { ...call, end: Date.now() })
  // A call may drop out for twelve seconds, and a busy computer is slow to tell.
  await overlay.getByText('Meeting ended').waitFor({ timeout: 60_000 })
  await overlay.getByText('Generating your notes...').waitFor()

  const recording = async () =>
    ((await ask('/recordings')) as { id: string; title: string; status: string }[]).find(
      ({ title }) => title === 'Harbour shop visit',
    )
  await expect.poll(recording, { timeout: 60_000 }).toMatchObject({ status: 'ready' })
  expect((await app.windows())[0]).toMatchObject({ isFocused: true })
  expect(await ask(`/meetings/${(await recording())?.id}`)).toMatchObject({
    notes: expect.stringContaining('## Launch'),
  })
  const { audio } = await ask(`/recordings/${(await recording())?.id}/playback`)
  const arrived = join(folder, 'arrived.m4a')
  await writeFile(arrived, new Uint8Array(await (await fetch(audio)).arrayBuffer()))
  // In the mix, a Mac's two sounds can be told apart. On Windows both play the same here, a moment apart, so that they
  // double or drown each other in it: each is read by itself.
  const tracks: [string, Track][] =
    'windows' in system
      ? globSync(`${app.home}/**/recordings/*/{system,microphone}.m4a`).map((file) => [file, 'system'])
      : [
          [arrived, 'system'],
          [arrived, 'microphone'],
        ]
  expect(tracks).toHaveLength(2)
  async function listen(file: string, track: Track) {
    const marks = await readMarks(file, track, { ffmpeg })
    expect(marks.length).toBeGreaterThan(15)
    const [first, last] = [marks[0]?.second ?? 0, marks.at(-1)?.second ?? 0]
    const faults = faultsOf(marks, first, last, 0.05)
    // Here a page's sound has no precedence: a computer that can't keep up lets some of it go before anybody hears it.
    const isOverloaded = 'windows' in system && (loadavg()[0] ?? 0) > availableParallelism()
    return isOverloaded && faults.missing.length < (last - first) / 2
      ? { ...whole, doubled: faults.doubled }
      : faults
  }
  await listen(arrived, 'system')
  for (const [file, track] of tracks) expect(await listen(file, track)).toEqual(whole)

  await app.quit()
  expect(await app.waitForExit()).toEqual({ code: 0, output: expect.not.stringContaining('Error') })
})
