import { useState } from 'react'
import { isFinalRefusal, statusOf } from '#common/answer-error.ts'
import { useApi } from '#renderer/data/account.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { lateError, timeLimits, within } from '#renderer/data/time-limits.ts'
import { isSentAgain } from '#renderer/kit/editors/inline-drafts.ts'
import { MeetingEditor } from '#renderer/kit/editors/meeting-editor.tsx'
import { mergeText } from '#renderer/kit/editors/merge-text.ts'
import { createSharedTexts } from '#renderer/kit/editors/shared-texts.ts'
import { readFile } from './file-addresses.ts'

/** A markdown file that can be edited where it is read. What its bot writes into it meanwhile stays. */
export function MarkdownFile({ path, text }: { path: string; text: string }) {
  useLocale()
  // What was typed last is saved when the file closes, perhaps because somebody else has signed in.
  const api = useApi()
  const [value, setValue] = useState(text)
  const [texts] = useState(createSharedTexts)
  const draftKey = `file:${path}`

  async function save(typed: string, replaced: string) {
    const stored = await texts.save(path, typed, replaced, {
      async write(content, expected_content) {
        await api('/files/content', 'PATCH', { path, content, expected_content }, { timeoutMs: 30_000 })
        return content
      },
      // Also when only the answer is lost, as to a page that is loaded anew: what arrived would pass for others' words.
      async read(error) {
        try {
          const bytes = await within(timeLimits.read, readFile(path, undefined, api))
          return new TextDecoder().decode(bytes)
        } catch (failure) {
          // Told of the refusal alone, its user would have to save again what an outage holds up.
          if (statusOf(error) === 409) throw isFinalRefusal(failure) ? failure : lateError(failure)
          return undefined
        }
      },
      merge,
      isRepeated: isSentAgain(draftKey),
    })
    setValue(stored)
  }

  return (
    <MeetingEditor
      draftKey={draftKey}
      value={value}
      label={t('Markdown document')}
      toolbar="fixed"
      placeholder={t('Start writing…')}
      maxLength={1_000_000}
      save={save}
    />
  )
}

/** The editor drops the line break that ends a file: to the merge it would be a change of the last paragraph. */
function merge(mine: string, original: string, theirs: string) {
  return mergeText(mine.trimEnd(), original.trimEnd(), theirs.trimEnd())
}
