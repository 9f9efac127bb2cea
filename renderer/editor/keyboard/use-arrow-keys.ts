import { useEffect } from 'react'
import { isPageWaiting } from '../../program/hall'
import { useProgramStore } from '../../program/store'
import { isKeyTaken } from '../../ui/input/key-owner'
import { isForLater, isProjecting, projectSoon } from '../outputs/on-air'
import { useKeyboardShortcuts } from './use-keyboard-shortcuts'

/**
 * Up and down walk through the service: page by page while somebody is watching, else from item to item.
 * A sermon is always walked page by page. Only this listener takes the two keys: one press, one step.
 */
function stepThroughService(direction: 1 | -1): void {
  const programme = useProgramStore.getState()
  const { currentIndex, program, editingSlideId } = programme
  if (editingSlideId) return
  if (isProjecting() || program[currentIndex]?.type === 'sermon') {
    const moved = direction === 1 ? programme.navigateNext() : programme.navigatePrev()
    if (moved && isProjecting()) projectSoon()
    return
  }
  const target = currentIndex + direction
  if (target >= 0 && target < program.length) programme.setCurrentIndex(target)
}

function goToItem(position: 'first' | 'last'): void {
  const programme = useProgramStore.getState()
  const { program, editingSlideId, currentIndex } = programme
  const target = position === 'first' ? 0 : program.length - 1
  const isThere = target === currentIndex && !isPageWaiting(programme, position === 'first' ? -1 : 1)
  if (editingSlideId || program.length === 0 || isThere) return
  if (target !== currentIndex) programme.setCurrentIndex(target)
  if (isProjecting()) projectSoon()
}

/**
 * The keys of a remote control. Whoever holds it sees the hall, and not what the operator looks at meanwhile; without a
 * hall they scroll.
 */
const REMOTE_KEYS: Readonly<Record<string, 1 | -1>> = { PageDown: 1, PageUp: -1 }

function stepFromAfar(event: KeyboardEvent): void {
  if (!Object.hasOwn(REMOTE_KEYS, event.key) || !isProjecting() || isKeyTaken(event)) return
  event.preventDefault()
  if (event.repeat || isForLater()) return
  if (useProgramStore.getState().stepHall(REMOTE_KEYS[event.key])) projectSoon()
}

export function useArrowKeys(): void {
  useKeyboardShortcuts({ onArrowUp: () => stepThroughService(-1), onArrowDown: () => stepThroughService(1) })

  useEffect(() => {
    const handleKey = (event: KeyboardEvent) => {
      stepFromAfar(event)
      if ((event.key !== 'Home' && event.key !== 'End') || isKeyTaken(event)) return
      event.preventDefault()
      goToItem(event.key === 'Home' ? 'first' : 'last')
    }
    window.addEventListener('keydown', handleKey)
    return () => window.removeEventListener('keydown', handleKey)
  }, [])
}
