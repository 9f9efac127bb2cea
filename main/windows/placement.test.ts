import { expect, test } from 'vitest'
import { display } from './fake-shell'
import { placeOutput, placeProjector } from './placement'

const laptop = display(0, { internal: true })
const [beamer, stage] = [display(1), display(2)]

const fullScreen = { windowed: false, alwaysOnTop: true }
const presentation = { windowed: false, alwaysOnTop: false }
const framed = { windowed: true, alwaysOnTop: false }

test.each([
  ['takes the first external display', [laptop, beamer, stage], {}, beamer, fullScreen],
  ['takes the wished display', [laptop, beamer, stage], { displayId: 2 }, stage, fullScreen],
  ['ignores a display that has gone', [laptop, beamer], { displayId: 9 }, beamer, fullScreen],
  [
    'covers the only display for a presentation',
    [laptop],
    { fullscreenOnPrimary: true },
    laptop,
    presentation,
  ],
  [
    'knows no built-in display on a desk computer',
    [beamer],
    { fullscreenOnPrimary: true },
    beamer,
    presentation,
  ],
  [
    'covers an external display whatever the presentation wish',
    [laptop, beamer],
    { fullscreenOnPrimary: true },
    beamer,
    fullScreen,
  ],
])('the projector %s', (_case, displays, options, target, expected) => {
  expect(placeProjector(displays, options)).toEqual({ ...expected, bounds: target.bounds })
})

test.each([
  ['on the only display', [laptop], {}],
  ['when asked for', [laptop, beamer], { windowed: true, displayId: 0 }],
])('the projector is a framed window in the middle %s', (_case, displays, options) => {
  const bounds = { x: 192, y: 104, width: 1536, height: 832 }
  expect(placeProjector(displays, options)).toEqual({ ...framed, bounds })
})

test.each([
  ['its display', [laptop, beamer, stage], 1, beamer, fullScreen],
  ['the last display when its own has gone', [laptop, beamer, stage], 9, stage, fullScreen],
  ['the only display, leaving the editor within reach', [laptop], 0, laptop, presentation],
])('an output covers %s', (_case, displays, displayId, target, expected) => {
  expect(placeOutput(displays, displayId)).toEqual({ ...expected, bounds: target.bounds })
})
