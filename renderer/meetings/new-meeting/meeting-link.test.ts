/*
 * Checks how the address of a meeting is reduced to one canonical link, and how such a link is
 * found in pasted text. The table feeds single addresses to the strict parser and lists undefined
 * for a refusal. The last test puts a whole invitation and half-typed links through the functions
 * built on that parser.
 */
import { expect, test } from 'vitest'
import { meetingInviteInput, meetingInviteLink, meetingLink, meetingLinkInText } from './meeting-link.ts'

const teamsMeeting = 'https://teams.microsoft.com/l/meetup-join/19%3ameeting_NjQ-x%40thread.v2/0'

test.each([
  ['https://MEET.google.com/ABC-defg-HIJ/?authuser=1#top', 'https://meet.google.com/abc-defg-hij'],
  ['https://meet.google.com:443/abc-defg-hij', 'https://meet.google.com/abc-defg-hij'],
  ['http://meet.google.com/abc-defg-hij', undefined],
  ['https://mira@meet.google.com/abc-defg-hij', undefined],
  ['https://meet.google.com:8443/abc-defg-hij', undefined],
  ['https://meet.google.com.example/abc-defg-hij', undefined],
  ['https://teams.live.com/meet/1234567890?p=aB&x=1', 'https://teams.live.com/meet/1234567890?p=aB'],
  ['https://teams.live.com/meet/123456789', undefined],
  [`https://teams.microsoft.com/meet/${'1'.repeat(21)}`, undefined],
  [
    'https://teams.microsoft.com/l/meetup-join/19:Meeting_NjQ-x@Thread.v2/0?context=%7b%7d&tenant=1',
    `${teamsMeeting}?context=%7B%7D`,
  ],
  [teamsMeeting.replace('microsoft', 'live'), undefined],
  ['https://eu-01.zoom.us/wc/12345678901/join?pwd=a1', 'https://eu-01.zoom.us/j/12345678901?pwd=a1'],
  ['https://zoom.us/j/123456789?pwd=', 'https://zoom.us/j/123456789'],
  ['https://zoom.us/j/123456789?pwd=a&pwd=b', undefined],
  ['https://notzoom.us/j/123456789', undefined],
  [`https://zoom.us/j/123456789?${'x'.repeat(4096)}`, undefined],
])('the address %s leads to %s', (address, url) => {
  // A refusal is null, which `?.url` turns into the undefined of the table.
  expect(meetingLink(address)?.url).toBe(url)
})

/**
 * The notes link comes first and has to be passed over. In the second, `&amp;` becomes `&`, and
 * the closing `).` is cut off before parsing.
 */
const invitation = `Mira invites you (https://example.com/notes).
Join here: https://larkspur.zoom.us/j/12345678901?from=mail&amp;pwd=a1b2). Or call.`

test('a whole invitation becomes its link, and what is typed stays as it is', () => {
  const url = 'https://larkspur.zoom.us/j/12345678901?pwd=a1b2'
  // The spaces push the text past 4096 characters, so it fails as one address; the search still
  // measures the link by its own length.
  expect(meetingLinkInText(invitation + ' '.repeat(5000))).toEqual({ source: 'zoom', url })
  expect(meetingInviteInput(invitation)).toBe(url)
  expect(meetingInviteInput('zoom.us/j/123 ')).toBe('zoom.us/j/123 ')
  expect(meetingInviteLink(' zoom.us/j/12345678901 ')?.url).toBe('https://zoom.us/j/12345678901')
  expect(meetingInviteLink('ftp://zoom.us/j/12345678901')).toBeNull()
})
