/*
 * Draws the dialog for finding and adding apps and holds the one catalogue that its parts share.
 * The catalogue's store chooses the screen: while an app is set as the detail its page is drawn,
 * otherwise the lists with the search around them. Buttons and fields call the catalogue's
 * methods, and the new state comes back through store subscriptions. The catalogue must be started
 * once mounted and ended on unmounting, as its timer, requests and update watch live outside of
 * React.
 */
import { ChevronLeft, ChevronRight, X } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/shallow'
import type { ReturnedConnector } from '#renderer/app/place.ts'
import { useApi } from '#renderer/data/account.ts'
import { connectApp } from '#renderer/data/connections.ts'
import { openExternal } from '#renderer/data/external-links.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { BrowserBack } from '#renderer/kit/browser-back.tsx'
import { ConnectorCredit } from '#renderer/kit/connector-credit.tsx'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { mobileScreenTransition } from '#renderer/kit/phone/mobile-screen-transition.ts'
import { SearchBox } from '#renderer/kit/search-box.tsx'
import { ConnectorLogo } from '../connector-logo.tsx'
import { type Catalogue, createCatalogue } from './catalogue.ts'
import { CatalogueBody } from './catalogue-body.tsx'
import { PluginDetails } from './plugin-details.tsx'
import { ScrollMemory, useScrollMemory } from './scroll-memory.tsx'

type MarketplaceProps = {
  mobile: boolean
  /** Leads back to the settings, from which a phone came. */
  onSettingsBack?: () => void
  onError: (error: unknown) => void
  /** The app that the user comes back from, or that a job names. */
  returned?: ReturnedConnector | null
  onClose: () => void
}

const slide = (direction: 'push' | 'pop', change: () => void) =>
  mobileScreenTransition(direction, change, 'apps')

/** The apps that bots may use, and the page of each. */
export function Marketplace({ mobile, onSettingsBack, onError, returned, onClose }: MarketplaceProps) {
  useLocale()
  const api = useApi()
  // Made once for each mount, so that the cached pages and the search survive the switch to an
  // app's page and back. It keeps the api and onError of the first render; later values of these
  // props don't reach it.
  const [catalogue] = useState(() => createCatalogue({ api, connectApp, openExternal, onError }))
  const { store, openReturned, openApp, closeApp, openSection } = catalogue
  const detail = useStore(store, ({ detail }) => detail)
  // Reduced to a boolean, so going from one category to another doesn't render this component
  // again.
  const hasSection = useStore(store, ({ section }) => section !== '')
  // Handed to the open app's page, which reads its accounts again when the number rises.
  const revision = useStore(store, ({ revision }) => revision)
  // The function that start returns becomes the cleanup. It stops the timer and the watches and
  // raises both request counters, so an answer that arrives after closing changes nothing.
  useEffect(catalogue.start, [])
  // As openReturned stays the same for the catalogue's life, this runs at mount and then only for
  // a new returned object, even one with the same slug.
  useEffect(() => {
    if (returned) void openReturned(returned.slug)
  }, [returned, openReturned])

  // Opening an app leaves section and query in the store, so closing it leads back to the same
  // view. The slug as key gives each app a fresh page; without it the next app would go on with
  // the model made for the one before.
  return (
    <ScrollMemory>
      {onSettingsBack && <BrowserBack leave={onSettingsBack} />}
      {hasSection && <BrowserBack leave={() => openSection('')} />}
      {detail && <BrowserBack leave={() => slide('pop', closeApp)} />}
      {detail ? (
        <PluginDetails
          key={detail.slug}
          plugin={detail}
          mobile={mobile}
          triggerDestination={returned?.slug === detail.slug ? returned : undefined}
          onBack={() => slide('pop', closeApp)}
          onClose={onClose}
          onConnect={catalogue.trackConnection}
          onAccountsChanged={catalogue.reload}
          revision={revision}
          onError={onError}
        />
      ) : (
        <CatalogueView
          catalogue={catalogue}
          mobile={mobile}
          onSettingsBack={onSettingsBack}
          onError={onError}
          onClose={onClose}
        >
          <CatalogueBody catalogue={catalogue} onOpen={(app) => slide('push', () => openApp(app))} />
        </CatalogueView>
      )}
    </ScrollMemory>
  )
}

type CatalogueViewProps = Omit<MarketplaceProps, 'returned'> & { catalogue: Catalogue; children: ReactNode }

