/*
 * Checks where projector windows go and whether they stay on top, as plain calculations on made-up
 * displays. Each row of the first table gives the displays, the one with the editor, the wishes,
 * the expected display and the expected kind of window.
 */
import { expect, test } from 'vitest'
import { fill, placeProjector } from './placement'
import { display } from './shell.fixture'

const laptop = display(0, { internal: true })
const [desk, beamer, stage] = [display(1), display(2), display(3)]

const fullScreen = { windowed: false, alwaysOnTop: true }
/**
 * It fills the display as well, but lets the editor come in front, so it is expected wherever the
 * target is the operator's own display.
 */
const presentation = { windowed: false, alwaysOnTop: false }
const framed = { windowed: true, alwaysOnTop: false }

test.each([
  [
    'keeps off the desk of a computer without a built-in screen',
    [desk, beamer],
    desk,
    {},
    beamer,
    fullScreen,
  ],
  ['goes to the desk’s neighbour on either side', [beamer, desk], desk, {}, beamer, fullScreen],
  ['leaves a laptop for the beamer', [laptop, beamer, stage], laptop, {}, beamer, fullScreen],
  ['goes to the laptop when the editor is beside it', [laptop, desk], desk, {}, laptop, fullScreen],
  ['prefers a third display to that laptop', [laptop, desk, beamer], desk, {}, beamer, fullScreen],
  ['takes the wished display', [laptop, beamer, stage], laptop, { displayId: 3 }, stage, fullScreen],
  [
    'leaves the editor within reach when it is wished there',
    [desk, beamer],
    desk,
    { displayId: 1 },
    desk,
    presentation,
  ],
  ['ignores a display that has gone', [desk, beamer], desk, { displayId: 9 }, beamer, fullScreen],
  [
    'covers the only display for a presentation',
    [laptop],
    laptop,
    { fullscreenOnPrimary: true },
    laptop,
    presentation,
  ],
  [
    'covers another display whatever the presentation wish',
    [desk, beamer],
    desk,
    { fullscreenOnPrimary: true },
    beamer,
    fullScreen,
  ],
])('the projector %s', (_case, displays, operators, options, target, expected) => {
  expect(placeProjector(displays, operators.id, options)).toEqual({ ...expected, bounds: target.bounds })
})

// In the first case no display is free of the editor; in the second the beamer is, and the wish
// for a frame still wins.
test.each([
  ['on the only display', [laptop], {}],
  ['when asked for', [laptop, beamer], { windowed: true, displayId: 0 }],
])('the projector is a framed window in the middle %s', (_case, displays, options) => {
  // In a work area of 1920 by 1040 at the origin, four fifths are 1536 by 832. Half of the
  // remaining 384 and 208 gives the margins of 192 and 104.
  const bounds = { x: 192, y: 104, width: 1536, height: 832 }
  expect(placeProjector(displays, laptop.id, options)).toEqual({ ...framed, bounds })
})

test('an output stays on top, except of the editor', () => {
  expect(fill(beamer, desk.id)).toEqual({ ...fullScreen, bounds: beamer.bounds })
  expect(fill(desk, desk.id)).toEqual({ ...presentation, bounds: desk.bounds })
})
