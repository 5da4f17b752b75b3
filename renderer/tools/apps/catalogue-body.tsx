/*
 * Draws the catalogue's current view from its store: a failure, the known matches of a running
 * search, a wait, groups of apps, or one flat list that can be extended. The first case that holds
 * is drawn, so their order is part of the logic. Opening an app goes to the caller, adding one to
 * the catalogue. What makes a row busy is read in the row lists, so that a change there doesn't
 * redraw the whole view.
 */
import { ChevronRight, Plug } from 'lucide-react'
import { memo } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/shallow'
import type { Plugin } from '#common/records/connected-apps.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { NoContent } from '#renderer/kit/no-content.tsx'
import { Settled } from '#renderer/kit/settled.tsx'
import { usePortions } from '#renderer/kit/use-portions.ts'
import { ConnectorLogo } from '../connector-logo.tsx'
import type { Catalogue } from './catalogue.ts'

type CatalogueBodyProps = { catalogue: Catalogue; onOpen: (app: Plugin) => void }

/** The lists of the view that is open, or why there are none. */
export function CatalogueBody({ catalogue, onOpen }: CatalogueBodyProps) {
  useLocale()
  // The selector builds a new object on each call, which a plain comparison would take for a
  // change every time. useShallow compares the fields instead.
  const { data, matches, error, loading, moreLoading, section, query } = useStore(
    catalogue.store,
    useShallow(({ data, matches, error, loading, moreLoading, section, query }) => ({
      data,
      matches,
      error,
      loading,
      moreLoading,
      section,
      query,
    })),
  )
  const isConnectedView = section === 'connected'
  const rows = (apps: Plugin[]) => (
    <AppRows apps={apps} catalogue={catalogue} isConnectedView={isConnectedView} onOpen={onOpen} />
  )

  // Stands first, so a failure hides the data even if there is some.
  if (error)
    return <NoContent icon={Plug} title={t('Couldn’t load apps')} error={error} onRetry={catalogue.reload} />
  // What is already known to fit the search is shown with a spinner until the answer is in.
  // Without such matches the next case shows a plain wait.
  if (loading && matches.length)
    return (
      <section className="app-group">
        <h3 className="group-heading">
          {t('Search results')}
          <LoadingSpinner label={t('Loading apps')} size={12} />
        </h3>
        {rows(matches)}
      </section>
    )
  // Also covers a store with no data and no load under way; from here on data is there.
  if (loading || !data) return <NoContent waitingFor={t('Loading apps')} />
  // An empty groups array still counts as groups and draws nothing. The button for the rest
  // appears when the group is larger than what came with it: a total of 9 with 1 item has it, 1
  // with 1 does not.
  if (data.groups)
    return data.groups.map(({ name, total, items }) => (
      <section key={name} className="app-group">
        <header className="group-heading">
          <h3>{name}</h3>
          {total > items.length && (
            <button
              type="button"
              className="view-all"
              aria-label={t('View all {{v0}}', { v0: name })}
              onClick={() => catalogue.openSection(name)}
            >
              {t('View all')}
              <ChevronRight aria-hidden />
            </button>
          )}
        </header>
        {rows(items)}
      </section>
    ))

  // A missing list counts as empty. The cursor is looked at separately, so the button for more
  // apps can stand below the note that there are none.
  const { items = [], next_cursor } = data
  return (
    <section className="app-group">
      <h3 className="group-heading">
        {query ? t('Search results') : isConnectedView ? t('Connected apps') : section}
      </h3>
      {items.length > 0 && rows(items)}
      {!items.length && (
        <NoContent icon={Plug}>
          <p role="status">{isConnectedView ? t('No connected apps yet.') : t('No apps found.')}</p>
        </NoContent>
      )}
      {next_cursor && (
        <button type="button" className="button load-more" disabled={moreLoading} onClick={catalogue.more}>
          {moreLoading && <LoadingSpinner label={t('Loading more apps')} />}
          {t('Load more apps')}
        </button>
      )}
    </section>
  )
}

type AppRowsProps = CatalogueBodyProps & { apps: Plugin[]; isConnectedView: boolean }

const drawnAtOnce = 40

function AppRows({ apps, catalogue, isConnectedView, onOpen }: AppRowsProps) {
  // While one app is being connected, the add buttons of all rows are disabled; an app that is
  // merely waited for disables only its own.
  const connecting = useStore(catalogue.store, ({ connecting }) => connecting)
  const pending = useStore(catalogue.pending, ({ pending }) => pending)
  // Back from an app's page, its row is there at once, with what stands around it.
  const known = apps.findIndex(({ slug }) => slug === catalogue.lastOpened)
  // findIndex gives -1 when the last opened app isn't in this list, so the portion asked for is
  // 40. With that app at index 99 it is 140, which reaches 40 rows past it.
  const [shown] = usePortions(apps, known + 1 + drawnAtOnce)
  return (
    <ul className="app-rows">
      {shown.map((app) => (
        <AppRow
          key={app.slug}
          app={app}
          isConnectedView={isConnectedView}
          isBusy={Boolean(connecting) || pending.some(({ slug }) => slug === app.slug)}
          onOpen={onOpen}
          onAdd={catalogue.add}
        />
      ))}
    </ul>
  )
}

type AppRowProps = {
  app: Plugin
  isConnectedView: boolean
  /**
   * Disables the add button alone; the row can still be opened.
   */
  isBusy: boolean
  onOpen: (app: Plugin) => void
  /**
   * Also called by the View button of an app with is_no_auth, so a call doesn't always mean
   * adding.
   */
  onAdd: (app: Plugin) => void
}

/**
 * memo skips a row whose props are unchanged. That works only while app, onOpen and onAdd keep
 * their identity: a caller that writes onOpen inline makes all drawn rows render again with each
 * of its own renders.
 */
const AppRow = memo(function AppRow({ app, isConnectedView, isBusy, onOpen, onAdd }: AppRowProps) {
  const { name, description, skills } = app
  // The button that opens the app is an empty sibling of the add button and doesn't wrap the row,
  // as HTML allows no button inside another.
  return (
    <li className="app-row">
      <button
        type="button"
        className="cover"
        data-app={app.slug}
        aria-label={t('Open {{v0}}', { v0: name })}
        onClick={() => onOpen(app)}
      />
      <ConnectorLogo app={app} />
      <span className="about">
        <strong>{name}</strong>
        <small>
          {isConnectedView
            ? t('{{count}} skills · Connected app', { count: skills?.length ?? 0 })
            : description || t('Connect this app to your AI teammates.')}
        </small>
      </span>
      {app.is_connected ? (
        <Settled>{isConnectedView ? t('Connected') : t('Added')}</Settled>
      ) : (
        <button
          type="button"
          className="button small"
          aria-label={app.is_no_auth ? `${t('View')} ${name}` : t('Add {{v0}}', { v0: name })}
          disabled={isBusy}
          onClick={() => onAdd(app)}
        >
          {app.is_no_auth ? t('View') : t('Add')}
        </button>
      )}
    </li>
  )
})
