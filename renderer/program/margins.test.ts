/*
 * Checks how margins shrink on an output where they would leave the text less than half of the
 * width or height. The tests go from the plain calculation in fitLayout to the glass panel in
 * fitStyle, then to the style that an output finally uses, and last to the store, where a change
 * of size rewrites the output's own margins. The same sample margins run through all of them, so
 * the same results, 101 and 411, come back.
 */
import { expect, test } from 'vitest'
import type { StyleOverrides } from '../../bridge/records/program'
import type { BackgroundConfig, LayoutStyle } from '../../bridge/records/style'
import { BUILT_IN_CANVAS, type CanvasSize } from './canvas'
import { fitLayout, fitStyle } from './margins'
import { held, openProgram, output } from './samples.fixture'
import { computeEffectiveSlideStyle, DEFAULT_LAYOUT, DEFAULT_STYLE } from './style'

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

// All four margins shrink by one factor. Beside the face, left and right take 187 + 762 = 949, but
// may take only 512 of 1024; 512 / 949 is about 0.54, which gives 101 and 411, and 46 and 49 for
// top and bottom. Below the light the height decides: 378 + 102 = 480 against 384 is a factor of
// 0.8.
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
  // The panel reaches 44 further out than the text, 762 - 718. That distance is kept and not
  // scaled: 411 - 44 = 367.
  const panel = { type: 'color', color: '#000000', glass: true, glassMarginRight: 718 } as const
  const fitted = (background: BackgroundConfig, canvas: CanvasSize) =>
    fitStyle({ background, layout: BESIDE_FACE }, canvas).background
  // Where nothing has to shrink, the very same object comes back, not a copy.
  expect(fitted(panel, BUILT_IN_CANVAS)).toBe(panel)
  expect(fitted(panel, OLD_PROJECTOR)).toMatchObject({ glassMarginRight: 367 })
  // Only an explicit false unlinks the panel from the text; the one above has no such field and
  // moves along.
  const placed = { ...panel, glassMarginLinked: false }
  expect(fitted(placed, OLD_PROJECTOR)).toEqual(placed)
})

const HD = { width: 1280, height: 720 }

/** Subtitles stand at the lower edge. */
const LOW = { paddingTop: 560, paddingBottom: 40 }

// LOW leaves the text 120 of 720, far less than half, and still holds, because the output chose it
// for itself, be it for everything or for the item 'a'.
test.each<[name: string, width: number, own: StyleOverrides | undefined, expected: Partial<LayoutStyle>]>([
  ['were chosen for the programme shrink', 1024, undefined, { paddingLeft: 101, paddingRight: 411 }],
  ['an output has chosen for everything hold', 1280, { layout: LOW }, LOW],
  ['it has chosen for an item hold', 1280, { slideOverrides: { a: { layout: LOW } } }, LOW],
])('margins that %s', (_name, width, styleOverrides, expected) => {
  const canvas = width === 1280 ? HD : OLD_PROJECTOR
  const output = { id: 'o', name: '', canvasWidth: canvas.width, canvasHeight: canvas.height, styleOverrides }
  const style = computeEffectiveSlideStyle({ ...DEFAULT_STYLE, layout: BESIDE_FACE }, undefined, output, 'a')
  expect(style.layout).toMatchObject(expected)
})

test('an output that becomes smaller takes its own margins along', () => {
  const { paddingLeft, paddingRight } = BESIDE_FACE
  const layout = { paddingLeft, paddingRight }
  openProgram({
    profiles: [{ ...output('o'), styleOverrides: { layout, slideOverrides: { a: { layout } } } }],
  })
  // The same margins are set for the whole output and for the item 'a', and both must come out
  // alike after each change of size.
  const change = (canvasWidth: number, canvasHeight: number) => {
    held().updateProfile('o', { canvasWidth, canvasHeight })
    const { layout, slideOverrides } = held().profiles[0].styleOverrides ?? {}
    expect(slideOverrides?.a.layout).toEqual(layout)
    return layout
  }
  // 949 is still below half of 1920, so nothing shrinks and the next change starts from the first
  // numbers.
  expect(change(1920, 1200)).toEqual(layout)
  expect(change(1024, 768)).toEqual({ paddingLeft: 101, paddingRight: 411 })
  held().updateProfileStyleOverrides('o', { layout: LOW, slideOverrides: { a: { layout: LOW } } })
  // The size is the same as before, so margins chosen for it stay, though 600 of 768 is more than
  // half.
  expect(change(1024, 768)).toEqual(LOW)
})
