// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { CountdownWidget, Widget } from '../../../bridge/records/widgets'
import { deck, held, notice, openProgram, song } from '../../program/samples.fixture'
import { createDefaultWidget } from '../../program/widgets'
import { WidgetOverlay } from '../../slides'
import { button, closeEditor, press, show } from '../../ui/form.fixture'
import { WidgetPanel } from './WidgetPanel'

/**
 * Every test in here shares this one mock; it is cleared before each, so that the calls compared
 * are those of that test alone.
 */
const broadcastWidgetState = vi.fn()
// The panel's broadcasts to the outputs end in this global, which is why it has to exist before a
// countdown is started.
vi.stubGlobal('church', { onEscape: () => {}, broadcastWidgetState })
beforeEach(() => broadcastWidgetState.mockClear())
afterEach(closeEditor)

/**
 * The type doubles as the id, which lets a test find the state under widgetStates.countdown. The
 * given fields come last and win over the defaults.
 */
const make = (type: Widget['type'], fields: object = {}) =>
  ({ ...createDefaultWidget(type), id: type, ...fields }) as Widget
/**
 * A function and not a constant, because it has to read the store as it is after each step.
 */
const stored = () => held().globalWidgets[0]

/** The panel with one widget for the whole service, opened. */
async function open(widget: Widget) {
  // The store is filled before the panel is drawn. The card starts folded, and without the click
  // on its header none of the fields looked up below would exist.
  openProgram({ globalWidgets: [widget] })
  await show(<WidgetPanel />)
  await act(async () => document.querySelector<HTMLElement>('article [aria-expanded]')!.click())
}

const input = (label: string) => document.querySelector<HTMLInputElement>(`input[aria-label="${label}"]`)!

/**
 * React remembers the last value set through the element itself and ignores an input event that
 * seems to bring nothing new. Calling the setter of the prototype goes around that memory, so the
 * change handler runs as it does for real typing.
 */
async function write(label: string, text: string) {
  const { set } = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!
  // React listens to focusin and focusout for its focus and blur handlers, since these bubble up
  // to its root.
  await act(async () => input(label).dispatchEvent(new FocusEvent('focusin', { bubbles: true })))
  await act(async () => {
    set!.call(input(label), text)
    input(label).dispatchEvent(new Event('input', { bubbles: true }))
  })
}
/**
 * Leaving is a step of its own, because the field settles its text into a valid number at that
 * moment.
 */
const leave = (label: string) =>
  act(async () => input(label).dispatchEvent(new FocusEvent('focusout', { bubbles: true })))

// Each row gives a field, the typed text and what is stored after leaving. An emptied field falls
// back to its default, as Size does to 32, and a number out of range is moved to the nearest
// limit: 900 becomes 300, and 3 becomes 10. The offset rows also check that the other coordinate
// is kept.
test.each([
  ['Size', '', { fontSize: 32 }],
  ['Size', '900', { fontSize: 300 }],
  ['Size', '４２', { fontSize: 42 }],
  ['Opacity', '', { opacity: 100 }],
  ['Opacity', '0', { opacity: 0 }],
  ['Offset X', '-40', { offsetX: -40, offsetY: 7 }],
  ['Offset Y', '', { offsetX: 5, offsetY: 0 }],
  ['Speed', '', { speed: 60 }],
  ['Speed', '3', { speed: 10 }],
])('%s with "%s" typed stores %o', async (label, text, expected) => {
  await open(make('marquee', { fontSize: 50, opacity: 80, speed: 90, offsetX: 5, offsetY: 7 }))
  await write(label, text)
  // Until the field is left, the text stays as typed, even when it is empty or out of range;
  // full-width digits alone are turned into plain ones.
  expect(input(label).value).toBe(text.normalize('NFKC'))
  await leave(label)
  expect(stored()).toMatchObject(expected)
  // The offset rows expect two numbers while the field shows one of them, so it is enough that its
  // value is among them.
  expect(Object.values(expected).map(String)).toContain(input(label).value)
})

// 480 is above the limit of 300 that typing is held to. Focus and blur without any input must not
// pull it down.
test('a number that could not be typed here survives a visit of its field', async () => {
  await open(make('marquee', { fontSize: 480 }))
  await act(async () => input('Size').dispatchEvent(new FocusEvent('focusin', { bubbles: true })))
  await leave('Size')
  expect(stored()).toMatchObject({ fontSize: 480 })
})

