// @vitest-environment happy-dom
import { act, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { useDebouncedCallback, useDebouncedMergeCallback } from './use-debounced-callback'

// React warns about updates wrapped in `act` unless this global flag is set.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

/** Puts components on screen; the functions it returns exchange and remove them. */
function show(children: ReactNode) {
  const root = createRoot(document.createElement('div'))
  // `act` also flushes effects, so the hooks' refs and clean-ups are settled before the test goes
  // on.
  act(() => root.render(children))
  return {
    change: (next: ReactNode) => act(() => root.render(next)),
    remove: () => act(() => root.unmount()),
  }
}

/** Hands out what a hook returns. */
function Owner({ use }: { use: () => void }) {
  use()
  return null
}

describe('a debounced callback', () => {
  const run = vi.fn()
  beforeEach(() => {
    // Both tests share `run`, so the calls of the one before have to go.
    run.mockClear()
    vi.useFakeTimers()
  })
  afterEach(() => vi.useRealTimers())

  test('runs once after a burst, as the component last wanted it', () => {
    let trigger: (text: string) => void = () => {}
    const owner = (label: string) => (
      <Owner
        use={() => {
          // Each drawing assigns `trigger` anew, which lets the test compare a later function with
          // the first.
          trigger = useDebouncedCallback((text: string) => run(label, text), 50)
        }}
      />
    )
    const screen = show(owner('old'))
    const triggerAtFirst = trigger
    trigger('a')
    vi.advanceTimersByTime(49)
    // The first timer has 1 ms left. This call clears it and starts a full 50 ms, so nothing runs
    // until 99 ms in all.
    trigger('ab')
    // The callback changes while the timer waits. "new" in the result shows that it is looked up
    // when the timer fires, not when it is set.
    screen.change(owner('new'))
    expect(trigger).toBe(triggerAtFirst)
    vi.advanceTimersByTime(49)
    expect(run).not.toHaveBeenCalled()
    vi.advanceTimersByTime(1)
    expect(run.mock.calls).toEqual([['new', 'ab']])

    trigger('abc')
    // Leaving the screen clears the timer that "abc" started.
    screen.remove()
    vi.advanceTimersByTime(1000)
    // The clean-up has already run by now, so this call must not set a timer at all.
    trigger('after a long wait for something else')
    vi.advanceTimersByTime(1000)
    expect(run).toHaveBeenCalledTimes(1)
  })

  test('merges the values of a burst, and begins anew after it', () => {
    let trigger: (padding: object) => void = () => {}
    const screen = show(
      <Owner
        use={() => {
          trigger = useDebouncedMergeCallback<object>(run, (pending, padding) => ({ ...pending, ...padding }))
        }}
      />,
    )
    trigger({ top: 1 })
    trigger({ left: 2 })
    trigger({ top: 3 })
    vi.advanceTimersByTime(16)
    // The first burst has been handed over and the pending value is null again, so `bottom`
    // arrives without `top` and `left`.
    trigger({ bottom: 4 })
    vi.advanceTimersByTime(16)
    expect(run.mock.calls).toEqual([[{ top: 3, left: 2 }], [{ bottom: 4 }]])
    screen.remove()
  })
})
