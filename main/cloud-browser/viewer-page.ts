import type { WebContents } from 'electron'

const isPicture = (value: unknown): value is string =>
  typeof value === 'string' && value.startsWith('data:image/png;base64,')

/** What the service's viewer page can be asked. Only `setInteractive` rejects: the rest it may not know. */
export function viewerPage(contents: Pick<WebContents, 'executeJavaScript'>) {
  const ask = (code: string): Promise<unknown> => contents.executeJavaScript(code)
  const picture = async (code: string) => {
    const answer = await ask(code).catch(() => null)
    return isPicture(answer) ? answer : null
  }
  return {
    /** Whether clicks and keys reach the remote screen. */
    setInteractive: (isInteractive: boolean) => ask(`setBrowserInteractive(${isInteractive})`),
    preview: () => picture(`window.getBrowserPreview?.()`),
    /** The remote screen as it looks at this moment. */
    fingerprint: () => picture(`document.querySelector('canvas')?.toDataURL('image/png')`),
    async aspectRatio() {
      const canvas = `document.querySelector('canvas')`
      const ratio = await ask(`${canvas}?.width / ${canvas}?.height`).catch(() => undefined)
      return typeof ratio === 'number' && Number.isFinite(ratio) && ratio > 0 ? ratio : undefined
    },
  }
}

export type ViewerPage = ReturnType<typeof viewerPage>