/** What stands around the lists: where one is, the way to one's own apps, and the search. */
export function CatalogueView({
  catalogue,
  mobile,
  onSettingsBack,
  onError,
  onClose,
  children,
}: CatalogueViewProps) {
  // The selector builds a new object each time. The shallow comparison looks at the two fields
  // instead, so a change of loading or data alone doesn't render this view again.
  const { query, section } = useStore(
    catalogue.store,
    useShallow(({ query, section }) => ({ query, section })),
  )
  const field = useRef<HTMLInputElement>(null)
  // Runs on mounting, which is also what happens when an app's page closes, since the two take
  // each other's place.
  useEffect(() => {
    // Back from an app's page, the keyboard goes on where it was.
    const { lastOpened } = catalogue
    // A slug is escaped because a quote or backslash in it would break the selector. If the app is
    // no longer among the rows, the search field gets the focus, or nothing on a phone.
    const row = document.querySelector<HTMLElement>(`[data-app="${CSS.escape(lastOpened)}"]`)
    const target = row ?? (mobile ? null : field.current)
    target?.focus({ preventScroll: true })
  }, [catalogue, mobile])
  // Each pair of section and search has its own scroll position. JSON keeps the pairs apart where
  // plain joining would not: "ab" with "c" and "a" with "bc" would both become "abc".
  const scroll = useScrollMemory(JSON.stringify([section, query]))
  const isConnectedView = section === 'connected'
  const title = isConnectedView ? t('Your apps') : t('Apps')
  // The catalogue's own method empties the search as well, so the way back from a section leads to
  // the full list.
  const openSection = (name: string) => {
    catalogue.openSection(name)
    // The button that was pressed has gone. On a phone the keyboard would cover the apps.
    if (!mobile) field.current?.focus({ preventScroll: true })
  }
  // Left out in the user's own view, which is where it leads. It stands in the bar on a wide
  // screen and scrolls with the lists on a phone.
  const connected = !isConnectedView && (
    <ConnectedApps catalogue={catalogue} mobile={mobile} onOpen={() => openSection('connected')} />
  )
  // Every keystroke goes to the catalogue, which restarts its pause of 200 ms. Four letters typed
  // 100 ms apart therefore cost at most one request, for the whole word.
  const search = (
    <SearchBox
      ref={field}
      label={t('Search apps')}
      clearLabel={t('Clear search')}
      value={query}
      onChange={({ currentTarget }) => catalogue.search(currentTarget.value)}
      onClear={() => {
        catalogue.search('')
        field.current?.focus()
      }}
    />
  )

  return (
    <section className="app-catalogue">
      {mobile ? (
        <header className="soft-edge">
          <div className="bar mobile-sheet-header">
            {section || onSettingsBack ? (
              <IconButton
                title={section ? t('Back to all apps') : t('Back to settings')}
                onClick={section ? () => openSection('') : onSettingsBack}
              >
                <ChevronLeft size={28} aria-hidden />
              </IconButton>
            ) : (
              <IconButton title={t('Close')} onClick={onClose}>
                <X size={28} aria-hidden />
              </IconButton>
            )}
            {search}
          </div>
          <ConnectorCredit onError={onError} />
        </header>
      ) : (
        <header className="soft-edge">
          <div className="bar">
            {section && (
              <IconButton className="back" title={t('Apps')} onClick={() => openSection('')}>
                <ChevronLeft aria-hidden />
              </IconButton>
            )}
            <h2>{title}</h2>
            {connected}
          </div>
          {search}
        </header>
      )}
      <div className="scroll" {...scroll}>
        {mobile && isConnectedView && <h2>{title}</h2>}
        {mobile && connected}
        {children}
      </div>
    </section>
  )
}

type ConnectedAppsProps = { catalogue: Catalogue; mobile: boolean; onOpen: () => void }

/** The way to the apps that are there already, told by their logos. */
function ConnectedApps({ catalogue, mobile, onOpen }: ConnectedAppsProps) {
  const { connectedCount, connectedPreview } = useStore(
    catalogue.store,
    useShallow(({ connectedCount, connectedPreview }) => ({ connectedCount, connectedPreview })),
  )
  // Zero also stands for "not known yet", as the count starts there until the first answer. The
  // number comes apart from the preview, so there may be fewer logos than it says.
  if (!connectedCount) return null
  return (
    <div className="connected-apps">
      <button type="button" className="cover" aria-label={t('Your apps')} onClick={onOpen} />
      <span className="logos">
        {connectedPreview.map((app) => (
          <ConnectorLogo key={app.slug} app={app} size={mobile ? 18 : 14} />
        ))}
      </span>
      {t('{{v0}} connected', { v0: connectedCount })}
      <ChevronRight aria-hidden />
    </div>
  )
}
