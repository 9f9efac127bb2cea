import { type RefObject, useEffect, useRef } from 'react'

/** What the operator looks for: the card being designed, else the one on air, else its item. */
const WANTED = ['[data-design="designing"]', '[aria-current]', '[data-current]']

function showCurrent(list: HTMLElement | null): void {
  const entry = WANTED.map((mark) => list?.querySelector(mark)).find(Boolean)
  if (!entry) return
  // What comes next is shown too, as far as there is room for both.
  const cards = [...(list?.children ?? [])]
  const card = cards.find((child) => child === entry || child === entry.parentElement)
  for (const wanted of [card?.nextElementSibling, entry]) {
    wanted?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }
}

/**
 * Scrolls a list just as far as needed to show its current entry, whenever the programme has moved on to another
 * item or another place in it, and when the list gets less room.
 */
export function useKeptInView(
  isFollowing: boolean,
  slideId: string | undefined,
  cursor: unknown,
): RefObject<HTMLDivElement | null> {
  const list = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is current is read from the page
  useEffect(() => {
    if (isFollowing) showCurrent(list.current)
  }, [isFollowing, slideId, cursor])
  // biome-ignore lint/correctness/useExhaustiveDependencies: another item may bring another list
  useEffect(() => {
    const element = list.current
    if (!isFollowing || !element) return
    const observer = new ResizeObserver(() => showCurrent(element))
    observer.observe(element)
    return () => observer.disconnect()
  }, [isFollowing, slideId])
  return list
}
