import type { FormEvent, Ref } from 'react'
import { t } from '#renderer/data/texts.ts'

type AvatarPromptProps = {
  ref: Ref<HTMLFormElement>
  prompt: string
  busy: boolean
  autoFocus?: boolean
  onPrompt: (text: string) => void
  onGenerate: () => void
}

/** Where the user describes the picture that the bot is to make of itself. */
export function AvatarPrompt({ ref, prompt, busy, autoFocus, onPrompt, onGenerate }: AvatarPromptProps) {
  function submit(event: FormEvent) {
    event.preventDefault()
    onGenerate()
  }
  return (
    <form ref={ref} className="avatar-prompt" onSubmit={submit}>
      <textarea
        className="text-input"
        rows={3}
        aria-label={t('Describe your avatar')}
        placeholder={t('Describe your avatar…')}
        maxLength={4000}
        disabled={busy}
        // biome-ignore lint/a11y/noAutofocus: the user has just opened this to write.
        autoFocus={autoFocus}
        value={prompt}
        onChange={({ currentTarget }) => onPrompt(currentTarget.value)}
      />
      <button type="submit" className="button primary" disabled={busy || !prompt.trim()}>
        {busy ? t('Sending…') : t('Generate')}
      </button>
    </form>
  )
}
