/*
 * Lists the names of the stored bots, each keyed by its id.
 */
import { useApp } from '#renderer/shell/app/use-app.ts'

export default function Shell() {
  const bots = useApp(({ storedBots }) => storedBots)
  return (
    <main>
      <ul>
        {bots.map(({ id, name }) => (
          <li key={id}>{name}</li>
        ))}
      </ul>
    </main>
  )
}
