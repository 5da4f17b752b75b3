/*
 * Fetches a bot's memory and shows its own part above the one that all bots share. Each run of the
 * effect is one request, whose answer ends up either as the memory or as an error with a button;
 * that button raises the attempt, which runs the effect again. The text is drawn as Markdown with
 * its links and images replaced.
 */
import { useEffect, useState } from 'react'
import type { Bot } from '#common/records/bot.ts'
import { requestPath } from '#common/request-path.ts'
import { useApi } from '#renderer/data/account.ts'
import { chatErrorMessage } from '#renderer/data/error-message.ts'
import { openExternal } from '#renderer/data/external-links.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { timeLimits } from '#renderer/data/time-limits.ts'
import { Failure } from '#renderer/kit/failure.tsx'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { type Components, Markdown } from '#renderer/kit/markdown.ts'
import '#renderer/kit/editors/notes-typography.css'
import './memory.css'

/** Both parts are Markdown; either may be missing. */
type BotMemory = { own?: string; global?: string }

type MemoryProps = { bot: Bot; onError: (error: unknown) => void }

/** What one bot, and all bots together, keep in mind. */
export function Memory({ bot: { id, name }, onError }: MemoryProps) {
  useLocale()
  const api = useApi()
  const [memory, setMemory] = useState<BotMemory>()
  const [error, setError] = useState('')
  const [attempt, setAttempt] = useState(0)

  // biome-ignore lint/correctness/useExhaustiveDependencies: the user may ask for another try.
  useEffect(() => {
    // Belongs to this one run: after an unmount, another bot or another try, a late answer finds
    // it true and changes nothing.
    let isOver = false
    const keep = (change: () => void) => !isOver && change()
    // A new try takes the old message away at once, so the spinner stands there again if no memory
    // has come so far.
    setError('')
    api<BotMemory>(requestPath('bots', id, 'memory'), 'GET', undefined, { timeoutMs: timeLimits.read }).then(
      (answer) => keep(() => setMemory(answer)),
      (failure) => keep(() => setError(t(chatErrorMessage(failure)))),
    )
    return () => {
      isOver = true
    }
  }, [api, id, attempt])

  // A missing part and an empty one read the same: both get the sentence for nothing.
  const block = (title: string, text: string | undefined, nothing: string) => (
    <section>
      <h3 className="group-heading">{title}</h3>
      {text ? (
        <div className="formatted-text" dir="auto">
          <Markdown components={plainComponents(onError)}>{text}</Markdown>
        </div>
      ) : (
        <p className="nothing">{nothing}</p>
      )}
    </section>
  )

  return (
    <>
      <h2>{t('Memory for {{name}}', { name })}</h2>
      <p className="hint">
        {t('Bot and global memory are maintained from new conversations every three days.')}
      </p>
      {error && (
        <Failure retry={t('Try again')} onRetry={() => setAttempt(attempt + 1)}>
          {error}
        </Failure>
      )}
      {!memory && !error && <LoadingSpinner />}
      {memory && block(name, memory.own, t('No saved memories yet.'))}
      {memory && block(t('Global memory'), memory.global, t('No shared memories yet.'))}
    </>
  )
}

/** Bots write down what others wrote to them: links open outside the app, and nothing is fetched unasked. */
const plainComponents = (onError: (error: unknown) => void): Components => ({
  a: ({ href = '', children }) => (
    <a
      href={href}
      onClick={(event) => {
        // Without this the click would follow the link in the app's own window.
        event.preventDefault()
        openExternal(href).catch(onError)
      }}
    >
      {children}
    </a>
  ),
  // The alternative text takes the picture's place, so no address in a memory is requested just by
  // showing it.
  img: ({ alt }) => alt,
})
