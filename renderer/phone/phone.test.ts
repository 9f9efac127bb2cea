// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import type { ProjectionData } from '../../bridge/records'
import type { BackgroundConfig } from '../../bridge/records/style'
import { DEFAULT_STYLE } from '../program/style'
import { readRemainingTime } from '../slides'
import { EMPTY_DISPLAY } from '../slides/live'
import { findDirection } from './display/use-swipe-gesture'
import { getHostHistory, removeHostFromHistory, saveHostToHistory } from './host-history'
import { usePhone } from './phone-store'
import { findClosestProfile } from './profile-choice'
import { holdProjection, holdVideoState, holdWidgetState, showOnPhone, startProjection } from './projection'
import { convertResourceUrl, getFilmUrl } from './resource-url'

/**
 * An address with a port of its own. With /resources behind it, it has the form that
 * useResourceBase builds from the host in the store.
 */
const ORIGIN = 'http://192.168.1.20:3456'

test.each([
  ['', ''],
  ['https://example.org/a.png', 'https://example.org/a.png'],
  ['data:image/png;base64,iVBO/Rw=', 'data:image/png;base64,iVBO/Rw='],
  ['user:image/a.jpg', `${ORIGIN}/user-resources/image/a.jpg`],
  ['image/dawn.jpg', `${ORIGIN}/resources/image/dawn.jpg`],
  ['C:\\Users\\me\\app\\ppt-cache\\d41\\slide3.png', `${ORIGIN}/resources/ppt-cache/d41/slide3.png`],
  [
    '/home/me/qz-packages/a1/assets/image-slides/0.png',
    `${ORIGIN}/resources/qz-packages/a1/assets/image-slides/0.png`,
  ],
  ['/home/me/cloud-cache/5f.jpg', `${ORIGIN}/resources/cloud-cache/5f.jpg`],
  ['D:\\photos\\x.jpg', `${ORIGIN}/resources/x.jpg`],
  // The name of a file, or an address that is encoded already
  ['user:image/#1 100%.jpg', `${ORIGIN}/user-resources/image/%231 100%25.jpg`],
  ['file:///C:/app/resources/video/%231.mp4', `${ORIGIN}/resources/video/%231.mp4`],
])('%s is loaded from %s', (reference, address) => {
  // The base ends in /resources, yet references with user: come out under /user-resources beside
  // it. A path from a disk keeps what follows from a cache or package folder on, such as
  // ppt-cache/d41/slide3.png; D:\photos\x.jpg has no such folder and keeps just its last part. In
  // the last two rows a # in a bare name becomes %23, while the %23 of a file: address stays and
  // doesn't turn into %2523.
  expect(convertResourceUrl(reference, `${ORIGIN}/resources`)).toBe(address)
})

test('films have a stream of their own', () => {
  // The whole path travels as one query value and isn't cut down to a folder as pictures are. The
  // # has to be encoded, or it would begin a fragment and the name would end before it.
  expect(getFilmUrl('D:\\影 #1.mp4', `${ORIGIN}/resources`)).toBe(
    `${ORIGIN}/video-stream?path=D%3A%5C%E5%BD%B1%20%231.mp4`,
  )
  // No film gives no address, rather than a stream with an empty path.
  expect(getFilmUrl('', `${ORIGIN}/resources`)).toBe('')
})

const canvas = (id: string, canvasWidth: number, canvasHeight: number) => ({
  id,
  name: id,
  canvasWidth,
  canvasHeight,
})

// 1000 / 700 is about 1.43, which lies 0.10 from 4:3 and 0.35 from 16:9. In the second row both
// canvases are 4:3, so the tie goes to the one that stands first in the list.
test.each([
  ['nearer to 4:3', [canvas('a', 1920, 1080), canvas('b', 1024, 768)], 'b'],
  ['of equals the first', [canvas('a', 1024, 768), canvas('b', 2048, 1536)], 'a'],
  ['none', [], undefined],
])('a screen of 1000 × 700 follows %s', (_name, profiles, expected) => {
  expect(findClosestProfile(profiles, 1000, 700)?.id).toBe(expected)
})

// Distances count from 50 on, so 49 is no swipe yet. With 60 and 60 neither axis outweighs the
// other, and there is no direction. The y axis grows downwards: -80 is up.
test.each([
  [-60, 10, 'left'],
  [60, -10, 'right'],
  [0, -80, 'up'],
  [20, 80, 'down'],
  [-49, 0, undefined],
  [60, 60, undefined],
])('a finger that moves by %i, %i goes %s', (dx, dy, direction) => {
  expect(findDirection(dx, dy, 50)).toBe(direction)
})

