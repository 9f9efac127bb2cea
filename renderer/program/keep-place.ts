import type { Slide } from '../../bridge/records/program'
import { getPlace, setPlace, takePlace } from './cursors'
import { followBiblePassages } from './frame-states'
import type { RunningOrder } from './items'
import { clampIndex, sameJson } from './plain-data'
import { getSectionContent } from './sections'

/**
 * Puts a programme from the past where the service stands now: the same item, at the same section, page or second.
 * Whoever takes back an edit during the service must not throw the congregation back to an earlier page.
 */
export function keepPlace(past: RunningOrder, now: RunningOrder): RunningOrder {
  const known = new Map(now.program.map((slide) => [slide.id, slide]))
  const program = past.program.map((slide) => {
    const current = known.get(slide.id)
    return current && current !== slide ? keepSection(takePlace(slide, current), current) : slide
  })
  const currentId = now.program[now.currentIndex]?.id
  const index = program.findIndex(({ id }) => id === currentId)
  return { program, currentIndex: index < 0 ? now.currentIndex : index }
}

/** An item that was rewritten, at the words that people see, wherever they stand now. */
export const keepShownWords = (slide: Slide, shown: Slide): Slide =>
  slide.type === 'bible' && shown.type === 'bible'
    ? followBiblePassages(slide, shown)
    : keepSection(slide, shown)

function keepSection(slide: Slide, shown: Slide): Slide {
  if (slide.type !== 'lyrics' || shown.type !== 'lyrics' || slide.sections === shown.sections) return slide
  const [now, before] = [slide, shown].map(({ sections }) => sections.map(getSectionContent))
  return setPlace(slide, followSection(before, now, clampIndex(getPlace(shown), before.length)))
}

function followSection(before: readonly string[], now: readonly string[], place: number): number {
  if (sameJson(before.slice(0, place + 1), now.slice(0, place + 1))) return place
  const behind = before.slice(place)
  if (behind.length > 0 && sameJson(behind, now.slice(-behind.length))) return now.length - behind.length
  const count = (texts: readonly string[]) => texts.filter((text) => text === before[place]).length
  // A chorus that was corrected is still in its place, though the same words may be sung elsewhere.
  const hasMoved = count(now) > 0 && count(now) >= count(before)
  return hasMoved ? now.indexOf(before[place]) : clampIndex(place, now.length)
}
