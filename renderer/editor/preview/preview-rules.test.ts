// @vitest-environment happy-dom
import { describe, expect, test, vi } from 'vitest'
import { formatPlayingTime } from '../../program/playback'

// Has to stand before the imports below: they are awaited so that those modules load with this
// global in place, whereas static imports would run first.
vi.stubGlobal('church', { onEscape: () => {} })
const { fitCanvas } = await import('./DesignCanvas')
const { clampPreviewScale } = await import('./preview-scale')
const { fitCards } = await import('./CardGrid')
const { fitLetters, measureLines } = await import('./card-letters')
const { getCardText, layerSectionStyles } = await import('./section-style')

// 800 / 1920 is 0.4167, which makes the canvas 450 high and leaves 150, half of it above. In the
// second case both sides give 0.78125, so nothing is left over.
test.each([
  [1920, 1080, [0.4167, 0, 75]],
  [1024, 768, [0.7813, 0, 0]],
])('a canvas of %s × %s fills the viewport and is centred', (width, height, expected) => {
  const { canvasScale, canvasOffsetX, canvasOffsetY } = fitCanvas(
    { width, height },
    { width: 800, height: 600 },
  )
  expect([canvasScale, canvasOffsetX, canvasOffsetY].map((value) => Number(value.toFixed(4)))).toEqual(
    expected,
  )
})

test.each([
  ['three in a wide window', 3, 1880, 400, 613],
  ['one alone', 1, 1880, 900, 640],
  ['three in two rows', 3, 900, 460, 384],
  ['more than there is room for', 40, 512, 240, 188],
  ['more than there is room for, in a low window', 40, 512, 120, 160],
  ['any in a window that is hardly there', 3, 100, 40, 76],
])('cards use the room: %s', (_name, count, width, height, expected) => {
  expect(fitCards(count, 16 / 9, { width, height })).toBe(expected)
})

const VERSE = 'Amazing grace! how sweet the sound,\nThat saved a wretch like me!'

// The first line of the verse has 35 narrow letters, so 18.2 full widths. Twelve lines at 1.4 need
// (12 + 14.85 × 12) × 1.4, about 266 of 270 px; at 1.45 they would need 276. Forty lines never fit
// into 135 px and get 10 / 11.
test.each([
  ['their own size on a usual card', [VERSE], 240, 1],
  ['larger ones on a large card', [VERSE], 480, 2],
  ['smaller ones where a verse is long', [VERSE, Array(6).fill(VERSE).join('\n')], 480, 1.4],
  ['no smaller than can be read', [Array(20).fill(VERSE).join('\n')], 240, 0.91],
])('letters have %s', (_name, texts, width, expected) => {
  const size = fitLetters(texts.map(measureLines), { width, height: (width * 9) / 16 })
  // Sizes are reached by repeated steps of 0.05, so they are compared loosely.
  expect(size).toBeCloseTo(expected, 1)
})

test.each([
  [1.97 + 0.05, 2],
  [0.2 - 0.05, 0.2],
  [1 - 0.05, 0.95],
])('a zoom of %s becomes %s', (wanted, kept) => expect(clampPreviewScale(wanted)).toBe(kept))

test.each([
  [0, '0:00'],
  [59.99, '0:59'],
  [60, '1:00'],
  [3725, '62:05'],
])('%s seconds read %s', (seconds, text) => expect(formatPlayingTime(seconds)).toBe(text))

describe('the own style of a section', () => {
  const own = {
    text: { fontSize: 48, color: '#ffd700' },
    background: { type: 'color', color: '#102030' },
  } as const

  test('is absent when neither section nor output has one', () => {
    expect(layerSectionStyles(undefined, undefined)).toBeUndefined()
  })

  test('keeps what the output says nothing about', () => {
    // The null replaces the section's background, while the colour stays because the output names
    // only a size.
    expect(layerSectionStyles(own, { text: { fontSize: 100 }, background: null })).toEqual({
      text: { fontSize: 100, color: '#ffd700' },
      background: null,
    })
  })

  // At the ratio of 48 to 11, 20 px would become less than 5; it is held at 9.
  test.each([
    [48, 11],
    [100, 22],
    [20, 9],
  ])('shows %s px as %s px on a card', (fontSize, shown) => {
    expect(getCardText({ fontSize }).fontSize).toBe(shown)
  })
})
