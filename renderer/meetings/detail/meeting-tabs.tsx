import { Check, Copy, Download } from 'lucide-react'
import { type KeyboardEvent, useState } from 'react'
import type { Meeting } from '#common/records/meeting.ts'
import { app } from '#renderer/app/app.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t } from '#renderer/data/texts.ts'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { downloadTab, type Tab, tabs, tabText } from './tab-content.ts'

type TabsProps = { meeting: Meeting; tab: Tab; isPending: boolean; onSelect: (tab: Tab) => void }

export function MeetingTabs({ meeting, tab, isPending, onSelect }: TabsProps) {
  const isPhone = usePhoneLayout()
  const names = { notes: t('Notes'), transcript: t('Transcript') }

  function onKeyDown(event: KeyboardEvent) {
    if (event.key !== 'ArrowRight' && event.key !== 'ArrowLeft') return
    const next = tabs[(tabs.indexOf(tab) + 1) % tabs.length] ?? tab
    onSelect(next)
    document.getElementById(`meeting-tab-${next}`)?.focus()
  }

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
      {!isPhone && <TabTools key={tab} meeting={meeting} tab={tab} name={names[tab]} isPending={isPending} />}
    </div>
  )
}

function TabTools({ meeting, tab, name, isPending }: Omit<TabsProps, 'onSelect'> & { name: string }) {
  const [isCopied, setCopied] = useState(false)
  const isEmpty = isPending || !tabText(meeting, tab)

  async function copy() {
    try {
      await navigator.clipboard.writeText(tabText(meeting, tab))
      setCopied(true)
    } catch {
      app().showError(t('Could not copy. Try downloading instead.'))
    }
  }

  return (
    <>
      <IconButton
        title={isCopied ? t('Copied') : t('Copy {{v0}}', { v0: name })}
        aria-label={t('Copy {{v0}}', { v0: name })}
        disabled={isEmpty}
        onClick={() => void copy()}
      >
        {isCopied ? <Check aria-hidden /> : <Copy aria-hidden />}
      </IconButton>
      <IconButton
        title={t('Download {{v0}}', { v0: name })}
        disabled={isEmpty}
        onClick={() => downloadTab(meeting, tab, t('Meeting'))}
      >
        <Download aria-hidden />
      </IconButton>
    </>
  )
}
