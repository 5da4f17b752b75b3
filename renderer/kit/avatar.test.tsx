/*
 * Checks in a real browser that a bot's drawn colour equals the computed one, that a person's
 * photo falls back to initials, and which icon a meeting's source gets. The first two mount
 * components and read the DOM; the last calls a plain function with a table of cases.
 */
import { afterEach, expect, test } from 'vitest'
import { AVATAR_SURFACES, botAvatarColors } from '#renderer/data/avatar-colors.ts'
import { mount } from '#renderer/mount.test-support.ts'
import '#renderer/styles/layers.css'
import { Avatar } from './avatar.tsx'
import { meetingPlatformIcon } from './meeting-platform-icon.tsx'
import { PersonAvatar } from './person-avatar.tsx'

// The theme sits on the root element, which all tests of the page share.
afterEach(() => {
  delete document.documentElement.dataset.theme
})

test.each(['light', 'dark'] as const)(
  'in the %s theme, the page and notifications draw a bot alike',
  (theme) => {
    document.documentElement.dataset.theme = theme
    const { place } = mount(<Avatar bot={{ name: 'Research Desk', color: '#60a886' }} />)
    const drawn = botAvatarColors('#60a886', AVATAR_SURFACES[theme]).background
    // Without a match the list of channels is empty, so the comparison fails on a bare # instead
    // of throwing here.
    const [, ...channels] = getComputedStyle(place.firstElementChild ?? place).backgroundColor.match(
      /srgb ([\d.]+) ([\d.]+) ([\d.]+)/,
    ) ?? ['']
    // A channel of 0.02 becomes 5.1, then 5, then 05; without the padding the hex would lose a
    // digit.
    const hex = channels.map((part) =>
      Math.round(Number(part) * 255)
        .toString(16)
        .padStart(2, '0'),
    )
    expect(`#${hex.join('')}`).toBe(drawn)
  },
)

test('a photo that fails gives way to initials until there is another', async () => {
  const mira = (photo_url: string) => (
    <PersonAvatar
      name="Someone"
      person={{ id: '1', name: 'Mira Lindqvist', email: null, is_self: false, photo_url }}
    />
  )
  const { place, render } = mount(mira('data:image/png,broken'))
  // ML comes from the person's own name, not from the name prop.
  await expect.poll(() => place.querySelector('[data-initials="ML"]')).toBeTruthy()
  const pixel = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw=='
  // Renders into the same component, so a failure remembered from the first address must not hold
  // for the second.
  render(mira(pixel))
  expect(place.querySelector('img')?.src).toBe(pixel)
})

const mac = 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)'
// A phone call takes its icon from the device, and Android wins although that text also contains
// Macintosh. The sources phone and microphone must not pass for phone_call.
test.each([
  ['slack', mac, 'slack'],
  ['phone_call', mac, 'phone-ios'],
  ['phone_call', 'Mozilla/5.0 (Windows NT 10.0)', 'phone'],
  ['phone_call', `Android ${mac}`, 'phone-android'],
  ['phone', mac, 'calendar'],
  ['microphone', mac, 'calendar'],
  [undefined, mac, 'calendar'],
])('a meeting from %s, looked at on %s, shows %s', (source, device, icon) => {
  expect(meetingPlatformIcon(source, device)).toBe(icon)
})
