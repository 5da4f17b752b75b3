import type { ComponentProps } from 'react'

/** A button that shows only an icon; `title` is its tooltip and its accessible name. */
export function IconButton({ title, className = '', ...rest }: ComponentProps<'button'> & { title: string }) {
  return <button type="button" className={`icon ${className}`} title={title} aria-label={title} {...rest} />
}