// This empties the host history alone. The phone store keeps what an earlier test left in it, so a
// test that reads the held page has to hold its own first.
beforeEach(() => localStorage.clear())

test('five computers are remembered, the latest first', () => {
  vi.useFakeTimers()
  for (const host of ['1', '2', '3', '4', '5', '6', '3']) {
    // The fake clock stands still by itself; this step gives each saved host a time of its own.
    vi.advanceTimersByTime(1)
    saveHostToHistory(host)
  }
  vi.useRealTimers()
  const hosts = () => getHostHistory().map(({ host }) => host)
  // Host 1 drops out when 6 arrives as the sixth. The second 3 isn't added again but moves to the
  // front, so 2 stays as the fifth.
  expect(hosts()).toEqual(['3', '6', '5', '4', '2'])
  removeHostFromHistory('6')
  expect(hosts()).toEqual(['3', '5', '4', '2'])
  // JSON that breaks off in the middle has to read as an empty history and not throw. The mock
  // keeps messages about it out of the test output.
  localStorage.setItem('selvane_sync_hosts', '{"host":')
  vi.spyOn(console, 'error').mockImplementation(() => {})
  expect(hosts()).toEqual([])
})

const dusk = { type: 'image', path: 'image/dusk.jpg', overlay: 20 } as const
/**
 * The fields of `more` replace the defaults whole. A test that passes a style has to spread
 * DEFAULT_STYLE into it, as nothing is merged further down.
 */
const page = (more: Partial<ProjectionData>): ProjectionData => ({
  type: 'sermon',
  title: '',
  content: '',
  style: { ...DEFAULT_STYLE, background: dusk },
  ...more,
})

test('a page of points is changed where it stands; the next one comes as a new page', () => {
  const points = (slideIndex: number, content: string) =>
    page({ sermonProjectionType: 'points', slideIndex, content })
  const first = showOnPhone(EMPTY_DISPLAY, points(3, 'a'))
  const changed = showOnPhone(first, points(3, 'b'))
  // The same slideIndex keeps id 1, takes the new content and leaves no page on its way out. Index
  // 4 is another page and gets id 2.
  expect([changed.current?.id, changed.current?.data.content, changed.exiting]).toEqual([1, 'b', undefined])
  expect(showOnPhone(changed, points(4, 'c')).current?.id).toBe(2)
})

test('a point that is shown leaves a countdown its time, and another output brings its own background', () => {
  const points = (revealedCount: number, background: BackgroundConfig = dusk) =>
    page({
      sermonProjectionType: 'points',
      slideIndex: 3,
      sermonReveal: { enabled: true, items: ['a', 'b'], revealedCount },
      style: { ...DEFAULT_STYLE, background },
      widgetStates: { start: { isRunning: true, remainingTime: 600 } },
    })
  // Each call of points builds a new record with equal values. The toBe checks below therefore
  // pass only if the first record itself is carried over, and with it the time at which the
  // countdown was seen to start.
  const first = showOnPhone(EMPTY_DISPLAY, points(0))
  const { widgetStates } = first.current!.data
  // Its time is known by the record.
  const next = showOnPhone(first, points(1))
  expect(next.current?.data.widgetStates?.start).toBe(widgetStates?.start)
  const white = { type: 'color', color: '#ffffff' } as const
  // The slide and the revealed count are unchanged here. The background is replaced although the
  // page keeps its id, so the one doesn't depend on the other.
  const other = showOnPhone(next, points(1, white))
  expect([other.current?.id, other.background]).toEqual([1, white])
  expect(other.current?.data.widgetStates?.start).toBe(widgetStates?.start)

  // The same rule once more by way of the store: what holdProjection keeps is what startProjection
  // begins with.
  const readHeld = () => startProjection().current?.data.widgetStates?.start
  holdProjection(points(0))
  const held = readHeld()
  holdProjection(points(1))
  expect(readHeld()).toBe(held)
})

test('a countdown that was paused waits at its full time in the next service', () => {
  const left = () => startProjection().current!.data.widgetStates
  const paused = { isRunning: false, remainingTime: 240 }
  // The second round begins with the paused state of the first still held. A page whose
  // widgetStates are empty has to clear it, or the first expectation fails there.
  for (const _service of [1, 2]) {
    holdProjection(page({ widgetStates: {} }))
    expect(left()).toEqual({})
    holdWidgetState({ widgetId: 'short', state: paused })
    expect(left()).toEqual({ short: paused })
  }
})

