/*
 * Offers to remove something and, while `isRemoving`, says that it is under way.
 */
import type { ComponentProps } from 'react'
import { t } from '#renderer/data/texts.ts'

type RemoveButtonProps = ComponentProps<'button'> & { label?: string; isRemoving?: boolean }

/** A row offers it once `ManageButton` is pressed. */
export function RemoveButton({ label, isRemoving = false, ...button }: RemoveButtonProps) {
  // What the caller passes comes last, so its `className` or `disabled` replaces the one set here.
  return (
    <button
      type="button"
      className="button small destructive"
      aria-label={label}
      disabled={isRemoving}
      {...button}
    >
      {isRemoving ? t('Removing…') : t('Remove')}
    </button>
  )
}
