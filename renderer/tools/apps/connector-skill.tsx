/*
 * Draws one skill as an icon, its name and, where the fixed table has an entry for that name, a
 * description. Pointer and keyboard focus lead to the same measurement of the description's
 * element, and its result decides whether a tip with the full text is mounted and tied to the line
 * through aria-describedby. Leaving the row or losing the focus takes the tip away again.
 */
import { Box } from 'lucide-react'
import { useId, useState } from 'react'
import { TextTip } from '#renderer/kit/text-tip.tsx'

/** Written for the bots, which read them in English. */
const descriptions: Record<string, string> = {
  'cloud-storage':
    "Cloud storage file management for Dropbox and Box via `cloud_storage_cli` and Composio Proxy Execute. Use this when you need to list, search, upload, download, copy, move, or delete files in the user's Dropbox or Box account.",
  github:
    'GitHub operations via `github_cli`: issues, PRs, CI runs, code review, API queries. Use when: (1) checking PR status or CI, (2) creating/commenting on issues, (3) listing/filtering PRs or issues, (4) viewing run logs. NOT for: local git operations (use git directly), complex web UI interactions, or bulk operations across many repos.',
  google:
    'Google Workspace CLI for Gmail, Calendar, Drive, Sheets, Docs, and Slides via gog. Use this when you need to send emails, manage calendar events, access Google Drive, work with spreadsheets, edit Google Docs, or create presentations. Also use for incoming Gmail and Google Calendar triggers; see Triggers.',
  microsoft:
    'Microsoft 365 — Outlook mail, Calendar, OneDrive, To Do tasks, and Contacts via MS Graph API. Use when: user asks about Outlook, Microsoft email, calendar events, meetings, OneDrive files, Microsoft tasks, or contacts. Also use for incoming Outlook mail and calendar triggers; see Triggers.',
  notion:
    'Notion API via `notion_cli` for creating and managing pages, data sources, and blocks. Use when: user asks about Notion pages, databases/data sources, or wants to create/update content in Notion. NOT for: real-time collaboration or Notion UI interactions.',
}

/** What bots know about working with an app. Where its line is cut, a tip shows all of it. */
export function ConnectorSkill({ name, mobile }: { name: string; mobile: boolean }) {
  // An app can list several skills, so each needs its own id for the tip that describes it.
  const id = useId()
  // Filled by the span's ref, so it is null before the span is mounted and stays null for a skill
  // without a description. The same element is measured and anchors the tip.
  const [line, setLine] = useState<HTMLElement | null>(null)
  const [isTipShown, setTipShown] = useState(false)
  // A name that the table lacks gives undefined, and then only the name is shown.
  const description = descriptions[name]
  // Measured anew at each hover or focus, so a resized dialog is taken into account. Text of 400
  // px in a line of 300 px brings the tip, text that just fits doesn't, and a phone never shows
  // one.
  const show = () => setTipShown(!mobile && line !== null && line.scrollWidth > line.clientWidth)
  const hide = () => setTipShown(false)

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only shows what the line says already.
    <div className="connector-skill" onMouseEnter={show} onMouseLeave={hide}>
      <Box aria-hidden />
      <div className="about">
        <strong>{name}</strong>
        {description && (
          // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard reads what is cut off too.
          <span
            ref={setLine}
            className="description"
            tabIndex={mobile ? undefined : 0}
            aria-describedby={isTipShown ? id : undefined}
            onFocus={show}
            onBlur={hide}
          >
            {description}
          </span>
        )}
      </div>
      {isTipShown && (
        <TextTip id={id} anchor={line} isWide>
          {description}
        </TextTip>
      )}
    </div>
  )
}
