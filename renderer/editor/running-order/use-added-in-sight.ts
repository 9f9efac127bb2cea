import { type RefObject, useEffect, useRef, useState } from 'react'
import type { Slide } from '../../../bridge/records/program'

const GLOW_MS = 1500

/**
 * An item that is added during the service isn't chosen: the list shows for a moment where it is. Answers its place,
 * where there must be a row to show.
 */
export function useAddedInSight(order: RefObject<HTMLElement | null>, items: readonly Slide[]): number {
  const known = useRef(items)
  const [addedId, setAddedId] = useState<string>()
  const place = items.findIndex(({ id }) => id === addedId)

  useEffect(() => {
    const before = new Set(known.current.map(({ id }) => id))
    known.current = items
    const added = items.filter(({ id }) => !before.has(id))
    // Another programme is no addition.
    if (added.length > 0 && added.length < items.length) setAddedId(added[0].id)
  }, [items])

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each item, wherever it is moved later
  useEffect(() => {
    const row = order.current?.querySelector<HTMLElement>(`li[data-drop-place="${place}"]`)
    if (!addedId || !row || row.ariaCurrent) return
    row.scrollIntoView({ block: 'nearest' })
    const glow = 'color-mix(in srgb, var(--qz-green) 22%, transparent)'
    row.animate([{ boxShadow: `inset 0 0 0 100px ${glow}` }, {}], GLOW_MS)
  }, [addedId])

  return place
}
