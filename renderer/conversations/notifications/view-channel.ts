/*
 * Tabs that share a channel name answer each other's queries with their current view. A query
 * carries a random id, under which the asking tab keeps a callback until the waiting time is over
 * or a view matches.
 */
import type { View } from './web-notification-state.ts'

type Message = { type: 'query'; request: string } | { type: 'view'; request: string; view: View }

const answeringTime = 100

/** Lets the tabs of one user ask each other what they show. */
export function createViewChannel(name: string, ownView: () => View) {
  const channel = new BroadcastChannel(name)
  const queries = new Map<string, (view: View) => void>()
  const post = (message: Message) => channel.postMessage(message)

  channel.onmessage = ({ data }: MessageEvent<Message>) => {
    if (data.type === 'query') post({ type: 'view', request: data.request, view: ownView() })
    else queries.get(data.request)?.(data.view)
  }

  /** Whether another tab shows what `matches` looks for. */
  async function isShownElsewhere(matches: (view: View) => boolean) {
    const request = crypto.randomUUID()
    const isFound = await new Promise<boolean>((resolve) => {
      queries.set(request, (view) => matches(view) && resolve(true))
      // Without a match this gives `false` after 100 ms. Whichever call comes first settles the
      // promise, and later ones change nothing.
      setTimeout(resolve, answeringTime, false)
      post({ type: 'query', request })
    })
    queries.delete(request)
    return isFound
  }

  return { isShownElsewhere, close: () => channel.close() }
}
