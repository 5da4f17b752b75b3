import { useEffect, useState } from 'react'
import type { ChatMessageData } from '#common/records/chat-message.ts'
import { callAt } from '#renderer/data/call-at.ts'
import { type ConnectResult, connectApp } from '#renderer/data/connections.ts'
import { openExternal } from '#renderer/data/external-links.ts'
import { useOperation } from '#renderer/kit/use-operation.ts'

const spinningTime = 60_000
/** For pages that don't say how long they can be used. */
const longestWait = 10 * 60_000

/** Connects the app that a bot's message asks for, and follows what the service says of it in the message. */
export function useConnection(data: ChatMessageData, botId: string) {
  const { connected = false, url, connection_id, auth_status, expires_at, run_id } = data
  const [isConnected, setConnected] = useState(connected)
  /** The authorization page that the user may be on right now. */
  const [pending, setPending] = useState(() => preparedPage(data))
  const [isSpinning, setSpinning] = useState(pending !== undefined)
  const [isAsking, setAsking] = useState(false)
  const operation = useOperation()

  useEffect(() => {
    if (connected) {
      setConnected(true)
      setAsking(false)
    }
    if (connected || auth_status === 'expired') setPending(undefined)
    else if (url) setPending({ url, connection_id })
  }, [connected, url, connection_id, auth_status])

  const isWaiting = pending !== undefined && !isConnected
  const waitingFor = pending?.connection_id

  // biome-ignore lint/correctness/useExhaustiveDependencies: another connection is waited for anew.
  useEffect(() => {
    setSpinning(isWaiting)
    if (!isWaiting) return
    const timer = setTimeout(() => setSpinning(false), spinningTime)
    return () => clearTimeout(timer)
  }, [isWaiting, waitingFor])

  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    if (!isWaiting) return
    // What can't be read as a time has no time left.
    const end = expires_at ? Date.parse(expires_at) || 0 : Date.now() + longestWait
    return callAt(end, () => setPending(undefined))
  }, [isWaiting, waitingFor, expires_at])

  /** Starts the authorization, or opens the page of the one under way. Call it within the user's click. */
  async function connect() {
    const result = pending ?? (await connectApp(data.toolkit ?? '', { bot_id: botId, run_id }))
    if (!result.connected && !result.url) throw new Error()
    if (result.connected) setConnected(true)
    else setPending(result)
    setAsking(false)
    if (!result.connected && result.url) await openExternal(result.url)
  }

  return {
    ...operation,
    isConnected,
    isWaiting,
    isSpinning,
    isAsking,
    setAsking,
    authorize: () => operation.run(connect),
  }
}

function preparedPage({
  connected,
  url,
  connection_id,
  auth_status,
}: ChatMessageData): ConnectResult | undefined {
  return url && !connected && auth_status !== 'expired' ? { url, connection_id } : undefined
}
