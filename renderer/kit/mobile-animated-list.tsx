import {
  Component,
  createRef,
  type ElementType,
  type HTMLAttributes,
  isValidElement,
  type ReactNode,
} from 'react'
import { isPhoneLayout } from '#renderer/data/platform.ts'
import { moveItems, type Places, placesOf } from './move-items.ts'
import { reducedMotion } from './reduced-motion.ts'

type MobileAnimatedListProps = HTMLAttributes<HTMLElement> & {
  as?: ElementType
  /** Nothing moves while this is false, nor with the change that turns it on or off. */
  enabled?: boolean
  /** Animates on every layout instead of the phone's alone. */
  allSizes?: boolean
}

/**
 * A list whose items slide, fade and clip in and out when they come, go or move. It is a class because only a class is
 * told right before the page changes, while everything still stands where it did.
 */
export class MobileAnimatedList extends Component<MobileAnimatedListProps> {
  private list = createRef<HTMLElement>()

  override getSnapshotBeforeUpdate({ children, enabled: wasEnabled = true }: MobileAnimatedListProps) {
    const { enabled = true, allSizes = false } = this.props
    const isOn = wasEnabled && enabled && (allSizes || isPhoneLayout()) && !reducedMotion.matches
    if (!isOn || !this.list.current || hasSameItems(children, this.props.children)) return null
    return placesOf(this.list.current)
  }

  override componentDidUpdate(_: unknown, __: unknown, places: Places | null) {
    if (places && this.list.current) moveItems(this.list.current, places)
  }

  override render() {
    const { as: Element = 'div', enabled, allSizes, style, ...rest } = this.props
    // Who leaves is placed in it.
    return <Element ref={this.list} style={{ position: 'relative', ...style }} {...rest} />
  }
}

function hasSameItems(one: ReactNode, other: ReactNode): boolean {
  if (Array.isArray(one) && Array.isArray(other)) {
    return one.length === other.length && one.every((item, index) => hasSameItems(item, other[index]))
  }
  return isValidElement(one) && isValidElement(other) ? one.key === other.key : one === other
}
