import { toast } from 'sonner'
import { blockedPage } from '#renderer/data/external-links.ts'
import { t } from '#renderer/data/texts.ts'

/** Long enough to look for what the browser says of it. */
const offeredTime = 30_000

/** Offers what the browser kept from opening as a link: a press on one is never in doubt. */
export function offerBlockedPages() {
  return blockedPage.subscribe(({ address }) => {
    const id = 'blocked-page'
    toast.warning(t('Your browser blocked the new page.'), {
      id,
      duration: offeredTime,
      action: (
        <a
          data-button
          href={address}
          target="_blank"
          rel="noopener noreferrer"
          onClick={() => void toast.dismiss(id)}
        >
          {t('Open')}
        </a>
      ),
    })
  })
}
