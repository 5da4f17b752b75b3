/*
 * Lets the user switch between notes and transcript, and copy or download the one that is shown.
 * The chosen tab belongs to the parent; here it is only reported through onSelect. Once the record
 * is complete, the tools work on the text typed last, read from the same drafts as the editors, so
 * a copy doesn't lag behind what is on screen. Phones get the tabs without the tools.
 */
import { Check, Copy, Download } from 'lucide-react'
import { type KeyboardEvent, useState } from 'react'
import type { Meeting } from '#common/records/meeting.ts'
import { app } from '#renderer/app/app.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t } from '#renderer/data/texts.ts'
import { copyFormatted } from '#renderer/kit/copy-formatted.ts'
import { notesHtml } from '#renderer/kit/editors/notes-markdown.ts'
import { useTypedText } from '#renderer/kit/editors/use-inline-draft.ts'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { draftKey } from './draft-key.ts'
import { downloadTab, type Tab, tabs, tabText } from './tab-content.ts'

type TabsProps = { meeting: Meeting; tab: Tab; isPending: boolean; onSelect: (tab: Tab) => void }

export function MeetingTabs({ meeting, tab, isPending, onSelect }: TabsProps) {
  const isPhone = usePhoneLayout()
  // A pending record lacks its full texts, so the tools take it as it is until it has arrived. The
  // change of component then mounts the tools anew.
  const Tools = isPending ? TabTools : TypedTabTools
  const names = { notes: t('Notes'), transcript: t('Transcript') }

  function onKeyDown(event: KeyboardEvent) {
    if (event.key !== 'ArrowRight' && event.key !== 'ArrowLeft') return
    // Steps past the end back to the start. From notes both arrows lead to the transcript, and
    // from there both lead back.
    const next = tabs[(tabs.indexOf(tab) + 1) % tabs.length] ?? tab
    onSelect(next)
    // The other button is in the document already, and its tabIndex of -1 still allows focus by
    // script, so this needn't wait for the next render.
    document.getElementById(`meeting-tab-${next}`)?.focus()
  }

  // Just the selected tab is reached with the Tab key; the arrows move on from there. The key on
  // the tools drops their copied mark when the tab changes.
  return (
    <div className="meeting-tabs">
      <div role="tablist" aria-label={t('Meeting content')}>
        {tabs.map((key) => (
          <button
            key={key}
            id={`meeting-tab-${key}`}
            type="button"
            role="tab"
            aria-selected={key === tab}
            aria-controls="meeting-panel"
            tabIndex={key === tab ? 0 : -1}
            onClick={() => onSelect(key)}
            onKeyDown={onKeyDown}
          >
            {names[key]}
          </button>
        ))}
      </div>
      {!isPhone && <Tools key={tab} meeting={meeting} tab={tab} name={names[tab]} />}
    </div>
  )
}

type ToolsProps = { meeting: Meeting; tab: Tab; name: string }

/** With what was typed last, which may not be saved yet. */
function TypedTabTools({ meeting, ...others }: ToolsProps) {
  // The saved text is given as the value to go by besides the draft. Both hooks run whichever tab
  // is shown, as hooks mustn't depend on a condition.
  const notes = useTypedText(draftKey(meeting, 'notes'), meeting.notes ?? '')
  const transcript = useTypedText(draftKey(meeting, 'transcript'), meeting.transcript ?? '')
  return <TabTools meeting={{ ...meeting, notes, transcript }} {...others} />
}

function TabTools({ meeting, tab, name }: ToolsProps) {
  // Holds the copied text itself and not a flag. After copying "A", typing "AB" makes the two
  // differ, and the button offers to copy again without a timer or reset.
  const [copied, setCopied] = useState<string>()
  const text = tabText(meeting, tab)
  const isCopied = copied === text

  async function copy() {
    try {
      // Notes carry HTML along with their plain text; the transcript goes as plain text alone. The
      // mark is set after the await, so a refused clipboard shows the error and no tick.
      await copyFormatted(text, tab === 'notes' ? notesHtml(text) : undefined)
      setCopied(text)
    } catch {
      app().showError(t('Could not copy. Try downloading instead.'))
    }
  }

  // The title changes to tell that the text was copied, while the accessible name stays the same.
  // Both buttons are disabled when there is no text.
  return (
    <>
      <IconButton
        title={isCopied ? t('Copied') : t('Copy {{v0}}', { v0: name })}
        aria-label={t('Copy {{v0}}', { v0: name })}
        disabled={!text}
        onClick={() => void copy()}
      >
        {isCopied ? <Check aria-hidden /> : <Copy aria-hidden />}
      </IconButton>
      <IconButton
        title={t('Download {{v0}}', { v0: name })}
        disabled={!text}
        onClick={() => downloadTab(meeting, tab, t('Meeting'))}
      >
        <Download aria-hidden />
      </IconButton>
    </>
  )
}
