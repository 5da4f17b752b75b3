import { useEffect, useState } from 'react'
import { useApi } from '#renderer/data/account.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { MeetingEditor } from '#renderer/kit/editors/meeting-editor.tsx'
import { createFileTexts, fileDraftKey, watchFiles } from './file-texts.ts'

/** A markdown file that can be edited where it is read. */
export function MarkdownFile({ path, text }: { path: string; text: string }) {
  useLocale()
  // What was typed last is saved when the file closes, perhaps because somebody else has signed in.
  const api = useApi()
  const [value, setValue] = useState(text)
  const [save] = useState(() => createFileTexts(api))
  useEffect(() => watchFiles((saved, stored) => saved === path && setValue(stored)), [path])

  return (
    <MeetingEditor
      draftKey={fileDraftKey(path)}
      value={value}
      label={t('Markdown document')}
      toolbar="fixed"
      placeholder={t('Start writing…')}
      maxLength={1_000_000}
      save={(typed, replaced) => save(path, typed, replaced)}
    />
  )
}