test('a countdown that begins behind black screens has its time when they come back, also the second time', () => {
  vi.useFakeTimers()
  const short = { isRunning: true, remainingTime: 5 }
  const left = () => readRemainingTime(startProjection().current!.data.widgetStates!.short)
  // Both rounds send the same `short` object with the page. If the time of the first round stuck
  // to it, the second would find 0 left instead of 1.
  for (const _service of [1, 2]) {
    holdProjection(null)
    // The copy makes this a different object from the one in the page below, so the two have to be
    // matched by widget and not by identity.
    holdWidgetState({ widgetId: 'short', state: { ...short } })
    // Four of the five seconds pass while nothing is projected. The page then still says 5, but 1
    // is left.
    vi.advanceTimersByTime(4000)
    holdProjection(page({ widgetStates: { short } }))
    expect(left()).toBe(1)
    vi.advanceTimersByTime(1000)
    expect(left()).toBe(0)
  }
  vi.useRealTimers()
})

test('a page that is sent again does not take a film back to where it was', () => {
  const state = { isPlaying: true, currentTime: 0, duration: 90, volume: 1, playbackRate: 1, muted: false }
  const film = page({ type: 'video', videoUrl: '/film.mp4', videoState: state })
  holdProjection(film)
  holdVideoState({ ...state, isPlaying: false, currentTime: 63 })
  // The copy is a new object whose videoState still says 0. The 63 seconds reported in between
  // have to outlive it.
  holdProjection({ ...film })
  expect(usePhone.getState().projection?.videoState?.currentTime).toBe(63)
})

test('a new tint alone leaves the background as it is', () => {
  // The tint is also used as the content, so the pages differ in their text too and it is the
  // background alone that is compared.
  const tinted = (overlayColor: string, blur = 0) =>
    page({ content: overlayColor, style: { ...DEFAULT_STYLE, background: { ...dusk, overlayColor, blur } } })
  const first = showOnPhone(EMPTY_DISPLAY, tinted('#000000'))
  // toBe asks for the very same object: a change of overlayColor by itself hands the old
  // background on. Once blur changes as well, the new background is taken, with its tint.
  expect(showOnPhone(first, tinted('#ff0000')).background).toBe(first.background)
  expect(showOnPhone(first, tinted('#ff0000', 4)).background?.overlayColor).toBe('#ff0000')
})

test('a large drawing is asked for once, and again with the next page when it hasn’t come', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // The stub reads this variable at each call, so a later assignment changes what the next request
  // gets.
  let answer = new Response('', { status: 503 })
  const asked = vi.fn(async () => answer)
  vi.stubGlobal('fetch', asked)
  usePhone.setState({ host: '192.168.1.20:3456' })
  const drawings = () =>
    startProjection().current?.data.widgets?.map(
      (widget) => widget.type === 'svg-animation' && widget.svgContent,
    )
  const show = async (content: string) => {
    const widget = { type: 'svg-animation', position: 'center' } as const
    holdProjection(
      page({
        content,
        widgets: [
          { ...widget, id: 'logo', svgContent: '/drawings/1' },
          { ...widget, id: 'star', svgContent: '<svg/>' },
        ],
      }),
    )
    // This passes once no request is pending, also when none was made. The timeout after it lets
    // the promise callbacks that store the drawing run before the page is read.
    await vi.waitFor(() =>
      expect(asked.mock.settledResults.every(({ type }) => type === 'fulfilled')).toBe(true),
    )
    await new Promise((resolve) => setTimeout(resolve))
    return drawings()
  }
  // After the 503 the address stays in svgContent, and the drawing that came inline is untouched.
  expect(await show('one')).toEqual(['/drawings/1', '<svg/>'])
  answer = new Response('<svg>photo</svg>')
  for (const text of ['two', 'three']) expect(await show(text)).toEqual(['<svg>photo</svg>', '<svg/>'])
  // Three pages lead to two requests: the first failed, the second succeeded, and the third page
  // uses the drawing that is already there.
  expect(asked.mock.calls).toEqual(
    [1, 2].map(() => [expect.stringMatching(/192.168.1.20:3456\/drawings\/1$/)]),
  )
  vi.unstubAllGlobals()
})
