import type { CaptureDefaults, CaptureMicrophone } from '#bridge/contract.ts'
import type { StateFile } from '../../state-file.ts'
import { t } from '../../texts.ts'

type Choice = Pick<CaptureDefaults, 'microphone' | 'microphoneName' | 'video'>

/** With what the user wants meetings to be recorded, unless they say otherwise at the time. */
export function createCaptureDefaults({
  file,
  listMicrophones,
}: {
  file: StateFile
  listMicrophones: () => Promise<CaptureMicrophone[]>
}) {
  let choice: Choice = { microphone: '', microphoneName: '', video: 'automatic' }
  let loading: Promise<void> | undefined

  /** Reads the file once; a failure is told, and the next call tries again. */
  function load() {
    loading ??= read().catch((error) => {
      loading = undefined
      throw error
    })
    return loading
  }

  async function read() {
    const stored = (await file.read()) as { captureDefaults?: Partial<Choice> } | null | undefined
    const { microphone, microphoneName, video } = stored?.captureDefaults ?? {}
    choice = {
      microphone: String(microphone || ''),
      microphoneName: String(microphoneName || ''),
      video: video === 'manual' ? 'manual' : 'automatic',
    }
  }

  /** The choice after the patch, or a refusal in words. */
  function patched(patch: unknown, microphones: readonly CaptureMicrophone[]): Choice {
    if (typeof patch !== 'object' || patch === null) throw new Error(t('Invalid capture preferences'))
    const { microphone = choice.microphone, video = choice.video } = patch as Partial<Choice>
    if (video !== 'automatic' && video !== 'manual') throw new Error(t('Invalid video default'))
    if (!('microphone' in patch)) return { ...choice, video }
    const chosen = microphones.find(({ id }) => id === microphone)
    if (microphone !== '' && !chosen) throw new Error(t('Microphone unavailable'))
    return { microphone, microphoneName: chosen?.name ?? '', video }
  }

  return {
    load,
    /** Both are empty for the system's own. */
    microphone: () => ({ id: choice.microphone, name: choice.microphoneName }),
    /** The window that shows a call may be filmed without being asked for. */
    automaticVideoEnabled: () => choice.video === 'automatic',
    /** Changes the choice when there is a patch. One that is refused changes nothing. */
    async captureDefaults(patch?: unknown): Promise<CaptureDefaults> {
      await load()
      const microphones = await listMicrophones()
      if (patch !== undefined) {
        const next = patched(patch, microphones)
        await file.write({ captureDefaults: next })
        choice = next
      }
      return { ...choice, microphones }
    },
  }
}

/** What recording reads of it, without waiting. */
export type CaptureChoices = Pick<
  ReturnType<typeof createCaptureDefaults>,
  'microphone' | 'automaticVideoEnabled'
>
