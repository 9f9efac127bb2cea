/*
 * Checks the pure functions that turn one display into the next, and the arithmetic that places a
 * canvas in a window. The helpers build lyrics pages and run them through show and enter, starting
 * from the empty display. Many checks use `toBe`, because returning the same object is how these
 * functions say that nothing has changed.
 */
import { expect, test } from 'vitest'
import type { ProjectionData } from '../../../bridge/records'
import { DEFAULT_STYLE } from '../../program/style'
import { placeCanvas } from './canvas-placement'
import {
  clearDisplay,
  type Display,
  EMPTY_DISPLAY,
  enterLayer,
  showPayload,
  takeVideoState,
  takeWidgetState,
} from './display-state'

const page = (content: string, more: Partial<ProjectionData> = {}): ProjectionData => ({
  type: 'lyrics',
  title: '',
  content,
  style: DEFAULT_STYLE,
  ...more,
})
const enter = (display: Display) => enterLayer(display, display.lastLayerId)
/**
 * Enters every page before the next one comes, so layer ids count up from 1 and the page before
 * stays as `exiting`.
 */
const showAll = (...pages: ProjectionData[]) =>
  pages.reduce((display, data) => enter(showPayload(display, data)), EMPTY_DISPLAY)

test('of quick pages only the last two are on the screen', () => {
  const display = showPayload(showAll(page('1'), page('2')), page('3'))
  expect([display.exiting?.data.content, display.current?.data.content]).toEqual(['2', '3'])
  // Layer 2 is already the exiting one, so its late report must not mark layer 3 as entered.
  expect(enterLayer(display, 2)).toBe(display)
  expect(enterLayer(display, 3).hasEntered).toBe(true)
  // The third still waits for its picture: the second stays.
  expect(showPayload(display, page('4')).exiting?.data.content).toBe('2')
})

test('a page that is sent again stays as it is', () => {
  const display = showAll(page('1'), page('2'))
  expect(showPayload(display, page('2'))).toBe(display)
})

test('new looks and widgets change the page where it stands', () => {
  const display = showAll(page('1'), page('2'))
  const style = { ...DEFAULT_STYLE, text: { ...DEFAULT_STYLE.text!, fontSize: 99 } }
  const clock = { type: 'clock', id: 'c', position: 'center', format: '24h', showSeconds: true } as const
  const changed = showPayload(display, page('2', { style, widgets: [clock] }))
  // The id stays 2: style and widgets are left out when pages are compared.
  expect(changed).toEqual({ ...display, current: { id: 2, data: page('2', { style, widgets: [clock] }) } })
})

test('a page stays when others come before it, and a chorus that is sung again is a new one', () => {
  const chorus = (slideIndex: number, totalSlides: number) => page('c', { slideIndex, totalSlides })
  const display = showAll(chorus(1, 4))
  // The total went from 4 to 5, so the position is ignored and layer 1 stays. With 4 both times,
  // index 3 against 1 makes a new layer.
  expect(showPayload(display, chorus(2, 5)).current).toEqual({ id: 1, data: chorus(2, 5) })
  expect(showPayload(display, chorus(3, 4)).current?.id).toBe(2)
})

test('the canvas outlives pages without one and a cleared screen', () => {
  const display = showAll(page('1', { canvasWidth: 1920, canvasHeight: 1080 }), page('2'))
  expect(clearDisplay(display)).toEqual({
    ...EMPTY_DISPLAY,
    lastLayerId: 2,
    canvas: { width: 1920, height: 1080 },
  })
  // Clearing keeps the counter at 2, so the next page gets 3 and no id is used twice.
  expect(showPayload(clearDisplay(display), page('3')).current?.id).toBe(3)
})

test('a background changes with its overlay and stays with its text', () => {
  const dusk = { type: 'image', path: 'a.png', overlay: 20 } as const
  const on = (background: typeof DEFAULT_STYLE.background) =>
    page('', { style: { ...DEFAULT_STYLE, background } })
  const display = showAll(on(dusk))
  // An equal copy must give back the old object, not just an equal one.
  expect(showPayload(display, on({ ...dusk })).background).toBe(display.background)
  expect(showPayload(display, on({ ...dusk, overlayColor: '#102030' })).background).not.toBe(
    display.background,
  )
  expect(showPayload(display, on(null)).background).toBeNull()
})

test('pushes that do not fit the page change nothing', () => {
  const state = { isPlaying: true, currentTime: 1, duration: 9, volume: 1, playbackRate: 1, muted: false }
  const lyrics = showAll(page('1'))
  expect(takeVideoState(lyrics, state)).toBe(lyrics)
  // The state is still stored by widget id, but it must not create a page.
  expect(takeWidgetState(EMPTY_DISPLAY, 'c', { isRunning: true, remainingTime: 9 }).current).toBeUndefined()
})

// The smaller ratio wins: 1920 × 1200 gives min(1, 1.11) = 1 and leaves (1200 − 1080) / 2 = 60
// above. At 3840 wide the scale is also 1, with 960 to the left.
test.each([
  [1920, 1200, 'translate(0px, 60px) scale(1)'],
  [1280, 720, `translate(0px, 0px) scale(${2 / 3})`],
  [3840, 1080, 'translate(960px, 0px) scale(1)'],
])('a canvas of 1920 × 1080 in a window of %s × %s', (width, height, transform) => {
  expect(placeCanvas({ width: 1920, height: 1080 }, { width, height })?.transform).toBe(transform)
})
