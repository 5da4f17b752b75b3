import { LogOut } from 'lucide-react'
import { useUser } from '#renderer/data/account.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { AccountLetter } from '#renderer/settings/account-letter.tsx'
import { AccountName } from '#renderer/settings/account-name.tsx'
import { LanguageSetting } from '#renderer/settings/language-setting.tsx'
import { settingsSync } from '#renderer/settings/settings-sync.ts'
import { signOut } from './start.ts'

/** Who is signed in, and the way out. The other settings will stand below. */
export function AccountSettings() {
  useLocale()
  const user = useUser()
  if (!user) return null
  return (
    <>
      <h2>{t('Settings')}</h2>
      <section className="account-settings">
        <AccountLetter user={user} />
        <AccountName user={user} email={user.email} />
        <button type="button" className="button" onClick={() => void signOut()}>
          <LogOut aria-hidden />
          {t('Sign out')}
        </button>
      </section>
      <LanguageSetting settings={settingsSync()} />
    </>
  )
}
