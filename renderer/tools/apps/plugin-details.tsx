/*
 * Draws the page of a single app on top of a page model that lives outside of React. The model's
 * store holds the state of accounts, settings and tools; effects here tell it when to read,
 * buttons tell it what to change, and each render works out from the state which parts to show.
 * The accounts matter most: whether there is one decides between adding and uninstalling and, on a
 * phone, whether skills are listed. A phone waits until everything is read, while the wide layout
 * fills in piece by piece.
 */
import { ChevronLeft, Ellipsis, X } from 'lucide-react'
import { type RefObject, useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import type { Plugin } from '#common/records/connected-apps.ts'
import { app } from '#renderer/app/app.ts'
import type { ReturnedConnector } from '#renderer/app/place.ts'
import { useApi } from '#renderer/data/account.ts'
import { connectApp } from '#renderer/data/connections.ts'
import { ofType, useLiveUpdates } from '#renderer/data/events.ts'
import { openExternal } from '#renderer/data/external-links.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { ConnectorCredit } from '#renderer/kit/connector-credit.tsx'
import { ErrorLine } from '#renderer/kit/error-line.tsx'
import { Failure } from '#renderer/kit/failure.tsx'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { NoContent } from '#renderer/kit/no-content.tsx'
import { Popover } from '#renderer/kit/popover.tsx'
import { StatusLine } from '#renderer/kit/status-line.tsx'
import { ConnectorLogo } from '../connector-logo.tsx'
import { ConnectorTriggers } from '../triggers/connector-triggers.tsx'
import { MobileConnectorTriggers } from '../triggers/mobile-connector-triggers.tsx'
import { AppAccounts } from './app-accounts.tsx'
import { type AppPage, createAppPage } from './app-page.ts'
import { AppTools } from './app-tools.tsx'
import { ConnectorSkill } from './connector-skill.tsx'
import { useScrollMemory } from './scroll-memory.tsx'
import './plugin-details.css'

type PluginDetailsProps = {
  /**
   * Taken from the catalogue when the page was opened and not renewed by a reload. Its
   * is_connected may lag behind, so the accounts that were read decide once they are there.
   */
  plugin: Plugin
  mobile: boolean
  /** The trigger that a job leads to. */
  triggerDestination?: ReturnedConnector
  onBack: () => void
  /** Closes the whole dialog. */
  onClose: () => void
  /** An authorization has begun. */
  onConnect: (connectionId: string, slug: string) => void
  /**
   * The marketplace passes the catalogue's reload here. That raises the revision, which comes back
   * as a prop and makes this page read again.
   */
  onAccountsChanged: () => void
  /** Goes up when the accounts may have changed. */
  revision: number
  onError: (error: unknown) => void
}

/** One app: the accounts that the user connected, what wakes bots, and what bots can do with it. */
export function PluginDetails(props: PluginDetailsProps) {
  const { plugin, mobile, triggerDestination, revision, onBack, onClose, onError } = props
  useLocale()
  const api = useApi()
  // Made once with the props of the first render, so the app must not change while this component
  // is mounted; the slug that the marketplace sets as key sees to that. Its methods are handed on
  // below as bare functions, so none of them may rely on "this".
  const [page] = useState(() => {
    const { showError } = app()
    return createAppPage({ ...props, api, connectApp, openExternal, showError })
  })
  const state = useStore(page.store)
  const { accounts, removingAccount, connecting, accountsLoading } = state
  const hasAccount = accounts.length > 0

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new revision means that the accounts may be others.
  useEffect(page.read, [revision])
  // An authorization happens on another page, so coming back to this window is a moment when an
  // account may have appeared. Only the accounts are read again here, without waiting for a new
  // revision.
  useEffect(() => {
    const read = () => void page.readAccounts()
    addEventListener('focus', read)
    return () => removeEventListener('focus', read)
  }, [page])

  // What other devices block shows here, too. A new revision reads all the rest.
  useLiveUpdates((events) => events && page.readSettings(), ofType('settings'))

  /** On the phone, an app that isn't there yet shows only how to add it. */
  const showsUse = !mobile || hasAccount
  // These two aren't passed to readTools. They stand in the dependency list of the effect below
  // only to make it run again, and what readTools returns becomes that effect's cleanup.
  const { search, toolsAttempt } = state
  // The number rather than the array: reading the accounts again gives a new array, which alone is
  // no reason to load the tools once more.
  const accountCount = accounts.length
  // biome-ignore lint/correctness/useExhaustiveDependencies: another search or account brings other tools.
  useEffect(() => page.readTools(showsUse), [page, showsUse, search, accountCount, toolsAttempt])

  const heading = useRef<HTMLElement>(null)
  // The prefix keeps this key apart from those of the lists, which are JSON arrays and so begin
  // with a bracket.
  const scroll = useScrollMemory(`app ${plugin.slug}`)
  const isCompact = useIsPassed(heading, scroll.ref)

  // Anything in removingAccount counts, be it the removal of the whole app, marked "uninstall", or
  // another value. Adding and uninstalling thus block each other.
  const isBusy = connecting || Boolean(removingAccount)
  // On a phone, one notice stands for the whole content until all three are done, so the heading
  // isn't mounted during that time.
  const isLoading = mobile && (accountsLoading || state.settingsLoading || state.toolsLoading)
  // Only one failure is shown even if both reads failed, the accounts' first. Its retry runs the
  // full read.
  const failure = state.unread.accounts ?? state.unread.tools
  // The catalogue says that the app is connected but its accounts are still being read, so a
  // placeholder is drawn for them.
  const hasAccountsToCome = accountsLoading && plugin.is_connected
  // True as well when that read failed. An empty list then doesn't mean that there is no account.
  const isUnclear = hasAccountsToCome || (plugin.is_connected && state.unread.accounts)
  // For a connected app whose accounts couldn't be read, the list is empty but unclear, so the
  // failure is shown without an offer to add. For an app that isn't connected, the same empty list
  // brings the button. Apps that need no authorization never get it.
  const canAdd = !hasAccount && !isUnclear && !plugin.is_no_auth
  const { name } = plugin
  const skills = plugin.skills ?? []
  // An empty description falls back to the one in meta too, which ?? would not do.
  const description = plugin.description || plugin.meta?.description
  // Shared by the heading of the wide layout and the phone's own section, which passes "large". It
  // stays disabled while accounts are read, since the answer may show that there is one already.
  const add = (className: string) => (
    <button
      type="button"
      className={`button primary ${className}`}
      disabled={isBusy || accountsLoading}
      onClick={page.connect}
    >
      {connecting ? t('Connecting…') : t('Add')}
    </button>
  )

  // The compact mark becomes undefined instead of false, because React would write a false data
  // attribute out as "false" and a style that only asks for its presence would still match.
  return (
    <section className="plugin-details" data-compact={isCompact || undefined}>
      <header className="soft-edge">
        <div className={mobile ? 'bar mobile-sheet-header' : 'bar'}>
          <BackButton mobile={mobile} onBack={onBack} />
          {isCompact && <strong className="name">{name}</strong>}
          {!mobile && (
            <IconButton className="small close" title={t('Close')} onClick={onClose}>
              <X aria-hidden />
            </IconButton>
          )}
          {mobile && hasAccount && <AppOptions page={page} disabled={isBusy} />}
        </div>
      </header>
      <div className="scroll" {...scroll}>
        {isLoading ? (
          <NoContent waitingFor={t('Loading app')} />
        ) : (
          <>
            <section ref={heading} className="heading">
              <ConnectorLogo app={plugin} size={mobile ? 42 : 30} />
              <div className="about">
                <h2>{name}</h2>
                {description && <p>{description}</p>}
              </div>
              {!mobile && hasAccount && (
                <button
                  type="button"
                  className="button destructive"
                  disabled={isBusy || accountsLoading}
                  onClick={page.uninstall}
                >
                  {removingAccount === 'uninstall' ? t('Uninstalling…') : t('Uninstall')}
                </button>
              )}
              {!mobile && canAdd && add('')}
            </section>
            {mobile && canAdd && (
              <section className="phone-add">
                {add('large')}
                <ConnectorCredit onError={onError} />
              </section>
            )}
            {hasAccountsToCome && <div className="accounts-to-come" />}
            {hasAccount && <AppAccounts plugin={plugin} page={page} />}
            {state.isRemoved && (
              <StatusLine
                tone="success"
                dismissLabel={t('Dismiss uninstall notification')}
                onDismiss={page.dismissNotice}
              >
                {t('Removed {{v0}}', { v0: name })}
              </StatusLine>
            )}
            <ErrorLine>{state.error}</ErrorLine>
            {failure && (
              <Failure retry={t('Try again')} onRetry={page.read}>
                {failure}
              </Failure>
            )}
            {mobile ? (
              <MobileConnectorTriggers slug={plugin.slug} accounts={accounts} busy={isBusy} />
            ) : (
              // Only an answer may say that there is no account.
              (hasAccount || !state.unread.accounts) && (
                <ConnectorTriggers
                  slug={plugin.slug}
                  accounts={accounts}
                  accountsLoading={accountsLoading}
                  accountBusy={Boolean(removingAccount)}
                  destination={triggerDestination}
                />
              )
            )}
            {skills.length > 0 && showsUse && (
              <section className="section">
                <h3 className="group-heading">{t('Skills')}</h3>
                <div className="lines">
                  {skills.map((skill) => (
                    <ConnectorSkill key={skill} name={skill} mobile={mobile} />
                  ))}
                </div>
              </section>
            )}
            {page.isSkillDriven && showsUse && state.disabled.some(page.blocksService) && (
              <StatusLine tone="warning" action={t('Enable service access')} onAction={page.enableService}>
                {t('Service access is paused by saved tool preferences.')}
              </StatusLine>
            )}
            <AppTools page={page} isWanted={showsUse} />
          </>
        )}
      </div>
    </section>
  )
}

/** Has the focus when the page opens: what opened it is out of sight. */
function BackButton({ mobile, onBack }: { mobile: boolean; onBack: () => void }) {
  const button = useRef<HTMLButtonElement>(null)
  // Only on mounting: a later run would pull the focus away from where the user has gone since.
  // The bar is drawn during loading too, so the button is there from the start.
  useEffect(() => button.current?.focus({ preventScroll: true }), [])
  return (
    <button
      ref={button}
      type="button"
      className={mobile ? 'icon' : 'button quiet all-apps'}
      aria-label={mobile ? t('All apps') : undefined}
      onClick={onBack}
    >
      <ChevronLeft size={mobile ? 28 : undefined} aria-hidden />
      {!mobile && t('All apps')}
    </button>
  )
}

/** The phone's menu for the whole app. */
function AppOptions({ page, disabled }: { page: AppPage; disabled: boolean }) {
  const [isOpen, setOpen] = useState(false)
  const opener = useRef<HTMLButtonElement>(null)
  return (
    <>
      <button
        ref={opener}
        type="button"
        className="icon"
        aria-label={t('App options')}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        <Ellipsis size={24} aria-hidden />
      </button>
      {isOpen && (
        <Popover
          opener={opener}
          alignsEnd
          className="menu-entries app-options"
          role="menu"
          aria-label={t('App options')}
          onClose={() => setOpen(false)}
        >
          <button
            type="button"
            role="menuitem"
            className="danger"
            // biome-ignore lint/a11y/noAutofocus: the user has just opened the menu, and it is the only entry.
            autoFocus
            disabled={disabled}
            onClick={() => {
              // The focus moves before the menu closes. The entry that holds it is about to be
              // removed, and the keyboard would otherwise lose its place.
              opener.current?.focus()
              setOpen(false)
              // Not awaited, as the menu is closed by then. If it is opened again meanwhile, the
              // entry is disabled for as long as the page is busy.
              void page.uninstall()
            }}
          >
            {t('Uninstall')}
          </button>
        </Popover>
      )}
    </>
  )
}

/** Whether the heading has gone up behind the bar. */
function useIsPassed(heading: RefObject<HTMLElement | null>, scroll: RefObject<HTMLElement | null>) {
  const [isPassed, setPassed] = useState(false)
  // Has no dependency list on purpose: the heading comes and goes with the phone's loading notice,
  // and a change of a ref starts no effect. Each render replaces the observer, and setting the
  // same value again brings no further render, so this doesn't loop.
  useEffect(() => {
    // Without a heading there is nothing to have passed, so the bar doesn't show the name during
    // loading.
    if (!heading.current || !scroll.current) return setPassed(false)
    // Measured against the scrolling box, not the window. A heading of 80 px with 10 px still
    // inside counts as visible; only when all of it is out does the name move to the bar. An
    // observer also reports once right after it begins, so a restored scroll position is noticed
    // without any scrolling.
    const observer = new IntersectionObserver(([entry]) => setPassed(entry?.isIntersecting === false), {
      root: scroll.current,
    })
    observer.observe(heading.current)
    return () => observer.disconnect()
  })
  return isPassed
}
