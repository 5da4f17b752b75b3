/*
 * Measures the contrast of the colour tokens as the browser paints them, in both themes. The pairs
 * hold only names and the least ratio; the colours are looked up when contrast runs, after the
 * theme has been set on the root element.
 */
import { afterAll, describe, expect, test } from 'vitest'
import './layers.css'

const root = document.documentElement
const canvas = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })
if (!canvas) throw new Error('No canvas to measure colours with')
const paper = canvas

/** What the eye gets when the tokens lie over one another, the lowest first. */
function luminance(...tokens: string[]) {
  // Each token is painted over the same pixel without clearing it, so a translucent one mixes with
  // those below. The first has to be opaque, or the colour measured before would show through.
  for (const token of tokens) {
    const probe = document.body.appendChild(document.createElement('i'))
    // The canvas can't resolve var(), so an element does it and gives back the computed colour.
    probe.style.color = `var(--color-${token})`
    paper.fillStyle = getComputedStyle(probe).color
    paper.fillRect(0, 0, 1, 1)
    probe.remove()
  }
  const [red = 0, green = 0, blue = 0] = [...paper.getImageData(0, 0, 1, 1).data].map((channel) => {
    // Turns the stored sRGB value into linear light before weighting, so that black gives 0 and
    // white 1.
    const share = channel / 255
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

function contrast(above: string[], below: string[]) {
  // Sorted by brightness, so the ratio is at least 1 whichever side is lighter: white and black
  // give 1.05 / 0.05 = 21.
  const [light = 0, dark = 0] = [luminance(...below, ...above), luminance(...below)].sort((a, b) => b - a)
  return (light + 0.05) / (dark + 0.05)
}

const surfaces = ['page', 'sidebar', 'raised', 'well']
/**
 * The empty list stands for the bare surface.
 */
const overlays = [[], ['hover'], ['selected'], ['pressed']]
const plainText = [
  'text',
  'text-soft',
  'text-faint',
  'accent-text',
  'success-text',
  'warning-text',
  'danger-text',
]

/** What is read needs 4.5 : 1, what only has to be seen 3 : 1. */
const pairs: [above: string, below: string[], least: number][] = [
  ...plainText.flatMap((text) =>
    surfaces.flatMap((surface) => overlays.map((overlay) => [text, [surface, ...overlay], 4.5] as const)),
  ),
  ...['accent', 'success', 'warning', 'danger'].flatMap((tone) => [
    [`${tone}-text`, [`${tone}-soft`], 4.5] as const,
    ['text', [`${tone}-soft`], 4.5] as const,
  ]),
  ...['accent', 'danger'].flatMap((tone) =>
    ['', '-hover', '-pressed'].map((state) => [`on-${tone}`, [tone + state], 4.5] as const),
  ),
  ...['line-field', 'accent', 'success', 'warning', 'danger', 'recording', 'focus'].flatMap((mark) =>
    surfaces.map((surface) => [mark, [surface], 3] as const),
  ),
].map(([above, below, least]) => [above, [...below], least])

describe.each(['light', 'dark'])('in the %s theme', (theme) => {
  // Both themes share one root element, so the attribute must not outlast its group.
  afterAll(() => root.removeAttribute('data-theme'))

  test('everything can be read and every control be seen', () => {
    root.dataset.theme = theme
    // Collects all pairs that fall short, so that one run names each of them with its ratio.
    const tooFaint = pairs
      .map(([above, below, least]) => ({ above, below, least, got: contrast([above], below) }))
      .filter(({ got, least }) => got < least)
      .map(({ above, below, least, got }) => `${above} on ${below.join('+')}: ${got.toFixed(2)} < ${least}`)
    expect(tooFaint).toEqual([])
  })
})
