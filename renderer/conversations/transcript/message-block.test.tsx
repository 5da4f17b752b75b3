/*
 * Mounts message blocks in a scroller 300 pixels high, with a spacer of 20,000 pixels that puts
 * one end far out of view. What the blocks pass to their children shows in a toolbar or button,
 * and the fading of code is read from computed styles or from an attribute. The stylesheets are
 * imported because layout and masks depend on them.
 */
import { expect, test } from 'vitest'
import { mount } from '#renderer/mount.test-support.ts'
import { MessageMarkdown } from '../message/message-markdown.tsx'
import { MessageBlock } from './message-block.tsx'
import '../conversation/conversation-pane.css'
import '../message/message.css'

const code = (line: string) => `\`\`\`\n${line}\n\`\`\``

test('messages get their toolbars near the view, and fade out code only where it goes on', async () => {
  const block = (rowCount: number) => (
    <MessageBlock rowCount={rowCount}>
      {(isNearView) => (
        <article className="message assistant">
          {isNearView && <div role="toolbar" />}
          <div className="bubble">
            <MessageMarkdown content={`${code('short')}\n\n${code('long '.repeat(400))}`} />
          </div>
        </article>
      )}
    </MessageBlock>
  )
  // The observer takes this scroller as its root and widens it by its own height, so about 300
  // pixels above and below count as near. The spacer is far longer than that.
  const { place } = mount(
    <div className="message-scroll" style={{ height: 300 }}>
      {block(1)}
      <div style={{ height: 20_000 }} />
      {block(1)}
    </div>,
  )
  const blocks = () =>
    [...place.querySelectorAll('.message-block')].map((shown) => ({
      hasToolbar: shown.querySelector('[role=toolbar]') !== null,
      fades: [...shown.querySelectorAll('pre')].map((part) => getComputedStyle(part).maskImage !== 'none'),
    }))
  const near = { hasToolbar: true, fades: [false, true] }
  // The long line doesn't fade here although it is cut off, as the block follows its code only
  // while it is near.
  const far = { hasToolbar: false, fades: [false, false] }
  await expect.poll(blocks).toEqual([near, far])
  place.firstElementChild?.scrollTo(0, 20_000)
  await expect.poll(() => blocks().map(({ hasToolbar }) => hasToolbar)).toEqual([false, true])
  // The fade may come later than the toolbar, so it is awaited separately.
  await expect.poll(() => blocks()[1]).toEqual(near)
})

test('messages keep their toolbars while a menu is open, and code fades out once a line outgrows it', async () => {
  const view = (line: string) => (
    <div className="message-scroll" style={{ height: 300 }}>
      <MessageBlock rowCount={1}>
        {(isNearView) => (
          <article className="message assistant">
            {isNearView && <button type="button" aria-expanded />}
            <div className="bubble">
              <MessageMarkdown content={code(line)} />
            </div>
          </article>
        )}
      </MessageBlock>
      <div style={{ height: 20_000 }} />
    </div>
  )
  const { place, render } = mount(view('short'))
  const fades = () => place.querySelector('pre')?.hasAttribute('data-cut-off')
  await expect.poll(() => place.querySelector('button')).not.toBe(null)
  // Polling for false would succeed before anything was measured, so two frames pass first.
  for (const _ of [1, 2]) await new Promise(requestAnimationFrame)
  expect(fades()).toBe(false)
  // The block stays near, so its effect doesn't run again: the new width has to be noticed by what
  // is already following the code.
  render(view('long '.repeat(400)))
  await expect.poll(fades).toBe(true)
  place.firstElementChild?.scrollTo(0, 20_000)
  // The observer gets time to report that the block is out of view. The button's own aria-expanded
  // then has to keep it there.
  for (const _ of [1, 2, 3, 4]) await new Promise(requestAnimationFrame)
  expect(place.querySelector('button')).not.toBe(null)
})
