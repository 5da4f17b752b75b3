import { useState } from 'react'
import { useApi } from '#renderer/data/account.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { MeetingEditor } from '#renderer/kit/editors/meeting-editor.tsx'

/** A markdown file that can be edited where it is read. The service refuses to overwrite what changed meanwhile. */
export function MarkdownFile({ path, text }: { path: string; text: string }) {
  useLocale()
  // What was typed last is saved when the file closes, perhaps because somebody else has signed in.
  const api = useApi()
  const [value, setValue] = useState(text)

  async function save(content: string, previous: string) {
    const change = { path, content, expected_content: previous }
    await api('/files/content', 'PATCH', change, { timeoutMs: 30_000 })
    setValue(content)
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
