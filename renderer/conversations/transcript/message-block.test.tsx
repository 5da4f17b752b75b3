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
  const { place } = mount(
    <div style={{ height: 300, overflow: 'auto' }}>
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
  const far = { hasToolbar: false, fades: [false, false] }
  await expect.poll(blocks).toEqual([near, far])
  place.firstElementChild?.scrollTo(0, 20_000)
  await expect.poll(() => blocks().map(({ hasToolbar }) => hasToolbar)).toEqual([false, true])
  await expect.poll(() => blocks()[1]).toEqual(near)
})
