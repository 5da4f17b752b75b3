import { useRef, useState } from 'react'
import { useApi } from '#renderer/data/account.ts'
import { ApiRequestError } from '#renderer/data/client.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { MeetingEditor } from '#renderer/kit/editors/meeting-editor.tsx'
import { mergeText } from '#renderer/kit/editors/merge-text.ts'
import { readFile } from './file-addresses.ts'

/** A markdown file that can be edited where it is read. What its bot writes into it meanwhile stays. */
export function MarkdownFile({ path, text }: { path: string; text: string }) {
  useLocale()
  // What was typed last is saved when the file closes, perhaps because somebody else has signed in.
  const api = useApi()
  const [value, setValue] = useState(text)
  /** What the service made of a text that was typed: the next one replaces that. */
  const kept = useRef({ typed: text, stored: text })

  async function save(typed: string, replaced: string, tries = 5): Promise<void> {
    const expected = kept.current.typed === replaced ? kept.current.stored : replaced
    const wanted = expected === replaced ? typed : merge(typed, replaced, expected)
    const change = { path, content: wanted, expected_content: expected }
    try {
      await api('/files/content', 'PATCH', change, { timeoutMs: 30_000 })
    } catch (error) {
      if (!(error instanceof ApiRequestError && error.status === 409)) throw error
      const stored = new TextDecoder().decode(await readFile(path))
      // It may have arrived all the same.
      if (stored !== wanted) {
        kept.current = { typed: replaced, stored }
        if (tries > 1) return save(typed, replaced, tries - 1)
        throw error
      }
    }
    kept.current = { typed, stored: wanted }
    setValue(wanted)
  }

  return (
    <MeetingEditor
      draftKey={`file:${path}`}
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
