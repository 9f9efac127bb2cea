import { toPlainWords } from '../../bridge/plain-words'
import type { ProjectionProfile, Slide } from '../../bridge/records/program'
import { getPlace, rewindPages, setPlace, takePlace } from './cursors'
import { followBiblePassages } from './frame-states'
import type { RunningOrder } from './items'
import { clampIndex, mapList, sameJson } from './plain-data'
import { moveSectionOverrides } from './profiles'
import { isReplaced } from './replaced'
import { numberPictures } from './same-pictures'
import { getSectionContent, nameTexts } from './sections'
import type { ProgramState } from './state'

/**
 * Puts a programme from the past where the service stands now: the same item, at the same section, page or second.
 * Whoever takes back an edit during the service must not throw the congregation back to an earlier page. An item that
 * comes back begins anew, unless it is still on the wall.
 */
export function keepPlace(past: RunningOrder, now: RunningOrder & Pick<ProgramState, 'hall'>): RunningOrder {
  const known = new Map(now.program.map((slide) => [slide.id, slide]))
  const program = past.program.map((slide) => {
    const current = known.get(slide.id)
    if (current === slide) return slide
    if (current && !isReplaced(current, slide)) return keepPage(takePlace(slide, current), current)
    return slide.id === now.hall?.slide?.id ? slide : rewindPages(slide)
  })
  const currentId = now.program[now.currentIndex]?.id
  const index = program.findIndex(({ id }) => id === currentId)
  // What an undo has taken away leaves its place to what stands there now.
  return { program, currentIndex: index < 0 ? Math.min(now.currentIndex, program.length - 1) : index }
}

/**
 * An item at the place that another state of it is at, whose words may stand elsewhere. Where that was another item
 * altogether, this one stays at the page that it had.
 */
export const followPlace = (slide: Slide, other: Slide): Slide =>
  isReplaced(other, slide) ? slide : keepPage(takePlace(slide, other), other)

/** An item that was rewritten, at what people see of it, wherever that stands now. Another one begins anew. */
export function keepShownWords(slide: Slide, shown: Slide): Slide {
  const isOther = isReplaced(shown, slide)
  if (slide.type === 'bible' && shown.type === 'bible') {
    return isOther ? { ...slide, framesByProfile: {} } : followBiblePassages(slide, shown)
  }
  return isOther ? rewindPages(slide) : keepPage(slide, shown)
}

/** The looks that outputs have for single sections go where these are after their song was rewritten, or with their sermon. */
export function followSectionLooks(
  profiles: readonly ProjectionProfile[],
  before: Slide,
  now: Slide,
): readonly ProjectionProfile[] {
  const findPage = followSections(before, now)
  return findPage ? mapList(profiles, (profile) => moveSectionOverrides(profile, now.id, findPage)) : profiles
}

/** Where the sections of a song stand after it was rewritten; -1 for those that went. Nothing when all are in place. */
function followSections(before: Slide, now: Slide): ((index: number) => number) | undefined {
  if (before.type === 'sermon' && isReplaced(before, now)) return () => -1
  if (before.type !== 'lyrics' || now.type !== 'lyrics' || before.sections === now.sections) return undefined
  const [old, current] = [before, now].map(({ sections }) => nameTexts(sections.map(getSectionContent)))
  if (sameJson(old, current)) return undefined
  if (isReplaced(before, now)) return () => -1
  const places = findPlaces(old, current)
  // One whose words were corrected stands as far behind the last unchanged one as before.
  const isFree = (index: number) => index in current && !places.includes(index)
  return (index) => {
    if (places[index] >= 0) return places[index]
    const last = places.findLastIndex((place, other) => place >= 0 && other < index)
    const expected = (places[last] ?? -1) + index - last
    if (isFree(expected) && isLike(current[expected], old[index])) return expected
    // In the other script, or with other words: the song is built as before.
    return old.length === current.length && isFree(index) ? index : -1
  }
}

function keepPage(slide: Slide, shown: Slide): Slide {
  const [before, now] = readPages(shown, slide)
  const place = clampIndex(getPlace(shown), before.length)
  return before.length > 0 ? setPlace(slide, followPage(before, now, place)) : slide
}

