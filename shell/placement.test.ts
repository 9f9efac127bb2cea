/*
 * Checks where windows go, which monitor is built in and how file names are completed. The
 * functions get plain numbers and text, and no test here asks the browser for anything. The tests
 * share only constants, so their order doesn't matter.
 */
import { expect, test } from 'vitest'
import { addExtension } from './dialog/dialog'
import { minimumSize, placeWindow } from './placement'
import { isBuiltInOutput, nameBuiltInOutputs, parseMonitors } from './system/output-names'

test('the laptop’s own display is known by the name of its output, or by its size where Wayland hides the name', () => {
  const text = (first: string, second: string) =>
    `Monitors: 2\n 0: +*${first} 1920/344x1080/193+0+0  ${first}\n 1: +${second} 1280/600x720/340+1920+0  ${second}\n`
  const onX11 = parseMonitors(text('eDP-1', 'HDMI-1'))
  expect(onX11).toMatchObject([
    { name: 'eDP-1', bounds: { x: 0, y: 0, width: 1920, height: 1080 } },
    { name: 'HDMI-1', bounds: { x: 1920, y: 0, width: 1280, height: 720 } },
  ])
  // The panel's 340 by 190 mm differ slightly from the listed 344 by 193, so the match has to
  // allow some millimetres and still leave out the 600 by 340 monitor.
  const panel = { name: 'eDP-1', widthMm: 340, heightMm: 190 }
  const onWayland = nameBuiltInOutputs(parseMonitors(text('XWAYLAND0', 'XWAYLAND1')), [panel])
  for (const outputs of [onX11, onWayland])
    expect(outputs.map(({ name }) => isBuiltInOutput(name))).toEqual([true, false])
})

const workArea = { x: 0, y: 40, width: 1366, height: 728 }

// In the middle means x = (1366 - 800) / 2 = 283 and y = 40 + (728 - 600) / 2 = 104. The last
// window lies wholly outside the work area and still isn't moved.
test.each([
  ['goes to the middle', { width: 800, height: 600 }, { x: 283, y: 104, width: 800, height: 600 }],
  ['larger than the display is made to fit', { width: 1400, height: 900 }, workArea],
  [
    'with a place of its own stays there',
    { x: -1280, y: 0, width: 1280, height: 720 },
    { x: -1280, y: 0, width: 1280, height: 720 },
  ],
])('a window %s', (_name, options, expected) => {
  expect(placeWindow(options, workArea)).toEqual(expected)
})

test('with the system’s letters enlarged, a window asks for no more room than its display has', () => {
  const enlarged = { x: 0, y: 0, width: 1093, height: 582 }
  expect(minimumSize({ minWidth: 1200, minHeight: 700 }, enlarged)).toEqual({ width: 1093, height: 582 })
  // A least height that isn't given counts as 0.
  expect(minimumSize({ minWidth: 400 }, enlarged)).toEqual({ width: 400, height: 0 })
})

const programme = [{ name: 'Programme', extensions: ['qz', 'json'] }]

// The first extension of the filter is added unless the name has a fitting one, in capitals or
// not. What follows the dot in "3.2 sunday" doesn't count as one.
test.each([
  ['/a/sunday', programme, '/a/sunday.qz'],
  ['/a/sunday.QZ', programme, '/a/sunday.QZ'],
  ['/a/3.2 sunday', programme, '/a/3.2 sunday.qz'],
  ['/a/sunday.txt', [...programme, { name: 'All', extensions: ['*'] }], '/a/sunday.txt'],
  ['/a/sunday', [], '/a/sunday'],
])('%s is saved with its extension', (path, filters, expected) => {
  expect(addExtension(path, filters)).toBe(expected)
})
