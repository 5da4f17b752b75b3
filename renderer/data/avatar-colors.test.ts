import { expect, test } from 'vitest'
import { AVATAR_SURFACES, avatarColors, botAvatarColors, personAvatarColor } from './avatar-colors.ts'
import { initials } from './initials.ts'

test.each([
  ['#A1b2C3', '#A1b2C3'],
  ['#abc', '#a68bfa'],
  ['teal', '#a68bfa'],
  [undefined, '#a68bfa'],
])('a bot of colour %s is drawn in %s', (color, drawn) => {
  expect(avatarColors(color).background).toBe(drawn)
})

test('a drawn avatar has the tint that the page’s style mixes', () => {
  expect(botAvatarColors('#a68bfa', AVATAR_SURFACES.dark)).toEqual({
    foreground: '#a68bfa',
    background: '#302a40',
  })
  expect(botAvatarColors('#a68bfa', AVATAR_SURFACES.light).background).toBe('#e7e1f8')
})

test.each([
  ['their own colour, as stored', { id: 'abc', color: '#A1B2C3' }, 'Ada', '#A1B2C3'],
  ['their id, when their colour is none', { id: 'abc', color: '#abc' }, 'Ada', '#bd987f'],
  ['their name, when they are in no directory', undefined, ' ABC ', '#bd987f'],
  ['their name, when their id is empty', { id: '' }, 'abc', '#bd987f'],
])('a person’s colour follows %s', (_, person, name, color) => {
  expect(personAvatarColor(person, name)).toBe(color)
})

test.each([
  ['  ada   lovelace byron ', 'AL'],
  ['Mira', 'M'],
  ['𝒜da 🦊 fox', '𝒜🦊'],
  [' ', ''],
])('the initials of “%s” are “%s”', (name, letters) => {
  expect(initials(name)).toBe(letters)
})
