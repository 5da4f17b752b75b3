/*
 * Covers the links that messages carry: writing them, reading them back and taking them out of a
 * text, then the plain-text preview. Many cases are round trips, because what one function writes
 * another must be able to read. The others hold near misses, which have to come back as null or
 * stay in the text unchanged.
 */
import { describe, expect, test } from 'vitest'
import { liveMeetingContent, splitLiveMeetingReference, withMeetingReference } from './meeting-links.ts'
import { plainTextPreview } from './plain-text-preview.ts'
import { groupLabel, parsePersonReference, parseReferenceGroup } from './reference-groups.ts'
import { parseReference, referenceText, splitReferences } from './references.ts'

/**
 * The live header takes only ids of exactly 36 hexadecimal digits and hyphens, so a short "m1"
 * would not do there.
 */
const recording = '0f8fad5b-d9cb-469f-a165-70867728950e'

describe('references', () => {
  test.each([
    ['meeting:m1?source=zoom', { kind: 'meeting', id: 'm1', source: 'zoom', meetingId: '' }],
    ['action-item:a1?meeting=m1', { kind: 'action-item', id: 'a1', source: '', meetingId: 'm1' }],
    ['bot:b1', { kind: 'bot', id: 'b1', source: '', meetingId: '' }],
    ['person:p1', null],
    ['https://example.com/', null],
    ['meeting:', null],
    ['meeting:a b', null],
  ])('reads the target %s', (href, expected) => {
    // The title stands in the link's text and not in its target, so it is empty here.
    expect(parseReference(href)).toEqual(expected && { ...expected, title: '' })
  })

  test('writes what it reads back, whatever the title and the source hold', () => {
    const reference = {
      kind: 'meeting',
      id: 'm1',
      title: 'Plan [Q1]\nnow',
      source: 'a b)',
      meetingId: 'x',
    } as const
    const text = referenceText(reference)
    // Each bracket and line end in the title becomes one blank, hence the double ones. The ")" in
    // the source has to be escaped, or it would end the link early.
    expect(text).toMatch(/^\[Plan {2}Q1 {2}now\]\(meeting:m1\?source=.*&meeting=x\)$/)
    expect(splitReferences(text)).toEqual({
      text: '',
      references: [{ ...reference, title: 'Plan  Q1  now' }],
    })
  })

  test('takes references out of a text, with the lines that held nothing else', () => {
    // The second line goes because only a blank is left of it. The repeated m1 keeps its first
    // title, and a link without text is not taken as a reference.
    const text = 'See [Plan](meeting:m1)\n[Other name](meeting:m1) [Call](action-item:a1)\n[](bot:b1)\nthanks'
    expect(splitReferences(text)).toMatchObject({
      text: 'See \n[](bot:b1)\nthanks',
      references: [{ id: 'm1', title: 'Plan' }, { id: 'a1' }],
    })
  })

  test('reads groups and people', () => {
    // The repeated "a" is dropped on reading, so the label counts 2 meetings and not 3.
    const group = parseReferenceGroup('meetings:a,b,a')
    expect(group).toEqual({ kind: 'meetings', ids: ['a', 'b'] })
    expect(group && groupLabel(group)).toBe('2 meetings')
    expect(groupLabel({ kind: 'action-items', ids: ['a'] })).toBe('1 action')
    for (const target of ['meetings:a,,b', 'meetings:', 'meeting:a', 'meetings:a, b']) {
      expect(parseReferenceGroup(target)).toBeNull()
    }
    expect(parsePersonReference('person:p-1')).toBe('p-1')
    expect(parsePersonReference('person:p 1')).toBeNull()
  })
})

describe('meeting links', () => {
  test('a live meeting’s header reads back, also in capitals', () => {
    const content = liveMeetingContent({ id: recording, title: 'Stand-up [A]', source: '' }, 'What next?')
    expect(splitLiveMeetingReference(content)).toEqual({
      reference: { kind: 'meeting', id: recording, title: 'Stand-up  A ', source: 'desktop' },
      content: 'What next?',
    })
    // The header is matched in either case, but the id comes back as written.
    const capitals = `[LIVE: X](MEETING:${recording.toUpperCase()}?source=zoom)\r\n\r\nHi`
    expect(splitLiveMeetingReference(capitals).reference?.id).toBe(recording.toUpperCase())
  })

  // The first id has 37 characters; the second header lacks the blank line behind it.
  test.each([
    `[Live: X](meeting:${recording}0?source=zoom)\n\nHi`,
    `[Live: X](meeting:${recording}?source=zoom)\nHi`,
  ])('a header that is not whole stays in the text: %s', (content) =>
    expect(splitLiveMeetingReference(content)).toEqual({ reference: null, content }),
  )

  test('links a meeting once', () => {
    const meeting = { id: 'm1', title: 'Plan' }
    expect(withMeetingReference('Hi', meeting)).toBe('Hi\n\n[Plan](meeting:m1)')
    // A link without text and with a query still counts as a link to m1, so nothing is appended.
    expect(withMeetingReference('[](meeting:m1?source=zoom)', meeting)).toBe('[](meeting:m1?source=zoom)')
    expect(withMeetingReference('[X](meeting:m2)', meeting)).toContain('(meeting:m1)')
    expect(withMeetingReference('Hi', null)).toBe('Hi')
  })
})

describe('plain-text preview', () => {
  test.each([
    ['## Plan\n- buy **[milk](https://shop)**', 'Plan buy milk'],
    ['![a cat](cat.png) and <b>bold</b>', 'a cat and bold'],
    ['> quoted `code`\n\n1. first', 'quoted code 1. first'],
    ['[](bot:b1) [open', '[](bot:b1) [open'],
    ['[see ![plan](p.png)](https://x) a < b', 'see plan a < b'],
  ])('%s', (content, preview) => expect(plainTextPreview(content)).toBe(preview))

  test.each(['[', '![', '<', '[a](', '[]'])('long runs of "%s" take no time', (piece) => {
    // Its own time: a busy computer may need much more.
    const start = process.threadCpuUsage()
    // Searching to the end again from every opener would make the time grow with the square of the
    // length. The limit is in microseconds: half a second of processor time.
    plainTextPreview(piece.repeat(200_000))
    expect(process.threadCpuUsage(start).user).toBeLessThan(500_000)
  })
})
