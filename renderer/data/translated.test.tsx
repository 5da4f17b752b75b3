import { expect, test } from 'vitest'
import { mount } from '#renderer/mount.test-support.ts'
import { setLocale, useLocale } from './texts.ts'
import { Translated } from './translated.tsx'

test('puts each tagged stretch into its element', () => {
  const { place } = mount(
    <Translated
      text="By continuing, you agree to our <terms>Terms of Service</terms> and <privacy>Privacy Policy</privacy>."
      tags={{ terms: <a href="/terms">…</a>, privacy: <a href="/privacy">…</a> }}
    />,
  )
  expect(place.innerHTML).toBe(
    'By continuing, you agree to our <a href="/terms">Terms of Service</a> and <a href="/privacy">Privacy Policy</a>.',
  )
})

test('shows a value as it is, even one that looks like a tag', () => {
  const email = '</email><email>a&b@example.com{{email}}'
  const { place } = mount(
    <Translated
      text="We sent a 6-digit code to <email>{{email}}</email>."
      values={{ email }}
      tags={{ email: <strong /> }}
    />,
  )
  expect(place.textContent).toBe(`We sent a 6-digit code to ${email}.`)
  expect(place.querySelectorAll('strong')).toHaveLength(1)
})

function Language() {
  return useLocale()
}

test('renders subscribed components again after a switch', async () => {
  const { place } = mount(<Language />)
  expect(place.textContent).toBe('en')
  await setLocale('de')
  await expect.poll(() => place.textContent).toBe('de')
  await setLocale('en')
})
