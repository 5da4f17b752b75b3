import { expect, test } from 'vitest'
import { localizedHtml } from './texts.ts'

test('a text shows in HTML as it is written', () => {
  expect(localizedHtml('Smileys & emotion')).toBe('Smileys &amp; emotion')
  expect(localizedHtml('We sent a 6-digit code to <email>{{email}}</email>.')).toBe(
    'We sent a 6-digit code to &lt;email&gt;{{email}}&lt;/email&gt;.',
  )
  // Texts that no catalogue has come back as they are; what looks escaped already stays visible as written.
  expect(localizedHtml('"&lt;"' as 'Settings…')).toBe('&quot;&amp;lt;&quot;')
})
