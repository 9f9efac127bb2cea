/*
 * Checks how a display of the system is turned into the record that pages get, with made-up
 * displays in place of real screens.
 */
import { expect, test, vi } from 'vitest'
import { describeDisplay } from './displays'
import { display } from './windows/shell.fixture'

vi.mock('../shell', () => import('./windows/shell.fixture'))

const bounds = { x: 1920, y: 40, width: 1280, height: 720 }

test('pages get a display with its place in logical and its size in physical pixels', () => {
  // Only width and height are scaled: 1280 × 1.5 = 1920 and 720 × 1.5 = 1080, while x and y stay
  // as they are.
  expect(describeDisplay(display(7, { bounds, scaleFactor: 1.5, label: 'Beamer' }), 0)).toEqual({
    id: 7,
    label: 'Beamer',
    bounds: { x: 1920, y: 40, width: 1920, height: 1080 },
    logicalWidth: 1280,
    logicalHeight: 720,
    scaleFactor: 1.5,
    isPrimary: false,
  })
})

test.each([
  ['a display without a name has its number', { label: '' }, { label: '显示器 2', isPrimary: false }],
  ['the built-in one is the main display', { internal: true }, { label: '主显示器', isPrimary: true }],
  ['a missing scale counts as 1', { scaleFactor: 0 }, { scaleFactor: 1, logicalWidth: 1920 }],
])('%s', (_case, options, expected) => {
  // Index 1 is the second display, hence the 2 in the name.
  expect(describeDisplay(display(1, options), 1)).toMatchObject(expected)
})
