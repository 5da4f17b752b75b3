import type { Attachment } from '#common/records/attachment.ts'
import { account } from '#renderer/data/account.ts'
import { downloadFile } from '#renderer/data/download-file.ts'
import { t } from '#renderer/data/texts.ts'
import { timeLimits, within } from '#renderer/data/time-limits.ts'
import { useOperation } from '#renderer/kit/use-operation.ts'

/** A signed address that expires; everything on it can be shown or played. */
export async function viewingAddress(path: string, api = account().api) {
  const { url } = await api<{ url: string }>(`/files/download?preview=true&path=${encodeURIComponent(path)}`)
  return url
}

/** Nothing when the file isn't to be had. Once it comes, it may take as long as it needs. */
export const fetchFile = (address: string, options?: RequestInit) =>
  within(timeLimits.read, fetch(address, options), () => undefined).catch(() => undefined)

/** The bytes as they are stored now. */
export async function readFile(path: string, signal?: AbortSignal, api = account().api) {
  const address = await viewingAddress(path, api)
  const answer = await fetchFile(address, { signal, cache: 'no-store' })
  if (!answer?.ok) throw new Error(t('Could not load this file.'))
  return answer.arrayBuffer()
}

async function downloadAddress(path: string) {
  const { url } = await account().api<{ url: string }>(`/files/download?path=${encodeURIComponent(path)}`)
  return url
}

/** Saves files, one at a time. */
export function useDownload() {
  const { busy, error, run, clearError } = useOperation(t('Could not download this file.'))
  const download = ({ path, name }: Pick<Attachment, 'path' | 'name'>, localAddress?: string) =>
    run(async () => downloadFile(localAddress ?? (await downloadAddress(path)), name))
  return { downloading: busy, error, clearError, download }
}
