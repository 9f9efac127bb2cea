// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { Widget, WidgetStates } from '../../../bridge/records/widgets'
import { DEFAULT_STYLE } from '../../program/style'
import { createDefaultWidget } from '../../program/widgets'
import { EMPTY_DISPLAY, showPayload, takeWidgetState } from '../live/display-state'
import { formatClock, formatDate, formatTime } from './format'
import { keepKnownStates } from './known-states'
import { countUnseen } from './use-remaining-time'
import { WidgetOverlay } from './WidgetOverlay'

// 3725 seconds are one hour, two minutes and five seconds, so each mode has to divide them
// differently. The last rows hold the edges: a begun second counts as whole, and time below zero
// stays at zero.
test.each([
  [3725, 'seconds', '3725'],
  [3725, 'hms', '01:02:05'],
  [3725, 'ms', '62:05'],
  [0.2, 'seconds', '1'],
  [-5, 'seconds', '0'],
  [-5, 'ms', '00:00'],
] as const)('%s seconds as %s', (seconds, mode, text) => {
  expect(formatTime(seconds, mode)).toBe(text)
})

// Both forms of month and day are tried, since a single-digit date is where they differ. The last
// row has no token and must come back unchanged.
test.each([
  ['YYYY年M月D日 dddd', '2026年3月8日 星期日'],
  ['YYYY-MM-DD', '2026-03-08'],
  ['MM/DD', '03/08'],
  ['dd', '日'],
  ['主日', '主日'],
])('the date as %s', (format, text) => {
  // Date counts months from 0, so 2 is March.
  expect(formatDate(new Date(2026, 2, 8), format)).toBe(text)
})

// Midnight and noon are the hours whose remainder by 12 is 0; both must read 12 and differ only in
// the word before it.
test.each([
  [0, '24h', '00:05:09', '上午 12:05'],
  [12, '24h', '12:05:09', '下午 12:05'],
  [19, '24h', '19:05:09', '下午 7:05'],
] as const)('the clock at %s hours', (hours, format, long, short) => {
  const date = new Date(2026, 2, 8, hours, 5, 9)
  expect(formatClock(date, { format, showSeconds: true })).toBe(long)
  expect(formatClock(date, { format: '12h', showSeconds: false })).toBe(short)
})

