import { type RefObject, useEffect } from 'react'

/** Follows the marked entry of a list that is longer than the screen. `mark` is anything that changes with it. */
export function useMarkInSight(
  listRef: RefObject<HTMLElement | null>,
  mark: string,
  block: ScrollLogicalPosition = 'nearest',
): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the entry is found on the page
  useEffect(() => {
    const current = listRef.current?.querySelector('[aria-current]')
    current?.scrollIntoView({ behavior: 'smooth', block, inline: 'center' })
  }, [listRef, mark, block])
}
