/*
 * Draws the dialogs that the app's shared state asks for. As modal holds one value, at most one of
 * its dialogs is open, and opening another replaces it; searchFile is separate, so a file's
 * preview can stand beside any of them. Closing writes back to the same state, and the next render
 * drops the dialog.
 */
import { lazy, Suspense } from 'react'
import { FilePreview } from '#renderer/conversations/attachments/file-preview.tsx'
import { CreateTeammate } from '#renderer/conversations/roster/create-teammate.tsx'
import { useActivityBots } from '#renderer/data/bot-activity.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { app } from '#renderer/shell/app/app.ts'
import { useApp } from '#renderer/shell/app/use-app.ts'
import { Dialog } from '#renderer/shell/kit/dialog.tsx'
import { AccountSettings } from './account-settings.tsx'

/**
 * React's lazy wants a module with a default export, so the named component is wrapped as one. It
 * is made once, outside the component: made anew in a render, it would be another type and lose
 * its state.
 */
const GlobalSearch = lazy(async () => ({
  default: (await import('./search/global-search.tsx')).GlobalSearch,
}))

/** What stands in front of everything else. */
export function ModalHost() {
  useLocale()
  const { modal, search, searchFile, storedBots } = useApp((state) => state)
  const bots = useActivityBots(storedBots)
  const mobile = usePhoneLayout()
  const close = () => app.set({ modal: null, appsFromSettings: false })

  return (
    <>
      {modal === 'search' && (
        <Dialog title={t('Search')} className="global-search-modal" showClose={mobile} onClose={close}>
          <Suspense>
            <GlobalSearch
              bots={bots}
              query={search}
              onQuery={(text) => app.set({ search: text })}
              onBot={(id) => {
                // Opening a bot takes two calls. The two handlers below are handed over without
                // their object instead, so they have to work without app.search as their this.
                app.navigation.openBot(id)
                app.services.focusComposer()
              }}
              onHit={app.search.openHit}
              onDestination={app.search.openDestination}
            />
          </Suspense>
        </Dialog>
      )}
      {modal === 'plugins' && (
        <Dialog title={t('Apps')} className="marketplace" onClose={close}>
          <h2>{t('Apps')}</h2>
        </Dialog>
      )}
      {modal === 'settings' && (
        <Dialog title={t('Settings')} className="settings-modal" onClose={close}>
          <AccountSettings />
        </Dialog>
      )}
      {modal === 'create-teammate' && mobile && (
        <CreateTeammate
          bots={bots}
          onClose={close}
          onCreate={async (id, name, color) => {
            // The id to open is taken from the created bot, not from the argument. If creating
            // fails, nothing is opened and the rejection passes to CreateTeammate.
            const bot = await app.roster.createBot({ id, name, color })
            app.roster.openNewBot(bot.id)
          }}
        />
      )}
      {searchFile && <FilePreview item={searchFile} onClose={() => app.set({ searchFile: null })} />}
    </>
  )
}
