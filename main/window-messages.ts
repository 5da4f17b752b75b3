import type { IpcMain, IpcMainEvent, IpcMainInvokeEvent, WebContents } from 'electron'
import type { CallOutcome } from '#bridge/contract.ts'
import { messageOf } from '#common/message-of.ts'

/** What may pass between the main process and the page of one window, as `bridge/contract.ts` tells it. */
type Channels = { calls: object; sends: object; events: object }

type Args<Table, Name extends keyof Table> = Table[Name] extends (...args: infer Given) => unknown
  ? Given
  : never
type Answer<Table, Name extends keyof Table> = Table[Name] extends (...args: never[]) => infer Result
  ? Result | Awaited<Result>
  : never

/**
 * What passes between the main process and the page of one window.
 * Only that page's main frame is served: not a frame inside it, nor any other window.
 */
export function createWindowMessages<Of extends Channels>({
  ipcMain,
  page,
  refusal,
}: {
  ipcMain: Pick<IpcMain, 'handle' | 'removeHandler' | 'on' | 'off'>
  /** The page that is served now. */
  page: () => WebContents | undefined
  /** What another caller is told; undefined answers it with nothing. */
  refusal: (channel: keyof Of['calls']) => string | undefined
}) {
  function isFromPage({ senderFrame }: IpcMainInvokeEvent | IpcMainEvent) {
    const served = page()?.mainFrame
    return served !== undefined && senderFrame === served
  }

  return {
    /** Types hold for what the page's own code sends; a handler checks what must not go wrong. */
    answer<Channel extends keyof Of['calls'] & string>(
      channel: Channel,
      handler: (...args: Args<Of['calls'], Channel>) => Answer<Of['calls'], Channel>,
    ) {
      ipcMain.handle(channel, async (event, ...args): Promise<CallOutcome> => {
        if (!isFromPage(event)) {
          const error = refusal(channel)
          return error === undefined ? { value: undefined } : { error }
        }
        try {
          return { value: await handler(...(args as Args<Of['calls'], Channel>)) }
        } catch (error) {
          return { error: messageOf(error) }
        }
      })
      return () => ipcMain.removeHandler(channel)
    },
    /** Takes what the page sends without waiting for an answer. */
    hear<Channel extends keyof Of['sends'] & string>(
      channel: Channel,
      handler: (...args: Args<Of['sends'], Channel>) => void,
    ) {
      const listener = (event: IpcMainEvent, ...args: unknown[]) => {
        if (isFromPage(event)) handler(...(args as Args<Of['sends'], Channel>))
      }
      ipcMain.on(channel, listener)
      return () => {
        ipcMain.off(channel, listener)
      }
    },
    /** Is lost when there is no page. */
    push<Channel extends keyof Of['events'] & string>(
      channel: Channel,
      ...args: Args<Of['events'], Channel>
    ) {
      page()?.send(channel, ...args)
    },
  }
}

export type WindowMessages<Of extends Channels> = ReturnType<typeof createWindowMessages<Of>>
