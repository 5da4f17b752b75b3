import { useApp } from '#renderer/app/use-app.ts'
import { FilePreview } from '#renderer/conversations/attachments/file-preview.tsx'
import { BrowserPlace } from '#renderer/conversations/details/browser-place.tsx'
import { CreateTeammate } from '#renderer/conversations/roster/create-teammate.tsx'
import { useActivityBots } from '#renderer/data/bot-activity.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { Dialog } from '#renderer/kit/dialog.tsx'
import { app } from '#renderer/shell/app.ts'
import { AccountSettings } from './account-settings.tsx'
import { AppsPlace } from './apps-place.tsx'
import { ReferenceGroupDialog } from './reference-group-dialog.tsx'
import { GlobalSearch } from './search/global-search.tsx'

/** What stands in front of everything else. */
export function ModalHost() {
  useLocale()
  const { modal, search, searchFile, storedBots, selected, mobileBrowser, referenceGroup } = useApp(
    (state) => state,
  )
  const bots = useActivityBots(storedBots)
  const mobile = usePhoneLayout()
  const bot = bots.find(({ id }) => id === selected)
  const close = () => app.set({ modal: null, appsFromSettings: false })

  return (
    <>
      {modal === 'search' && (
        <Dialog title={t('Search')} className="global-search-modal" showClose={mobile} onClose={close}>
          <GlobalSearch
            bots={bots}
            query={search}
            onQuery={(text) => app.set({ search: text })}
            onBot={(id) => {
              app.navigation.openBot(id)
              app.services.focusComposer()
            }}
            onHit={app.search.openHit}
            onDestination={app.search.openDestination}
          />
        </Dialog>
      )}
      {modal === 'plugins' && (
        <Dialog title={t('Apps')} className="marketplace" onClose={close}>
          <AppsPlace />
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
            const bot = await app.roster.createBot({ id, name, color })
            app.roster.openNewBot(bot.id)
          }}
        />
      )}
      {referenceGroup && <ReferenceGroupDialog group={referenceGroup} />}
      {mobile && mobileBrowser && bot && (
        <Dialog
          title={t("{{v0}}'s browser", { v0: bot.name })}
          className="mobile-browser"
          onClose={() => app.set({ mobileBrowser: false })}
        >
          <BrowserPlace bot={bot} />
        </Dialog>
      )}
      {searchFile && <FilePreview item={searchFile} onClose={() => app.set({ searchFile: null })} />}
    </>
  )
}
