import { useCallback, useEffect, useRef } from 'react'

type SwipeDirection = 'left' | 'right' | 'up' | 'down'
type SwipeAction = 'next' | 'prev'

interface SwipeOptions {
  /** px */
  readonly threshold?: number
  /** ms; whoever takes longer is not swiping */
  readonly maxDuration?: number
  /** Only along the longer side of the screen, so that a page isn't turned by accident. */
  readonly adaptToOrientation?: boolean
  readonly disabled?: boolean
}

const ACTIONS: Readonly<Record<SwipeDirection, SwipeAction>> = {
  left: 'next',
  up: 'next',
  right: 'prev',
  down: 'prev',
}

/** Give the answer to an element as its `ref`: swipes over it turn pages. */
export function useSwipeGesture(
  onSwipe: (action: SwipeAction, direction: SwipeDirection) => void,
  options: SwipeOptions = {},
): (element: HTMLElement | null) => void {
  const latest = useRef({ onSwipe, options })
  useEffect(() => {
    latest.current = { onSwipe, options }
  })
  return useCallback((element: HTMLElement | null) => {
    if (!element) return
    let start: { x: number; y: number; time: number } | undefined
    // The time of the touch itself: a busy phone hears of it later.
    const onTouchStart = ({ touches, timeStamp }: TouchEvent) => {
      const [{ clientX, clientY }] = touches
      // Two fingers look closer.
      start = touches.length === 1 ? { x: clientX, y: clientY, time: timeStamp } : undefined
    }
    const onTouchEnd = ({ changedTouches: [touch], target, timeStamp }: TouchEvent) => {
      const { onSwipe, options } = latest.current
      const { threshold = 50, maxDuration = 500, adaptToOrientation = true, disabled = false } = options
      const begun = start
      start = undefined
      if (disabled || !begun || isLookingCloser() || timeStamp - begun.time > maxDuration) return
      const direction = findDirection(touch.clientX - begun.x, touch.clientY - begun.y, threshold)
      if (!direction || (adaptToOrientation && !runsAlongScreen(direction))) return
      if (!isScrolling(target as Element, element, direction)) onSwipe(ACTIONS[direction], direction)
    }
    element.addEventListener('touchstart', onTouchStart, { passive: true })
    element.addEventListener('touchend', onTouchEnd, { passive: true })
    return () => {
      element.removeEventListener('touchstart', onTouchStart)
      element.removeEventListener('touchend', onTouchEnd)
    }
  }, [])
}

export function findDirection(dx: number, dy: number, threshold: number): SwipeDirection | undefined {
  if (Math.abs(dx) > Math.abs(dy) && Math.abs(dx) >= threshold) return dx < 0 ? 'left' : 'right'
  if (Math.abs(dy) > Math.abs(dx) && Math.abs(dy) >= threshold) return dy < 0 ? 'up' : 'down'
  return undefined
}

/** On an enlarged page a finger moves the page itself. */
const isLookingCloser = () => (window.visualViewport?.scale ?? 1) > 1.01

const isSideways = (direction: SwipeDirection) => direction === 'left' || direction === 'right'

function runsAlongScreen(direction: SwipeDirection): boolean {
  return isSideways(direction) === window.innerWidth > window.innerHeight
}

/** Whoever scrolls through the manuscript must not turn the pages on the wall. */
function isScrolling(from: Element, area: Element, direction: SwipeDirection): boolean {
  for (
    let element: Element | null = from;
    element && area.contains(element);
    element = element.parentElement
  ) {
    const { overflowX, overflowY } = getComputedStyle(element)
    const [overflow, hidden] = isSideways(direction)
      ? [overflowX, element.scrollWidth - element.clientWidth]
      : [overflowY, element.scrollHeight - element.clientHeight]
    if (/auto|scroll/.test(overflow) && hidden > 1) return true
  }
  return false
}
