import { takePlace } from './cursors'
import type { RunningOrder } from './items'

/**
 * Puts a programme from the past where the service stands now: the same item, at the same section, page or second.
 * Whoever takes back an edit during the service must not throw the congregation back to an earlier page.
 */
export function keepPlace(past: RunningOrder, now: RunningOrder): RunningOrder {
  const known = new Map(now.program.map((slide) => [slide.id, slide]))
  const program = past.program.map((slide) => {
    const current = known.get(slide.id)
    return current && current !== slide ? takePlace(slide, current) : slide
  })
  const currentId = now.program[now.currentIndex]?.id
  const index = program.findIndex(({ id }) => id === currentId)
  return { program, currentIndex: index < 0 ? now.currentIndex : index }
}
