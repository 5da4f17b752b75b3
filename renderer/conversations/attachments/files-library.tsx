/*
 * Gathers the files of all given bots into one list and filters it by name as the user types. The
 * list comes from a shared resource whose key is made of the bots' ids, and events about messages
 * or bots refresh it. Searching works on what is already loaded and asks the service for nothing.
 */
import { Files } from 'lucide-react'
import { useState } from 'react'
import type { Attachment } from '#common/records/attachment.ts'
import type { Bot } from '#common/records/bot.ts'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { requestPath } from '#common/request-path.ts'
import type { Api } from '#renderer/data/create-api.ts'
import { ofType, useLiveUpdates } from '#renderer/data/events.ts'
import { libraryResource } from '#renderer/data/library.ts'
import { useLibraryResource } from '#renderer/data/library-cache.ts'
import { getLocale, t, useLocale } from '#renderer/data/texts.ts'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { SearchBox } from '#renderer/kit/search-box.tsx'
import { StatusLine } from '#renderer/kit/status-line.tsx'
import { AttachmentCards } from './attachment-cards.tsx'
import { messageFiles } from './message-files.ts'
import './files-library.css'

/**
 * An offset of null marks the last page.
 */
type FilesPage = { messages: ChatMessage[]; next_offset: number | null }

/** Every file of the bots' conversations, each path once, the latest record of it. */
export async function loadFiles(api: Api, bots: readonly string[]): Promise<Attachment[]> {
  // A later record replaces an earlier one with the same path but keeps its place in the order, as
  // a Map does.
  const files = new Map<string, Attachment>()
  for (const bot of bots) {
    // Pages can't be fetched side by side: each offset is known only from the page before.
    for (let offset: number | null = 0; offset !== null; ) {
      const page: FilesPage = await api(`${requestPath('bots', bot, 'files')}?offset=${offset}`)
      for (const file of page.messages.flatMap(messageFiles)) {
        if (file.path) files.set(file.path, file)
      }
      offset = page.next_offset
    }
  }
  return [...files.values()]
}

/** All files that the user and the bots have shared, to be found by name. */
export function FilesLibrary({ bots }: { bots: readonly Pick<Bot, 'id'>[] }) {
  useLocale()
  const [query, setQuery] = useState('')
  // Sorted so that the same bots in another order share one key: "b, a" and "a, b" both give
  // ["a","b"]. The map has already made a new array, so the prop itself isn't reordered.
  const ids = bots.map(({ id }) => id).sort()
  const files = libraryResource(`files:${JSON.stringify(ids)}`, (api) => loadFiles(api, ids))
  const { data = [], error, loading, refresh } = useLibraryResource(files)
  useLiveUpdates(refresh, ofType('messages', 'bots'))

  const wanted = query.trim().toLocaleLowerCase(getLocale())
  // An empty search shows everything, since every name includes the empty string. Both sides are
  // lowered by the same locale's rules, or letters such as the Turkish "I" would not meet.
  const shown = data.filter(({ name }) => name.toLocaleLowerCase(getLocale()).includes(wanted))
  return (
    <section className="files-library" aria-label={t('Files')}>
      <SearchBox
        label={t('Search files')}
        value={query}
        onChange={({ target }) => setQuery(target.value)}
        clearLabel={t('Clear file search')}
        onClear={() => setQuery('')}
      />
      {error && (
        <StatusLine tone="danger" action={t('Retry files')} onAction={() => void refresh()}>
          <strong>{t('Couldn’t load all files.')}</strong> {error}
        </StatusLine>
      )}
      {shown.length > 0 && <AttachmentCards items={shown} named />}
      {loading && <LoadingSpinner label={t('Loading files')} size={24} />}
      {!loading && !error && !shown.length && (
        <div className="nothing">
          <Files size={28} strokeWidth={1.5} aria-hidden />
          {wanted ? t('No matching files.') : t('Files shared with your bots will appear here.')}
        </div>
      )}
    </section>
  )
}