describe('a countdown', () => {
  const state = () => held().widgetStates.countdown
  // The state of a countdown that stands still with this many seconds left.
  const waiting = (remainingTime: number) => ({ isRunning: false, remainingTime })

  test('stops where it is, goes on from there and is set back on all outputs', async () => {
    vi.useFakeTimers()
    await open(make('countdown'))
    // It runs for 5.9 and then for 8.9 seconds. The unfinished second isn't taken off, so 300 goes
    // to 295 and then to 287.
    for (const seconds of [5, 8]) {
      await press('Start')
      // The panel itself is drawn later than the hand moves.
      vi.advanceTimersByTime(seconds * 1000 + 900)
      await press('Pause')
    }
    // The countdown is paused at 287 here, so the new length replaces the remaining time at once
    // and is broadcast as 180.
    await press('3 min')
    await press('Start')
    await press('Reset')
    // The broadcast also carries the start time as a third argument, which is left out of the
    // comparison.
    expect(broadcastWidgetState.mock.calls.map(([id, state]) => [id, state])).toEqual([
      ['countdown', { isRunning: true, remainingTime: 300 }],
      ['countdown', waiting(295)],
      ['countdown', { isRunning: true, remainingTime: 295 }],
      ['countdown', waiting(287)],
      ['countdown', waiting(180)],
      ['countdown', { isRunning: true, remainingTime: 180 }],
      ['countdown', waiting(180)],
    ])
    vi.useRealTimers()
    // Puts the countdown at zero directly in the store. Starting it from there has to begin at its
    // full length of 180, not at 0.
    await act(async () => held().setWidgetState('countdown', waiting(0)))
    await press('Restart')
    expect(state()).toEqual({ isRunning: true, remainingTime: 180 })
  })

  test('takes a new length at once while it waits, and only as its length while it runs', async () => {
    await open(make('countdown'))
    await press('10 min')
    expect(state()).toEqual(waiting(600))
    await press('Start')
    // While it runs, the new length goes into the widget's duration alone: the state keeps its 600
    // and the duration becomes 60. The minutes field is locked meanwhile.
    await press('1 min')
    expect(state()).toEqual({ isRunning: true, remainingTime: 600 })
    expect((stored() as CountdownWidget).duration).toBe(60)
    expect(input('m').disabled).toBe(true)
  })

  test('that has run out takes another length at once, too', async () => {
    vi.useFakeTimers()
    await open(make('countdown', { duration: 60 }))
    await press('Start')
    // Sixty seconds use up the whole duration of 60. The button then offers a restart, and a new
    // length counts as it does for one that waits: 600 is taken over at once.
    await act(async () => vi.advanceTimersByTime(60_000))
    expect(button('Restart')).toBeDefined()
    await press('10 min')
    expect(state()).toEqual(waiting(600))
    await press('Start')
    expect(state()).toEqual({ isRunning: true, remainingTime: 600 })
    vi.useRealTimers()
  })

  test('that a preview shows only later is as far there as on the outputs', async () => {
    vi.useFakeTimers()
    await open(make('countdown'))
    await press('Start')
    await act(async () => vi.advanceTimersByTime(60_000))
    // The overlay is first drawn a minute after the start. It must show 300 − 60 = 240 seconds,
    // thus 04:00, and not begin at 05:00. This rests on the panel having noted the start through
    // countUnseen.
    await show(<WidgetOverlay widgets={held().globalWidgets} widgetStates={held().widgetStates} />)
    expect(document.querySelector('.widget-countdown-time')?.textContent).toBe('04:00')
    vi.useRealTimers()
  })

  test('is never shorter than a second', async () => {
    // 3725 seconds are 1 × 3600 + 2 × 60 + 5, hence the three fields 1, 2 and 5.
    await open(make('countdown', { duration: 3725 }))
    expect(['h', 'm', 's'].map((unit) => input(unit).value)).toEqual(['1', '2', '5'])
    // An empty field counts as 0, so the three add up to 0 seconds, and 1 is stored instead. No
    // field is left after the last input: the length is stored while typing.
    await write('h', '0')
    await write('m', '')
    await write('s', '0')
    expect(stored()).toMatchObject({ duration: 1 })
    expect(state()).toEqual(waiting(1))
  })
})

test('widgets are added to the current item or to all, and deleted only after a question', async () => {
  openProgram({ program: [notice('a')] })
  await show(<WidgetPanel />)
  // The list of the current item is the last section, and its first button is the one that adds.
  const add = [...document.querySelectorAll('section')].at(-1)!.querySelector('button')!
  await act(async () => add.click())
  const entries = [...document.querySelectorAll<HTMLElement>('[role="menuitem"]')]
  expect(entries.map(({ textContent }) => textContent)).toEqual([
    'Countdown',
    'Clock',
    'SVG Animation',
    'Marquee',
    'Date',
  ])
  await act(async () => entries[1].click())
  expect(held()).toMatchObject({ globalWidgets: [], program: [{ widgets: [{ type: 'clock' }] }] })

  // This merely opens the question, so the widget has to be there still. The red button inside the
  // question is what removes it.
  await press('Delete')
  expect(held().program[0].widgets).toHaveLength(1)
  await act(async () =>
    document.querySelector<HTMLElement>('.ant-popconfirm-buttons .ant-btn-dangerous')!.click(),
  )
  expect(held().program[0].widgets).toEqual([])
})

// A page of pictures leaves the countdown in the center, whereas a song has words, and
// keepOffWords moves it below them.
test.each([
  ['in the middle of a picture', deck('a', 1), 'center'],
  ['below the words of a song', song('a', ['1']), 'bottom-center'],
])('a countdown begins %s', async (_name, item, position) => {
  openProgram({ program: [item] })
  await show(<WidgetPanel />)
  // Goes through both lists, that of the whole service and that of the item, since the position is
  // chosen by the same rule for each.
  for (const list of document.querySelectorAll('section[aria-label]')) {
    await act(async () => list.querySelector('button')!.click())
    // Entries of a menu opened earlier may still be in the document. The last five belong to the
    // newest menu, and the countdown is the first of them.
    await act(async () => [...document.querySelectorAll<HTMLElement>('[role="menuitem"]')].at(-5)!.click())
    const { globalWidgets, program } = held()
    expect([...globalWidgets, ...(program[0].widgets ?? [])]).toMatchObject([{ type: 'countdown', position }])
    // Starts over before the next list, so that one countdown is expected there again and none
    // stands in its way.
    await act(async () => void openProgram({ program: [item] }))
  }
})

// The list of the service is still drawn and has the one button to add with; the place of the
// item's list holds a notice.
test('without a current item there is nothing to add to but the service', async () => {
  openProgram({ program: [] })
  await show(<WidgetPanel />)
  expect(document.body.textContent).toContain('Select a slide first')
  expect(button('Add')).toBeDefined()
  expect(
    [...document.querySelectorAll('button')].filter(({ textContent }) => textContent === 'Add'),
  ).toHaveLength(1)
})
