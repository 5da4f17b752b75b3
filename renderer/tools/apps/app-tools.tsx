/*
 * Lists an app's tools under a search box, each with a switch that is on while the tool is absent
 * from the blocked list. Typing only stores the word, and a switch only asks the page to save.
 * Nothing here starts the reading of tools; they arrive through the store.
 */
import { useStore } from 'zustand'
import { t } from '#renderer/data/texts.ts'
import { SearchBox } from '#renderer/kit/search-box.tsx'
import { Toggle } from '#renderer/kit/toggle.tsx'
import type { AppPage } from './app-page.ts'

/** What bots can do with an app, each with a switch. */
export function AppTools({ page, isWanted }: { page: AppPage; isWanted: boolean }) {
  // The line about no results waits until search and toolsSearch agree: with "mail" typed while
  // the empty list still belongs to "ma", it stays away.
  const { tools, toolsSearch, disabled, saving, search } = useStore(page.store)
  // Without a word to search for, the list may still be the empty one of the last search.
  const isSearch = Boolean(search.trim() || toolsSearch.trim())
  // An empty list hides the section only outside a search. Otherwise the box would vanish with a
  // word that found nothing, and the user could not change it.
  if (page.isSkillDriven || !isWanted || !(tools.length || isSearch)) return null
  return (
    <section className="section">
      <div className="tools-heading">
        <h3 className="group-heading">
          {t('Tools · {{count}} enabled', {
            count: tools.filter(({ name }) => !disabled.includes(name)).length,
          })}
        </h3>
        <SearchBox
          label={t('Search tools')}
          value={search}
          onChange={({ currentTarget }) => page.search(currentTarget.value)}
        />
      </div>
      <ul className="lines">
        {tools.map(({ name, label, description }) => (
          <li key={name} className="plugin-tool">
            <span className="about">
              <strong id={`tool-${name}`}>{label ?? name}</strong>
              <small>{description}</small>
            </span>
            <Toggle
              label={`${t('Toggle ')}${name}`}
              describedBy={`tool-${name}`}
              checked={!disabled.includes(name)}
              pending={saving.includes(name)}
              onChange={(isAllowed) => void page.toggle(name, isAllowed)}
            />
          </li>
        ))}
      </ul>
      {!tools.length && toolsSearch === search && (
        <p role="status" className="no-tools">
          {t('No results for “{{v0}}”', { v0: search.trim() })}
        </p>
      )}
    </section>
  )
}
