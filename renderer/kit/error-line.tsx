import type { ComponentProps } from 'react'

/** What has just failed, right below what it concerns; nothing while there is nothing to tell. */
export function ErrorLine({ children, ...rest }: ComponentProps<'p'>) {
  if (!children) return null
  return (
    <p className="error-line" role="alert" {...rest}>
      {children}
    </p>
  )
}
