// @vitest-environment happy-dom
import { InputNumber } from 'antd'
import { act } from 'react'
import { createPortal } from 'react-dom'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { held, notice, openProgram } from '../../program/samples.fixture'
import { useProgramStore } from '../../program/store'
import { closeEditor, show } from '../../ui/form.fixture'
import { useUndoGestures } from './use-undo-gestures'

/**
 * React events pass through a portal along the component tree, so the capturing handlers on the
 * div also hear the button, though its element hangs directly under the body.
 */
function Panel() {
  return (
    <div {...useUndoGestures()}>
      <InputNumber />
      {createPortal(<button type="button">a picker that the panel has opened</button>, document.body)}
    </div>
  )
}

const steps = () => useProgramStore.temporal.getState().pastStates.length
const setSize = (fontSize: number) => held().updateSlideStyle('a', { text: { fontSize } })
/**
 * A real blur does not bubble, so the listener on the window must not hear one that is sent to a
 * field.
 */
const happens = (type: string, on = 'button') =>
  act(async () => document.querySelector(on)!.dispatchEvent(new Event(type, { bubbles: type !== 'blur' })))

beforeEach(async () => {
  openProgram({ program: [notice('a')] })
  await show(<Panel />)
})
afterEach(async () => {
  await closeEditor()
  vi.useRealTimers()
})

test.each([
  ['pointerdown', 'pointerup'],
  ['keydown', 'keyup'],
])('all between %s and %s is one step to undo', async (start, end) => {
  await happens(start)
  await happens('blur', 'input')
  for (const size of [50, 51, 52]) setSize(size)
  await happens(end)
  expect(steps()).toBe(1)
  setSize(60)
  setSize(61)
  // After the end each change counts for itself: one step for the gesture, two for 60 and 61.
  expect(steps()).toBe(3)
  useProgramStore.temporal.getState().undo(3)
  expect(held().program).toEqual([notice('a')])
})

test('a number is typed in one step, however many keys it takes, until its field is left for another control', async () => {
  for (const size of [1, 10, 100]) {
    await happens('keydown', 'input')
    setSize(size)
    await happens('keyup', 'input')
  }
  expect(steps()).toBe(1)
  await happens('pointerdown')
  // The pointer has already begun a new step, so leaving the field must not end that one.
  await happens('focusout', 'input')
  for (const size of [50, 51]) setSize(size)
  await happens('pointerup')
  expect(steps()).toBe(2)
  setSize(60)
  expect(steps()).toBe(3)
})

test('a turn of the wheel ends when the wheel rests', async () => {
  vi.useFakeTimers()
  for (const size of [50, 51, 52]) {
    await happens('wheel')
    setSize(size)
    // Each pause of 300 ms stays below the 400 that end a movement, and the next turn starts the
    // wait afresh. The 100 after the loop complete it.
    vi.advanceTimersByTime(300)
  }
  vi.advanceTimersByTime(100)
  setSize(60)
  expect(steps()).toBe(2)
})

test('changes are remembered again after the panel has gone in the middle of one', async () => {
  await happens('pointerdown')
  setSize(50)
  await closeEditor()
  // Unmounting has to resume the paused history, or this change would go unrecorded.
  setSize(51)
  expect(steps()).toBe(2)
})
