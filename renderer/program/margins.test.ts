import { expect, test } from 'vitest'
import { BUILT_IN_CANVAS } from './canvas'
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

/** As recommended for a picture with its light at the top. */
const BELOW_LIGHT = { ...DEFAULT_LAYOUT, paddingTop: 378, paddingBottom: 102 }

const OLD_PROJECTOR = { width: 1024, height: 768 }

test.each([
  ['where they were chosen, they stay', BESIDE_FACE, BUILT_IN_CANVAS, BESIDE_FACE],
  ['a wide wall may have its text at one side', BESIDE_FACE, { width: 3840, height: 1080 }, BESIDE_FACE],
  ['the usual ones fit everywhere', DEFAULT_LAYOUT, { width: 320, height: 200 }, DEFAULT_LAYOUT],
  [
    'a small output gives half of its width to the text',
    BESIDE_FACE,
    OLD_PROJECTOR,
    { ...BESIDE_FACE, paddingTop: 46, paddingBottom: 49, paddingLeft: 101, paddingRight: 411 },
  ],
  [
    'and half of its height',
    BELOW_LIGHT,
    OLD_PROJECTOR,
    { ...BELOW_LIGHT, paddingTop: 302, paddingBottom: 82, paddingLeft: 51, paddingRight: 51 },
  ],
])('margins: %s', (_name, layout, canvas, expected) => {
  expect(fitLayout(layout, canvas)).toEqual(expected)
})

test('a glass panel stays behind its text, unless it has its own place', () => {
  const panel = { type: 'color', color: '#000000', glass: true, glassMarginRight: 718 } as const
  expect(fitBackground(panel, BESIDE_FACE, BUILT_IN_CANVAS)).toBe(panel)
  expect(fitBackground(panel, BESIDE_FACE, OLD_PROJECTOR)).toMatchObject({ glassMarginRight: 367 })
  const placed = { ...panel, glassMarginLinked: false }
  expect(fitBackground(placed, BESIDE_FACE, OLD_PROJECTOR)).toBe(placed)
})
