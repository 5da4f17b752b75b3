import autoAnimate, { type AutoAnimationPlugin, getTransitionSizes } from '@formkit/auto-animate'
import { type ElementType, type HTMLAttributes, useEffect, useRef } from 'react'
import { isPhoneLayout, subscribePhoneLayout } from '#renderer/data/platform.ts'
import { reducedMotion } from './reduced-motion.ts'

type MobileAnimatedListProps = HTMLAttributes<HTMLElement> & {
  as?: ElementType
  enabled?: boolean
  /** Animates on every layout instead of the phone's alone. */
  allSizes?: boolean
}

/** A list whose items slide, fade and clip in and out when they come, go or move. */
export function MobileAnimatedList({
  as: Element = 'div',
  enabled = true,
  allSizes = false,
  ...rest
}: MobileAnimatedListProps) {
  const list = useRef<HTMLElement>(null)

  useEffect(() => {
    let stop: (() => void) | undefined
    const decide = () => {
      stop?.()
      const isOn = enabled && list.current && (allSizes || isPhoneLayout()) && !reducedMotion.matches
      stop = isOn && list.current ? autoAnimate(list.current, animateItem).destroy : undefined
    }
    decide()
    const unsubscribe = subscribePhoneLayout(decide)
    reducedMotion.addEventListener('change', decide)
    return () => {
      stop?.()
      unsubscribe()
      reducedMotion.removeEventListener('change', decide)
    }
  }, [enabled, allSizes])

  useEffect(() => {
    if (!list.current) return
    const observer = new MutationObserver((changes) => {
      for (const node of changes.flatMap(({ addedNodes, removedNodes }) => [
        ...addedNodes,
        ...removedNodes,
      ])) {
        // That is how the animation keeps an item on the page that has already gone.
        if (node instanceof HTMLElement && node.style.pointerEvents === 'none') leaveToTheEyes(node)
      }
    })
    observer.observe(list.current, { childList: true })
    return () => observer.disconnect()
  }, [])

  return <Element ref={list} {...rest} />
}

/** What is only still seen can't be pressed, focused or read aloud. */
function leaveToTheEyes(item: Element) {
  item.toggleAttribute('inert', true)
  item.setAttribute('aria-hidden', 'true')
}

const open = { opacity: 1, clipPath: 'inset(0)' }
const shut = { opacity: 0, clipPath: 'inset(0 0 100% 0)' }

const animateItem: AutoAnimationPlugin = (item, action, before, after) => {
  const timing = { duration: 300, easing: 'cubic-bezier(.22,1,.36,1)' }
  if (action === 'remove') {
    leaveToTheEyes(item)
    return new KeyframeEffect(item, [open, shut], { ...timing, fill: 'forwards' })
  }
  if (action === 'add') return new KeyframeEffect(item, [shut, open], timing)
  if (!before || !after) return new KeyframeEffect(item, [], timing)

  const [widthBefore, widthAfter, heightBefore, heightAfter] = getTransitionSizes(item, before, after)
  const from: Keyframe = {
    transform: `translate(${before.left - after.left}px, ${before.top - after.top}px)`,
  }
  const to: Keyframe = { transform: 'none' }
  if (widthBefore !== widthAfter) {
    from.width = `${widthBefore}px`
    to.width = `${widthAfter}px`
  }
  if (heightBefore !== heightAfter) {
    from.height = `${heightBefore}px`
    to.height = `${heightAfter}px`
  }
  return new KeyframeEffect(item, [from, to], timing)
}
