import { expect, test } from 'vitest'
import { fitBackground, fitLayout } from './margins'
import { DEFAULT_LAYOUT } from './style'

/** As recommended for a picture with a face on its right side. */
const BESIDE_FACE = {
  ...DEFAULT_LAYOUT,
  paddingTop: 86,
  paddingBottom: 90,
  paddingLeft: 187,
  paddingRight: 762,
}

test.each([
  ['where they were chosen, they stay', BESIDE_FACE, 1920, BESIDE_FACE],
  ['a wide wall may have its text at one side', BESIDE_FACE, 3840, BESIDE_FACE],
  ['the usual ones fit everywhere', DEFAULT_LAYOUT, 320, DEFAULT_LAYOUT],
  [
    'a small output gives half of its width to the text',
    BESIDE_FACE,
    1024,
    { ...BESIDE_FACE, paddingTop: 46, paddingBottom: 49, paddingLeft: 101, paddingRight: 411 },
  ],
])('margins: %s', (_name, layout, width, expected) => {
  expect(fitLayout(layout, width)).toEqual(expected)
})

test('a glass panel stays behind its text, unless it has its own place', () => {
  const panel = { type: 'color', color: '#000000', glass: true, glassMarginRight: 718 } as const
  expect(fitBackground(panel, BESIDE_FACE, 1920)).toBe(panel)
  expect(fitBackground(panel, BESIDE_FACE, 1024)).toMatchObject({ glassMarginRight: 367 })
  const placed = { ...panel, glassMarginLinked: false }
  expect(fitBackground(placed, BESIDE_FACE, 1024)).toBe(placed)
})
