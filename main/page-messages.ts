import type { IpcMain, IpcMainInvokeEvent, WebContents } from 'electron'
import type { CallOutcome, DesktopChannels } from '#bridge/contract.ts'

type Calls = DesktopChannels['calls']
type Events = DesktopChannels['events']

/** Answers one call of the page, at once or later. */
export type CallHandler<Channel extends keyof Calls> = (
  ...args: Parameters<Calls[Channel]>
) => Awaited<ReturnType<Calls[Channel]>> | ReturnType<Calls[Channel]>

/**
 * What passes between the main process and the main window's page.
 * Only that page's main frame is served: not a frame inside it, nor any other window.
 */
export function createPageMessages({
  ipcMain,
  page,
  refusal,
}: {
  ipcMain: Pick<IpcMain, 'handle' | 'removeHandler'>
  /** The page that is served now. */
  page: () => WebContents | undefined
  /** What another caller is told; undefined answers it with nothing. */
  refusal: (channel: keyof Calls) => string | undefined
}) {
  function isFromPage({ senderFrame }: IpcMainInvokeEvent) {
    const served = page()?.mainFrame
    return served !== undefined && senderFrame === served
  }

  return {
    /** Types hold for what the page's own code sends; a handler checks what must not go wrong. */
    answer<Channel extends keyof Calls>(channel: Channel, handler: CallHandler<Channel>) {
      ipcMain.handle(channel, async (event, ...args): Promise<CallOutcome> => {
        if (!isFromPage(event)) {
          const error = refusal(channel)
          return error === undefined ? { value: undefined } : { error }
        }
        try {
          return { value: await handler(...(args as Parameters<Calls[Channel]>)) }
        } catch (error) {
          return { error: error instanceof Error ? error.message : String(error) }
        }
      })
      return () => ipcMain.removeHandler(channel)
    },
    /** Is lost when there is no page. */
    push<Channel extends keyof Events>(channel: Channel, ...args: Parameters<Events[Channel]>) {
      page()?.send(channel, ...args)
    },
  }
}

export type PageMessages = ReturnType<typeof createPageMessages>