/** What people know the pages of two states of an item by: the words, or the pictures, which have a number each. */
function readPages(before: Slide, now: Slide): readonly string[][] {
  if (before.type === 'lyrics' && now.type === 'lyrics') {
    return [before, now].map(({ sections }) => sections.map(getSectionContent))
  }
  return 'pages' in before && 'pages' in now
    ? numberPictures(before.pages, now.pages).map((numbers) => numbers.map(String))
    : [[], []]
}

function followPage(old: readonly string[], current: readonly string[], place: number): number {
  const [before, now] = [old, current].map(nameTexts)
  const shown = before[place]
  if (shown === undefined) return 0
  if (sameJson(before.slice(0, place + 1), now.slice(0, place + 1))) return place
  const behind = before.slice(place)
  if (sameJson(behind, now.slice(-behind.length))) return now.length - behind.length
  const places = findPlaces(before, now)
  if (places[place] >= 0) return places[place]
  const others = [...now.keys()].filter((index) => !places.includes(index))
  const moved = others.find((index) => now[index] === shown)
  if (moved !== undefined) return moved
  const parted = findFirstLine(old, current, place)
  if (parted !== undefined) return parted
  // Its own words were corrected: it still stands between the sections that it stood between, or moved as well.
  const last = places.findLastIndex((found, index) => found >= 0 && index < place)
  const next = places.find((found, index) => found >= 0 && index > place) ?? now.length
  const start = (places[last] ?? -1) + 1
  const expected = clampIndex(start + clampIndex(place - last - 1, next - start), now.length)
  const isLikeShown = (index: number) => isLike(current[index], old[place])
  const isFree = others.includes(expected)
  const corrected = (isFree ? [expected, ...others] : others).find(isLikeShown)
  if (corrected !== undefined) return corrected
  // A chorus that went from here may still be sung elsewhere, better once more than with a verse left out.
  const again = [now.lastIndexOf(shown, expected), now.indexOf(shown)]
  return again.find((index) => index >= 0) ?? expected
}

/** Where the first line of a section that was kept stands now: the song may be parted otherwise. */
function findFirstLine(before: readonly string[], now: readonly string[], place: number): number | undefined {
  const listLines = (sections: readonly string[]) =>
    sections.flatMap((text, section) => nameTexts(text.split('\n')).map((line) => ({ line, section })))
  const [old, current] = [listLines(before), listLines(now)]
  const places = findPlaces(
    old.map(({ line }) => line),
    current.map(({ line }) => line),
  )
  const first = places.find((found, index) => found >= 0 && old[index].section === place)
  return first === undefined ? undefined : current[first].section
}

/** Where each section stands now, as many as possible in the order that they had; -1 for the others. */
export function findPlaces(before: readonly string[], now: readonly string[]): readonly number[] {
  const shorter = Math.min(before.length, now.length)
  let head = 0
  while (head < shorter && before[head] === now[head]) head++
  let tail = 0
  while (tail < shorter - head && before.at(-1 - tail) === now.at(-1 - tail)) tail++
  // Like choruses are easily taken for one another: only what was touched is searched.
  const [old, current] = [before, now].map((texts) => texts.slice(head, texts.length - tail))
  return [
    ...before.slice(0, head).keys(),
    ...findInOrder(old, current).map((place) => (place < 0 ? place : head + place)),
    ...Array.from({ length: tail }, (_, index) => now.length - tail + index),
  ]
}

function findInOrder(before: readonly string[], now: readonly string[]): readonly number[] {
  // How many sections from one on are found again among those from another on.
  const kept = Array.from({ length: before.length + 1 }, () => new Array<number>(now.length + 1).fill(0))
  for (let from = before.length - 1; from >= 0; from--) {
    for (let to = now.length - 1; to >= 0; to--) {
      const isSame = before[from] === now[to]
      kept[from][to] = isSame ? kept[from + 1][to + 1] + 1 : Math.max(kept[from + 1][to], kept[from][to + 1])
    }
  }
  let to = 0
  return before.map((text, from) => {
    while (to < now.length && text !== now[to] && kept[from][to + 1] === kept[from][to]) to++
    return text === now[to] ? to++ : -1
  })
}

/** Whether most of its words, or signs in Chinese, stand in the other text. */
function isLike(text: string, other: string): boolean {
  const words = text.match(/\p{Script=Han}|[\p{L}\p{M}']+/gu) ?? []
  const known = toPlainWords(other)
  return words.filter((word) => known.includes(toPlainWords(word))).length * 2 > words.length
}
