import { Monitor } from 'lucide-react'
import type { Bot } from '#common/records/bot.ts'
import { t } from '#renderer/data/texts.ts'

/** Where a bot's cloud browser will show. */
export function BrowserPlace({ bot }: { bot: Bot }) {
  return (
    <section className="bot-browser">
      <h2>{t("{{v0}}'s browser", { v0: bot.name })}</h2>
      <div className="screen">
        <Monitor aria-hidden />
        {t('Browser window unavailable')}
      </div>
    </section>
  )
}
