import { Pen } from 'lucide-react'
import { type KeyboardEvent, useEffect, useEffectEvent, useRef, useState } from 'react'
import { app } from '#renderer/app/app.ts'
import { showFailureToast } from '#renderer/app/failure-toast.ts'
import type { Account } from '#renderer/data/account.ts'
import { saveAccountName } from '#renderer/data/account-name.ts'
import type { Session } from '#renderer/data/client.ts'
import { library } from '#renderer/data/library.ts'
import { peekLibrary, refreshLibrary } from '#renderer/data/library-cache.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { ErrorLine } from '#renderer/kit/error-line.tsx'
import './account-name.css'

type User = Session['user']

/** The name that the user goes by; empty when none is known. */
export function accountName({ user_metadata }: Pick<User, 'user_metadata'>) {
  const { display_name, full_name, name } = user_metadata ?? {}
  const known = [display_name, full_name, name].find((value) => typeof value === 'string' && value.trim())
  return typeof known === 'string' ? known.trim() : ''
}

async function saveName(name: string, account: Account) {
  try {
    await saveAccountName(name, account)
  } catch (cause) {
    // The user reads the same sentence whatever went wrong.
    throw new Error(t("Couldn't save your name. Try again."), { cause })
  }
  // The user is one of the people, too.
  if (peekLibrary(library.people)) void refreshLibrary(library.people)
}

type AccountNameProps = {
  user: User
  /** Shown as a second way into the editor. */
  email?: string
}

/** The user's name, edited in place. The window event "edit-account-name" opens it from anywhere. */
export function AccountName({ user, email }: AccountNameProps) {
  useLocale()
  const [owner] = useState(app)
  const current = accountName(user)
  const [edited, setEdited] = useState<string | null>(null)
  const [saving, setSaving] = useState(false)
  const [error, setError] = useState('')
  const field = useRef<HTMLInputElement>(null)
  const button = useRef<HTMLButtonElement>(null)
  /** One edit is saved or cancelled once, though leaving the field follows both. */
  const isFinished = useRef(false)
  /** Whoever ends the edit by key goes on with the keyboard. */
  const wasEndedByKey = useRef(false)
  const isEditing = edited !== null

  useEffect(() => {
    const hasLostFocus = document.activeElement === document.body
    if (!isEditing && wasEndedByKey.current && hasLostFocus) button.current?.focus()
    wasEndedByKey.current = false
  }, [isEditing])

  function edit() {
    isFinished.current = false
    setError('')
    setEdited(current)
  }

  useEffect(() => {
    const open = () => {
      edit()
      requestAnimationFrame(() => field.current?.select())
    }
    addEventListener('edit-account-name', open)
    return () => removeEventListener('edit-account-name', open)
  })

  function close() {
    setEdited(null)
    setError('')
  }

  async function save() {
    if (isFinished.current || edited === null) return
    isFinished.current = true
    const name = edited.trim()
    if (!name || name === current) return close()
    setSaving(true)
    setError('')
    const failure = await saveName(name, owner.account).catch((failure: Error) => failure)
    setSaving(false)
    if (!failure) return close()
    isFinished.current = false
    setError(failure.message)
    // Leaving the screen saves as well, and then nobody reads it here.
    if (!field.current) {
      showFailureToast(owner, failure, { text: name, retry: () => saveName(name, owner.account) })
    }
  }

  // A turned phone has another layout: the field goes without having been left.
  const saveWhenGone = useEffectEvent(() => void save())
  useEffect(() => () => saveWhenGone(), [])

  function onKeyDown(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Enter') {
      event.preventDefault()
      wasEndedByKey.current = true
      void save()
    } else if (event.key === 'Escape' && !saving) {
      event.preventDefault()
      isFinished.current = true
      wasEndedByKey.current = true
      close()
    }
  }

  return (
    <div className="account-name">
      {isEditing ? (
        <input
          ref={field}
          className="text-input"
          aria-label={t('Your name')}
          placeholder={t('Enter your name')}
          maxLength={100}
          enterKeyHint="done"
          value={edited}
          readOnly={saving}
          aria-busy={saving}
          aria-invalid={Boolean(error)}
          data-dialog-popover
          // biome-ignore lint/a11y/noAutofocus: the user has just asked to edit the name.
          autoFocus
          onFocus={({ currentTarget }) => currentTarget.select()}
          onChange={({ currentTarget }) => setEdited(currentTarget.value)}
          onKeyDown={onKeyDown}
          onBlur={() => void save()}
        />
      ) : (
        <button ref={button} type="button" className="name" title={t('Edit account name')} onClick={edit}>
          <span>{current || t('Enter your name')}</span>
          <Pen aria-hidden />
        </button>
      )}
      {email && (
        <button
          type="button"
          className="email"
          aria-label={`${email}, ${t('Edit account name')}`}
          onClick={() => !isEditing && edit()}
        >
          {email}
        </button>
      )}
      <ErrorLine>{error}</ErrorLine>
    </div>
  )
}
