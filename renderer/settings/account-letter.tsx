import type { Session } from '#renderer/data/client.ts'
import { accountName } from './account-name.tsx'
import './account-letter.css'

/** The signed-in person's sign. Its first character is a whole one: a name may begin with an emoji. */
export function AccountLetter({ user }: { user: Session['user'] }) {
  const [letter = ''] = accountName(user) || (user.email ?? '')
  return (
    <span className="account-letter" aria-hidden>
      {letter.toUpperCase()}
    </span>
  )
}
