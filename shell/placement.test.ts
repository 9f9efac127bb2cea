import { expect, test } from 'vitest'
import { addExtension } from './dialog/dialog'
import { placeWindow } from './placement'
import { isInternalOutput } from './screen'
import { parseMonitors } from './system/output-names'

test('the laptop’s own display is known by the name of its output', () => {
  const monitors = parseMonitors(
    'Monitors: 2\n 0: +*eDP-1 1920/344x1080/193+0+0  eDP-1\n 1: +HDMI-1 1280/600x720/340+1920+0  HDMI-1\n',
  )
  expect(monitors).toEqual([
    { name: 'eDP-1', bounds: { x: 0, y: 0, width: 1920, height: 1080 } },
    { name: 'HDMI-1', bounds: { x: 1920, y: 0, width: 1280, height: 720 } },
  ])
  expect(monitors.map(({ name }) => isInternalOutput(name))).toEqual([true, false])
})

const workArea = { x: 0, y: 40, width: 1366, height: 728 }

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

const programme = [{ name: 'Programme', extensions: ['qz', 'json'] }]

test.each([
  ['/a/sunday', programme, '/a/sunday.qz'],
  ['/a/sunday.QZ', programme, '/a/sunday.QZ'],
  ['/a/3.2 sunday', programme, '/a/3.2 sunday.qz'],
  ['/a/sunday.txt', [...programme, { name: 'All', extensions: ['*'] }], '/a/sunday.txt'],
  ['/a/sunday', [], '/a/sunday'],
])('%s is saved with its extension', (path, filters, expected) => {
  expect(addExtension(path, filters)).toBe(expected)
})
