import { useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import type { Bot } from '#common/records/bot.ts'
import { useApi } from '#renderer/data/account.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { StatusLine } from '#renderer/kit/status-line.tsx'
import { createTerminalSession } from './terminal-session.ts'
import './cloud-terminal.css'

type CloudTerminalProps = { bot: Bot; onError: (error: unknown) => void }

/** Commands for the computer that bots share, one at a time. */
export function CloudTerminal({ bot, onError }: CloudTerminalProps) {
  useLocale()
  const api = useApi()
  const [session] = useState(() => createTerminalSession(api, bot.id, onError))
  const { generation, command, output, busy, isUnclear } = useStore(session.store)
  const transcript = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: new output is what the user waits for.
  useEffect(() => {
    transcript.current?.scrollTo({ top: transcript.current.scrollHeight })
  }, [output])

  return (
    <>
      <h2>{t('Shared terminal')}</h2>
      <p className="hint">{t('A persistent workspace. Compute connects only when you request it.')}</p>
      {!generation && (
        <div className="output closed">
          <button
            type="button"
            className="button primary"
            // biome-ignore lint/a11y/noAutofocus: there is nothing else to do here.
            autoFocus
            disabled={busy}
            onClick={session.connect}
          >
            {busy && <LoadingSpinner />}
            {t('Connect terminal')}
          </button>
        </div>
      )}
      {generation && (
        <>
          {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it. */}
          <div ref={transcript} className="output" role="log" aria-label={t('Shared terminal')} tabIndex={0}>
            {/* Each command has an element of its own, so that a screen reader reads out the last one alone. */}
            {output.split(/\n(?=\$ )/).map((part, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: what is added comes last.
              <div key={index}>{part}</div>
            ))}
          </div>
          {isUnclear && (
            <StatusLine tone="warning">
              {t('No answer came. The command may have run: check before you run it again.')}
            </StatusLine>
          )}
          <form
            onSubmit={(event) => {
              event.preventDefault()
              void session.run()
            }}
          >
            <input
              className="text-input large"
              aria-label={t('Shell command')}
              placeholder={t('Enter a shell command')}
              autoCapitalize="off"
              autoComplete="off"
              spellCheck={false}
              // biome-ignore lint/a11y/noAutofocus: the user has just connected to type here.
              autoFocus
              value={command}
              onChange={({ currentTarget }) => session.type(currentTarget.value)}
            />
            <button
              type="submit"
              className="button primary large"
              disabled={busy || !command.trim()}
              // The field keeps the focus, and a phone its keyboard, for the next command.
              onMouseDown={(event) => event.preventDefault()}
            >
              {busy ? t('Running…') : t('Run command')}
            </button>
          </form>
          <button type="button" className="button link release" onClick={session.release}>
            {t('Release terminal')}
          </button>
        </>
      )}
    </>
  )
}
