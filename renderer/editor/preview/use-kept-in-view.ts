import { type RefObject, useEffect, useRef } from 'react'

/** What the operator looks for: the card being designed, else the one on air, else its item. */
const WANTED = ['[data-design="designing"]', '[aria-current]', '[data-current]']

/**
 * Scrolls a list just as far as needed to show its current entry, whenever the programme has moved on to another
 * item or another place in it.
 */
export function useKeptInView(
  isFollowing: boolean,
  slideId: string | undefined,
  cursor: unknown,
): RefObject<HTMLDivElement | null> {
  const list = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is current is read from the page
  useEffect(() => {
    if (!isFollowing) return
    const entry = WANTED.map((mark) => list.current?.querySelector(mark)).find(Boolean)
    if (!entry) return
    // What comes next is shown too, as far as there is room for both.
    const cards = [...(list.current?.children ?? [])]
    const card = cards.find((child) => child === entry || child === entry.parentElement)
    for (const wanted of [card?.nextElementSibling, entry]) {
      wanted?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
    }
  }, [isFollowing, slideId, cursor])
  return list
}
