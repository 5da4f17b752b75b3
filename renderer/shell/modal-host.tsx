/*
 * Draws the app's dialogs from its place: a group of references, a found file, and whichever one
 * modal names. The first two have fields of their own, so they can stay open beneath a modal. No
 * component here remembers what is open: changing a field of the place opens a dialog, and
 * clearing it takes the dialog away. Some dialogs fetch their code on demand.
 */
import { createPortal } from 'react-dom'
import { app, useApp } from '#renderer/app/app.ts'
import { FilePreview } from '#renderer/conversations/attachments/file-preview.tsx'
import { CreateTeammate } from '#renderer/conversations/bots/create-teammate.tsx'
import { conversations } from '#renderer/conversations/conversations.ts'
import { useActivityBots } from '#renderer/data/bot-activity.ts'
import { selectBots, useBots } from '#renderer/data/bots.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { Dialog } from '#renderer/kit/dialog.tsx'
import { codeOnDemand, OnDemand } from '#renderer/kit/on-demand.tsx'
import { WayOut } from '#renderer/kit/way-out.tsx'
import { AppsPlace } from './apps-place.tsx'
import { ReferenceGroupDialog } from './reference-group-dialog.tsx'
import { GlobalSearch } from './search/global-search.tsx'
import { openDestination, openHit } from './search.ts'

/**
 * One module holds the invitation, the guide to phone calls and the phone app's dialog, so opening
 * one brings the code of the others.
 */
const newMeetingDialogs = codeOnDemand(() => import('#renderer/meetings/new-meeting/new-meeting-dialogs.ts'))
const settingsDialog = codeOnDemand(() => import('./settings-dialog.tsx'))

/** What stands in front of everything else. */
export function ModalHost() {
  const referenceGroup = useApp((place) => place.referenceGroup)
  const searchFile = useApp((place) => place.searchFile)
  return (
    <>
      {referenceGroup && <ReferenceGroupDialog group={referenceGroup} />}
      {searchFile && <FilePreview item={searchFile} onClose={closeFile} />}
      {/* Shortcuts open a modal over any dialog, and what comes last on the page lies on top. */}
      {createPortal(<OpenModal />, document.body)}
    </>
  )
}

/** Whoever found it by search goes on in its conversation: what opened it has gone, or opens the next search. */
function closeFile() {
  app().set({ searchFile: null })
  // A frame later the file's dialog has gone and has had its chance to give the focus back. Asked
  // at once, the focus could still be inside it.
  requestAnimationFrame(() => {
    // Focus in main means that the user is back where they were, and focus in a dialog that
    // another one is open, such as a search over the file. Neither may be disturbed. Focus
    // anywhere else, or nowhere, goes to the composer.
    if (!document.activeElement?.closest('main, [role="dialog"]')) conversations().goOnWriting()
  })
}

/**
 * modal holds one value, so at most one of these shows, and setting another replaces it. The value
 * "new" matches no branch, as MainArea draws that in the window's middle, and "create-teammate"
 * draws something only in the phone layout.
 */
function OpenModal() {
  useLocale()
  const modal = useApp((place) => place.modal)
  const search = useApp((place) => place.search)
  const bots = useActivityBots(useBots(selectBots))
  const { go, set } = app()
  const { createBot, focusComposer } = conversations()
  const mobile = usePhoneLayout()
  // Also clears appsFromSettings, so that a later visit to the Apps isn't taken for one that came
  // from the settings.
  const close = () => set({ modal: null, appsFromSettings: false })
  // For the dialogs whose code is fetched: until it has come, their own means of closing isn't
  // there.
  const wayOut = <WayOut onClose={close} />

  return (
    <>
      {modal === 'search' && (
        <Dialog title={t('Search')} className="global-search-modal" showClose={mobile} onClose={close}>
          <GlobalSearch
            bots={bots}
            query={search}
            onQuery={(text) => set({ search: text })}
            onBot={(id) => {
              // The bot is selected first, so that the composer already belongs to its
              // conversation when it takes the focus.
              go({ section: 'bots', selected: id })
              focusComposer()
            }}
            onHit={openHit}
            onDestination={openDestination}
          />
        </Dialog>
      )}
      {modal === 'plugins' && (
        <Dialog
          title={t('Apps')}
          className="marketplace"
          focusInput={!mobile}
          showClose={!mobile}
          onClose={close}
        >
          <AppsPlace onClose={close} />
        </Dialog>
      )}
      {modal === 'settings' && (
        <OnDemand code={settingsDialog} wayOut={wayOut}>
          {({ SettingsDialog }) => <SettingsDialog />}
        </OnDemand>
      )}
      {modal === 'create-teammate' && mobile && (
        <CreateTeammate
          bots={bots}
          onClose={close}
          onCreate={async (id, name, color) => {
            // If this fails, the place stays as it is and the rejection reaches CreateTeammate.
            // The next step selects the id of the bot that came back, not the one asked for.
            const bot = await createBot({ id, name, color })
            go({ section: 'bots', selected: bot.id }, 'push')
          }}
        />
      )}
      {modal === 'invite-assistant' && (
        <OnDemand code={newMeetingDialogs} wayOut={wayOut}>
          {({ InviteDialog }) => <InviteDialog onClose={close} />}
        </OnDemand>
      )}
      {modal === 'phone-calls' && (
        <OnDemand code={newMeetingDialogs} wayOut={wayOut}>
          {({ PhoneCallGuide }) => <PhoneCallGuide onClose={close} />}
        </OnDemand>
      )}
      {modal === 'phone-app' && (
        <OnDemand code={newMeetingDialogs} wayOut={wayOut}>
          {({ PhoneAppDialog }) => <PhoneAppDialog onClose={close} />}
        </OnDemand>
      )}
    </>
  )
}
