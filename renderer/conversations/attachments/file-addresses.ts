import { useRef, useState } from 'react'
import type { Attachment } from '#common/records/attachment.ts'
import { account } from '#renderer/data/account.ts'
import { downloadFile } from '#renderer/data/download-file.ts'
import { t } from '#renderer/data/texts.ts'

/** A signed address that expires; everything on it can be shown or played. */
export async function viewingAddress(path: string) {
  const { url } = await account().api<{ url: string }>(
    `/files/download?preview=true&path=${encodeURIComponent(path)}`,
  )
  return url
}

/** The bytes as they are stored now. */
export async function readFile(path: string, signal?: AbortSignal) {
  const address = await viewingAddress(path)
  const answer = await fetch(address, { signal, cache: 'no-store' }).catch(() => undefined)
  if (!answer?.ok) throw new Error(t('Could not load this file.'))
  return answer.arrayBuffer()
}

async function downloadAddress(path: string) {
  const { url } = await account().api<{ url: string }>(`/files/download?path=${encodeURIComponent(path)}`)
  return url
}

/** Saves files, one at a time. */
export function useDownload() {
  const isRunning = useRef(false)
  const [state, setState] = useState({ downloading: false, error: '' })

  async function download({ path, name }: Pick<Attachment, 'path' | 'name'>, localAddress?: string) {
    if (isRunning.current) return
    isRunning.current = true
    setState({ downloading: true, error: '' })
    let error = ''
    try {
      await downloadFile(localAddress ?? (await downloadAddress(path)), name)
    } catch (failure) {
      error = (failure instanceof Error && failure.message) || t('Could not download this file.')
    }
    isRunning.current = false
    setState({ downloading: false, error })
  }

  return { ...state, download, clearError: () => setState((state) => ({ ...state, error: '' })) }
}
