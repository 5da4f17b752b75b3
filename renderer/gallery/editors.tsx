/*
 * Shows the text editors with sample content: short fields, formatted notes, a document with a
 * fixed toolbar, a long transcript and drafts that aren't saved. Notes keep what is written in
 * local state, whereas the short fields accept a save without storing it. Drafts are addressed by
 * key, so each editor needs a key of its own, and the saving screen fills its drafts under the
 * keys its editors then use.
 */
import { CalendarPlus } from 'lucide-react'
import { type ComponentProps, type ReactElement, useState } from 'react'
import { getLocale, t } from '#renderer/data/texts.ts'
import { openDraft, publish } from '#renderer/kit/editors/inline-drafts.ts'
import { InlineText } from '#renderer/kit/editors/inline-text.tsx'
import { MeetingEditor } from '#renderer/kit/editors/meeting-editor.tsx'
import './editors.css'

/**
 * Resolves without keeping the text, so the `value` of the field stays what it was.
 */
const accept = async () => {}

/**
 * Covers headings, nested lists, tasks, a quote, a table, code and a rule. Backticks are escaped
 * because the text itself stands in a template literal.
 */
const notes = `# Weekly design review

We looked at the new sign-in and agreed to ship it **on Friday**. Mira will watch the first hour; the numbers are on [the dashboard](https://example.com/numbers).

## Decisions

- The code field accepts pasted codes with blanks
- Resending waits *30 seconds*, and says so
  - Shorter on the desktop app
  - Same text in every language

### Next steps

- [x] Jonas sends the final icons
- [ ] Aiko tests the screen reader on both systems
- [ ] Priya asks legal about the footer
  - [ ] Find last year’s wording

> “It should feel like opening a notebook, not like filling in a form.”

## Numbers

| Step | Before | After |
| --- | --- | --- |
| Address typed | 92 % | 96 % |
| Code accepted | 71 % | 88 % |

1. Measure again on Monday
2. Compare with \`sign_in_completed\`

\`\`\`
resend.after(30, 'seconds')
\`\`\`

---

Next review: Thursday at ten.
`

/**
 * The number makes every text different, which the transcript relies on for its keys and draft
 * keys.
 */
const segments = Array.from(
  { length: 600 },
  (_, index) =>
    `Segment ${index + 1}. We could move the review to Thursday, so that everybody has read the notes by then.`,
)

/** Notes of a record that takes whatever is written. */
function Notes({ value: first, ...props }: Omit<ComponentProps<typeof MeetingEditor>, 'save'>) {
  // Only the first `value` counts; after that, saving replaces it and the editor gets the new text
  // back.
  const [value, setValue] = useState(first)
  return <MeetingEditor {...props} value={value} save={async (text) => setValue(text)} />
}

/** Drafts whose last save failed, or that still wait for one. */
function SavingScreen() {
  // Runs in the initialiser, so the drafts exist before the editors below render with the same
  // keys. All three editors have an empty `value`, so the text they show can only come from the
  // drafts.
  const [keys] = useState(() => {
    const text = 'We could move the review to Thursday, so that everybody has read the notes by then.'
    publish(openDraft('gallery:failed', ''), { text, error: 'No connection.' })
    publish(openDraft('gallery:failed-title', ''), { text: 'Design review', error: 'No connection.' })
    // Without an error: a draft that is merely waiting, unlike the two above.
    publish(openDraft('gallery:unsaved', ''), { text })
    return { failed: 'gallery:failed', title: 'gallery:failed-title', unsaved: 'gallery:unsaved' }
  })
  return (
    <main className="editors-page">
      <InlineText draftKey={keys.title} value="" label="Title" className="title" save={accept} />
      <Notes draftKey={keys.failed} value="" label="Failed notes" compact />
      <Notes draftKey={keys.unsaved} value="" label="Unsaved notes" compact />
    </main>
  )
}

function EditorsScreen() {
  // A plain date is read as midnight UTC and has to be formatted in UTC too; west of it, local
  // time would turn 31 March into 30 March. The second date is empty and falls back to its
  // placeholder.
  return (
    <main className="editors-page">
      <InlineText
        draftKey="gallery:title"
        value="Weekly design review"
        label="Title"
        className="title"
        save={accept}
      />
      <InlineText
        draftKey="gallery:due"
        value="2026-03-31"
        label={t('Due date')}
        type="date"
        displayValue={(date) =>
          new Date(date).toLocaleDateString(getLocale(), { dateStyle: 'medium', timeZone: 'UTC' })
        }
        save={accept}
      />
      <InlineText
        draftKey="gallery:no-due"
        value=""
        label="Other due date"
        type="date"
        displayValue={(date) => date}
        placeholder={t('Undated')}
        placeholderIcon={<CalendarPlus size={14} aria-hidden />}
        save={accept}
      />
      <Notes draftKey="gallery:notes" value={notes} label={t('Meeting notes')} />
      <Notes draftKey="gallery:empty" value="" label="Empty notes" compact />
    </main>
  )
}

/**
 * Starts from the same text as the notes screen but under another draft key, so the two don't
 * share their edits.
 */
function DocumentScreen() {
  return (
    <main className="editors-page">
      <Notes draftKey="gallery:document" value={notes} label={t('Markdown document')} toolbar="fixed" />
    </main>
  )
}

/**
 * Mounts 600 editors at once. Twelve characters are enough to tell the labels apart: "Segment
 * 600." just fits, and "Segment 1. W" still holds the full number.
 */
function TranscriptScreen() {
  return (
    <main className="editors-page">
      {segments.map((text) => (
        <Notes
          key={text}
          draftKey={`gallery:${text}`}
          value={text}
          label={text.slice(0, 12)}
          plainText
          compact
        />
      ))}
    </main>
  )
}

export const editorScreens: Record<string, ReactElement> = {
  notes: <EditorsScreen />,
  document: <DocumentScreen />,
  saving: <SavingScreen />,
  transcript: <TranscriptScreen />,
}
