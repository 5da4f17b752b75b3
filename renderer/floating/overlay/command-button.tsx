import type { ComponentProps } from 'react'
import { useStore } from 'zustand'
import type { WidgetCommand } from '#bridge/contract.ts'
import type { Overlay } from './overlay.ts'

type CommandButtonProps = ComponentProps<'button'> & { overlay: Overlay; command: WidgetCommand }

/** Can be pressed unless that would repeat or contradict what is being done. */
export function CommandButton({ overlay, command, ...rest }: CommandButtonProps) {
  useStore(overlay.store)
  return (
    <button
      type="button"
      disabled={!overlay.canRun(command)}
      onClick={() => void overlay.run(command)}
      {...rest}
    />
  )
}