describe('on a page', () => {
  let root: Root
  const page = document.createElement('div')
  const countdown = { ...createDefaultWidget('countdown')!, id: 'c' } as Widget

  beforeEach(() => {
    // React expects this flag wherever act is used, and warns about updates without it.
    vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
    // The countdown sets timers and also reads performance.now, so both have to move together when
    // a test waits.
    vi.useFakeTimers()
    root = createRoot(page)
  })
  // Unmounted first, so that the countdown's cleanup clears its timer while the fake clock that
  // made it is still in place.
  afterEach(() => {
    act(() => root.unmount())
    vi.useRealTimers()
  })

  // Inside act the effects have run when this returns, so the timer for the next second is already
  // set.
  const draw = (widget: Widget | undefined, widgetStates?: WidgetStates) =>
    act(() => root.render(<WidgetOverlay widgets={widget && [widget]} widgetStates={widgetStates} />))
  // Redraws that the timers ask for are applied before the next look at the page.
  const wait = (ms: number) => act(() => vi.advanceTimersByTime(ms))
  const time = () => page.querySelector<HTMLElement>('.widget-countdown-time')

  test('a countdown nobody started stands at its duration', () => {
    draw(countdown)
    wait(3000)
    expect(time()?.textContent).toBe('05:00')
  })

  test('a countdown runs, turns red, ends, and starts again with the same values', () => {
    // Makes a new record at each call. Start times are kept by record, not by value, so the second
    // draw below counts from 12 again.
    const start = () => ({ c: { isRunning: true, remainingTime: 12 } })
    draw(countdown, start())
    const seen = []
    // Thirteen looks, one before each second passes, cover 12 down to 0.
    for (const _ of Array(13)) {
      seen.push([time()?.textContent, time()?.style.color])
      wait(1000)
    }
    expect(seen.slice(0, 3)).toEqual([
      ['00:12', '#ffffff'],
      ['00:11', '#ffffff'],
      ['00:10', '#ff4d4f'],
    ])
    expect(seen.at(-1)).toEqual(['00:00', '#52c41a'])
    // The countdown has reached zero and no longer ticks, so the new record has no rhythm to keep
    // and starts at this moment.
    draw(countdown, start())
    expect(time()?.textContent).toBe('00:12')
  })

  // The clock is wrong by a tenth of a millisecond, early and late in turn; the parameter decides
  // which comes first. A timer that fires early finds the old second still on show and must set
  // another for the rest, without skipping or holding a second.
  test.each([0, 1])('every second is shown, also when timers fire a fraction too early (%i)', (first) => {
    const clock = performance.now.bind(performance)
    let looks = first
    // The clock is read in the same thousandth of a second more than once, before it is full and after.
    vi.spyOn(performance, 'now').mockImplementation(() => clock() + (looks++ % 2 === 0 ? -0.1 : 0.1))
    draw(countdown, { c: { isRunning: true, remainingTime: 60 } })
    // Half a second in, each look falls in the middle of a second, where the small error can't
    // change the expected text.
    wait(500)
    const seen = Array.from({ length: 5 }, () => {
      const shown = time()?.textContent
      wait(1000)
      return shown
    })
    expect(seen).toEqual(['01:00', '00:59', '00:58', '00:57', '00:56'])
    vi.mocked(performance.now).mockRestore()
  })

  test('turning pages does not pull a running countdown back', () => {
    const started = { c: { isRunning: true, remainingTime: 60 } }
    draw(countdown, started)
    wait(2500)
    draw(undefined)
    wait(2000)
    // The clone has equal values but is another record, as in a repeated payload. keepKnownStates
    // gives back the first one and with it its start: 4500 ms have passed, four full seconds, so
    // 56 are left. The clone itself would start again at 60.
    draw(countdown, keepKnownStates(started, structuredClone(started)))
    expect(time()?.textContent).toBe('00:56')
  })

  test('a countdown that started unseen shows the time that is left', () => {
    const started = { isRunning: true, remainingTime: 60 }
    // Five seconds before this call and two after it make seven, which leaves 53 of 60.
    countUnseen(started, Date.now() - 5000)
    wait(2000)
    draw(countdown, { c: started })
    expect(time()?.textContent).toBe('00:53')
  })

  test('a screen that hears late of a countdown shows the same second as the others', () => {
    const page = { type: 'announcement', title: '', content: '', style: DEFAULT_STYLE } as const
    const shown = showPayload(EMPTY_DISPLAY, { ...page, widgets: [countdown] })
    const startedAt = Date.now()
    wait(400)
    // The news comes 400 ms after the start. Counted from startedAt, 599 ms more make 999, still
    // within the first second, and one more completes it. Counted from its arrival, the change
    // would come 400 ms late.
    const { current } = takeWidgetState(shown, 'c', { isRunning: true, remainingTime: 60 }, startedAt)
    draw(countdown, current?.data.widgetStates)
    wait(599)
    expect(time()?.textContent).toBe('01:00')
    wait(1)
    expect(time()?.textContent).toBe('00:59')
  })

  test('a new state keeps the rhythm of a running countdown', () => {
    draw(countdown, { c: { isRunning: true, remainingTime: 60 } })
    wait(1500)
    // This arrives 500 ms into a running second, so its start is set 500 ms back. After 400 ms it
    // has counted 900 and still shows 30; 100 ms later the second is full.
    draw(countdown, { c: { isRunning: true, remainingTime: 30 } })
    wait(400)
    expect(time()?.textContent).toBe('00:30')
    wait(100)
    expect(time()?.textContent).toBe('00:29')
  })

  test('an end message takes the place of the time, at half its size', () => {
    const widget = { ...countdown, showEndMessage: true, endMessage: '聚会开始' } as Widget
    draw(widget, { c: { isRunning: false, remainingTime: 0 } })
    const message = page.querySelector<HTMLElement>('.widget-countdown-end')
    expect([message?.textContent, message?.style.fontSize]).toEqual(['聚会开始', '36px'])
    expect(time()).toBeNull()
  })

  // A centred box is first moved back by half its own size, and the offsets follow as a second
  // translate. Without offsets nothing is added, so a box in a corner has no transform at all.
  test.each([
    ['bottom-right', 0, 0, ''],
    ['center', 0, 0, 'translate(-50%, -50%)'],
    ['center', 10, -5, 'translate(-50%, -50%) translate(10px, -5px)'],
  ] as const)('anchored at %s, moved by %s and %s', (position, offsetX, offsetY, transform) => {
    // Opacity is stored in percent, while the style takes a fraction.
    draw({ ...countdown, position, offsetX, offsetY, opacity: 50 })
    const box = page.querySelector<HTMLElement>('.widget-container')
    expect([box?.style.transform, box?.style.opacity]).toEqual([transform, '0.5'])
  })

  test('drawings whose process was lost are left out until there are others', () => {
    const drawing = (id: string) => ({
      ...createDefaultWidget('svg-animation')!,
      id,
      svgContent: `<svg><text>${id}</text></svg>`,
    })
    // Counts the frames of drawings together with the countdown, so 1 means that only the
    // countdown is left.
    const show = (...widgets: Widget[]) => {
      act(() => root.render(<WidgetOverlay widgets={widgets} />))
      return page.querySelectorAll('iframe, .widget-countdown').length
    }
    expect(show(countdown, drawing('star'), drawing('maze'))).toBe(3)
    // The hook now remembers the contents of both drawings outside any component.
    act(() => void window.dispatchEvent(new Event('shell:frames-lost')))
    expect(show(countdown, drawing('star'), drawing('maze'))).toBe(1)
    // A page without widgets in between must not make the lost drawings forgotten: the same two
    // stay out afterwards.
    expect(show()).toBe(0)
    expect(show(countdown, drawing('star'), drawing('maze'))).toBe(1)
    // One drawing is another list than the two that were lost, so it is tried, though it was among
    // them.
    expect(show(countdown, drawing('star'))).toBe(2)
  })

  test('no widgets, no layer; one of a later version keeps its place', () => {
    act(() => root.render(<WidgetOverlay widgets={[]} />))
    expect(page.innerHTML).toBe('')
    // The cast lets through a type that the records don't know. Its box must stay, empty, instead
    // of the drawing failing.
    draw({ ...countdown, type: 'hologram' } as never)
    expect(page.querySelector('.widget-container')?.innerHTML).toBe('')
  })
})
