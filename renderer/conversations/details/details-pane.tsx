import { ChevronLeft, X } from 'lucide-react'
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import type { Bot } from '#common/records/bot.ts'
import { app, useApp } from '#renderer/app/app.ts'
import { usePaneWidth } from '#renderer/app/pane-width.ts'
import { selectBots, useBots } from '#renderer/data/bots.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { PhoneBack } from '#renderer/kit/phone/phone-back.tsx'
import { ResizeHandle } from '#renderer/kit/resize-handle.tsx'
import { leadFocus } from '#renderer/kit/return-focus.ts'
import { BrowserPreview } from '#renderer/tools/browser/browser-preview.tsx'
import { AvatarEditor } from '../bots/avatar-editor.tsx'
import { MobileAvatarEditor } from '../bots/mobile-avatar-editor.tsx'
import { conversations } from '../conversations.ts'
import { useLastShown } from '../use-last-shown.ts'
import { BotViews } from './bot-views.tsx'
import { BrowserPlace } from './browser-place.tsx'
import { JobList } from './job-list.tsx'
import { SharedFiles } from './shared-files.tsx'
import './details-pane.css'

const leavingTime = 200

/** The selected bot's profile and jobs, beside its conversation; on the phone a screen of its own. */
export function DetailsPane() {
  useLocale()
  const { section, pane, modal, selected, mobileBrowser } = useApp((place) => place)
  const [width, setWidth] = usePaneWidth('details')
  const mobile = usePhoneLayout()
  // Whoever makes room for its window beside this one keeps it.
  const [isBrowserOpen, setBrowserOpen] = useState(false)
  const bot = useBots(selectBots).find(({ id }) => id === selected)
  const isShown = section === 'bots' && pane && modal !== 'new'
  const { shown, isLeaving } = useLastShown(isShown ? bot : null, leavingTime, `${section} ${selected}`)
  // The phone's screens have a motion of their own.
  if (!shown || (mobile && isLeaving)) return null

  return (
    <aside
      className={isLeaving ? 'details-pane leaving' : 'details-pane'}
      inert={isLeaving}
      aria-label={t('Conversation details')}
      style={{ '--width': `${width}px` }}
    >
      <ResizeHandle
        label={t('Resize details')}
        width={width}
        min={280}
        max={380}
        reverse
        onChange={setWidth}
      />
      <header>
        {mobile ? (
          <BackToChat />
        ) : (
          <IconButton title={t('Close details')} onClick={close}>
            <X aria-hidden />
          </IconButton>
        )}
      </header>
      <Profile key={shown.id} bot={shown} mobile={mobile} />
      <section className="details-body" aria-label={t('Browser and jobs')}>
        {(mobile || mobileBrowser) && !isBrowserOpen ? (
          <OpenBrowser bot={shown} />
        ) : (
          <BrowserPlace key={shown.id} bot={shown} onOpenChange={setBrowserOpen} />
        )}
        <JobList bot={shown} />
        <div className="details-links">
          <SharedFiles />
          <BotViews key={shown.id} bot={shown} />
        </div>
      </section>
    </aside>
  )
}

/** The focus goes to what opens them again. */
function close() {
  app().set({ pane: false })
  document.querySelector<HTMLElement>('.bot-pill')?.focus()
}

/** Has the focus while the screen is open, and gives it back to what opened it. */
function BackToChat() {
  const button = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    const opener = document.activeElement
    if (button.current) leadFocus(button.current)
    return () => {
      if (opener instanceof HTMLElement) leadFocus(opener)
    }
  }, [])
  const leave = () => app().close({ pane: false })
  return (
    <>
      <PhoneBack leave={leave} />
      <button ref={button} type="button" className="icon" aria-label={t('Back to chat')} onClick={leave}>
        <ChevronLeft aria-hidden />
      </button>
    </>
  )
}

/** On the phone the bot's browser takes the whole screen. */
function OpenBrowser({ bot }: { bot: Bot }) {
  const open = () => app().set({ mobileBrowser: true })
  return (
    <section className="web-browser">
      <h2 className="group-heading">{t("{{v0}}'s browser", { v0: bot.name })}</h2>
      <BrowserPreview label={t("Open {{v0}}'s browser", { v0: bot.name })} onOpen={open} />
      <button type="button" className="button" onClick={open}>
        {t('Take over')}
      </button>
    </section>
  )
}

function Profile({ bot, mobile }: { bot: Bot; mobile: boolean }) {
  const Editor = mobile ? MobileAvatarEditor : AvatarEditor
  const { bots, close, fail } = app()
  const { patch, refreshBot } = conversations()

  async function rename(field: HTMLInputElement) {
    const name = field.value.trim() || bot.name
    field.value = name
    if (name !== bot.name) await patch({ name }).catch(fail)
  }

  const nameField = useRef<HTMLInputElement>(null)
  const lastName = useRef(bot.name)
  useEffect(() => {
    // A name that somebody is typing stays, though another device has changed it.
    if (nameField.current?.value === lastName.current) nameField.current.value = bot.name
    lastName.current = bot.name
  }, [bot.name])

  return (
    <div className="bot-profile">
      <Editor
        bot={bot}
        onChanged={() => void bots.refresh().catch(fail)}
        onSent={(isWaiting) => {
          if (mobile && isWaiting) close({ pane: false })
          refreshBot(bot.id).catch(fail)
        }}
      />
      <input
        ref={nameField}
        className="bot-name"
        aria-label={t('Bot name')}
        maxLength={80}
        defaultValue={bot.name}
        onKeyDown={(event: KeyboardEvent<HTMLInputElement>) => {
          const field = event.currentTarget
          if (event.nativeEvent.isComposing) return
          if (event.key === 'Enter') field.blur()
          // Takes back what was typed before it closes the details.
          if (event.key !== 'Escape' || field.value === bot.name) return
          field.value = bot.name
          event.preventDefault()
        }}
        onBlur={({ currentTarget }) => void rename(currentTarget)}
      />
    </div>
  )
}
