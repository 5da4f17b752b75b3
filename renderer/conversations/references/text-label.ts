import { isValidElement, type ReactNode } from 'react'

/** The words of something rendered, without their form. */
export function textLabel(children: ReactNode): string {
  if (typeof children === 'string' || typeof children === 'number') return String(children)
  if (Array.isArray(children)) return children.map(textLabel).join('')
  return isValidElement<{ children?: ReactNode }>(children) ? textLabel(children.props.children) : ''
}
