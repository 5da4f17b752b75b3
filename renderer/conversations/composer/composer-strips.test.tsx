/*
 * Mounts the composer's strips with a reply set in the conversations store and measures how the
 * quoted message is laid out. Signing in comes before the dynamic imports, which load the modules
 * that work with the account.
 */
import { expect, test } from 'vitest'
import '#renderer/styles/layers.css'
import type { Bot } from '#common/records/bot.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'
import './composer.css'

await signInPage({ account: 'lively' })
const { account } = await import('#renderer/data/account.ts')
const { conversations } = await import('../conversations.ts')
const { ComposerStrips } = await import('./composer-strips.tsx')

test('the message replied to stands on one line, however it is written', async () => {
  const [bot] = await account().api<Bot[]>('/bots')
  if (!bot) throw new Error('The lively account has no bot')
  // The bold part alone is 270 characters, far more than 400 pixels hold, and a link, a line break
  // and a list item follow it.
  const content = `See **${'the plan '.repeat(30)}** and [this](https://example.com)\n- or that`
  const reply = { id: 'a', role: 'assistant', kind: 'text', content, created_at: '', data: {} } as const
  conversations().set({ reply })
  const { place } = mount(<ComposerStrips bot={bot} />)
  place.style.width = '400px'
  const [words] = place.getElementsByTagName('strong')
  const line = words?.nextElementSibling
  expect(line?.textContent).toContain('or that')
  expect(line?.getBoundingClientRect().height).toBeLessThan(30)
})
