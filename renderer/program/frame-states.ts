import type { BibleFrame, BibleFrameState, BibleSlide } from '../../bridge/records/program'
import { findVerseAgain, type VersePlace } from './named-verses'
import { clampIndex, sameJson, withoutMissing } from './plain-data'

function frameStates(slide: BibleSlide): BibleFrameState[] {
  return Object.values(slide.framesByProfile ?? {})
}

/**
 * The screens of these outputs, or of all when none is named. The one with the most leads: each key press turns one of its
 * screens, so nobody who watches misses a verse and no press is in vain.
 */
function findStates(slide: BibleSlide, outputIds: readonly string[] = []): BibleFrameState[] {
  const named = outputIds.flatMap((id) => slide.framesByProfile?.[id] ?? [])
  const states = named.some(({ frames }) => frames.length > 0) ? named : frameStates(slide)
  return states.toSorted((one, other) => other.frames.length - one.frames.length)
}

const findLeader = (...watched: Parameters<typeof findStates>): BibleFrameState | undefined =>
  findStates(...watched)[0]

/** The most screens that one output has for a passage. */
export const getBibleMaxFrameCount = (slide: BibleSlide, outputIds?: readonly string[]): number =>
  findLeader(slide, outputIds)?.frames.length ?? 0

/**
 * The screens that begin with a verse at which the keys stop: those of the leading output. On a canvas of another shape,
 * verses are parted otherwise, and the leader may pass over a screen of another output: the keys stop there as well.
 */
function findStops(slide: BibleSlide, outputIds?: readonly string[]): BibleFrame[] {
  const [leader, ...others] = findStates(slide, outputIds)
  const stops = [...(leader?.frames ?? [])]
  for (const frame of others.flatMap(({ frames }) => frames)) {
    if (!stops.some((stop) => holdsVerse(frame, stop))) stops.push(frame)
  }
  return stops.toSorted(compareVerses)
}

export const countBibleStops = (slide: BibleSlide, outputIds?: readonly string[]): number =>
  findStops(slide, outputIds).length

/** The stop that these outputs are at. */
export function getBibleStop(slide: BibleSlide, outputIds?: readonly string[]): number {
  const verses = findStates(slide, outputIds).flatMap((state) => findVerse(state) ?? [])
  const newest = verses.toSorted(compareVerses).at(-1)
  const isReached = (stop: BibleFrame) => newest !== undefined && compareVerses(stop, newest) <= 0
  return Math.max(findStops(slide, outputIds).findLastIndex(isReached), 0)
}

/** Every output turns to the screen that holds the verse of a stop. */
export function showBibleStop(slide: BibleSlide, index: number, outputIds?: readonly string[]): BibleSlide {
  const stops = findStops(slide, outputIds)
  const target = clampIndex(index, stops.length)
  const stop = stops[target]
  return changeFrameStates(slide, (state) => {
    const holding = stop ? state.frames.findIndex((frame) => holdsVerse(frame, stop)) : -1
    return holding < 0 ? turnTo(state, clampIndex(target, state.frames.length)) : turnTo(state, holding, stop)
  })
}

/** Where the screen begins earlier, the verse is remembered: cut for larger letters, it would lead back otherwise. */
function turnTo(state: BibleFrameState, currentFrame: number, verse?: BibleFrame): BibleFrameState {
  const isFirst = !verse || compareVerses(state.frames[currentFrame], verse) === 0
  const heldVerse = isFirst ? undefined : verseOf(verse)
  return state.currentFrame === currentFrame && sameJson(state.heldVerse, heldVerse)
    ? state
    : withoutMissing({ ...state, currentFrame, heldVerse })
}

/** Whether a passage is parted as before on these outputs; undefined while it is still to be measured. */
export function hasSameScreens(
  before: BibleSlide,
  now: BibleSlide,
  outputIds: readonly string[],
): boolean | undefined {
  const [old, current] = [before, now].map((slide) => outputIds.map((id) => slide.framesByProfile?.[id]))
  if (current.some((state) => !state || state.dirty)) return undefined
  return current.every((state, index) => sameJson(state?.frames, old[index]?.frames))
}

/** Stores newly measured screens of one output, which goes on with the verse that it had; a new one joins the others. */
export function storeBibleFrames(
  slide: BibleSlide,
  outputId: string,
  frames: readonly BibleFrame[],
): BibleSlide {
  const { [outputId]: known = frameStates(slide)[0] } = slide.framesByProfile ?? {}
  const place = findScreen(frames, known)
  const state = { frames, ...place, dirty: false }
  return { ...slide, framesByProfile: { ...slide.framesByProfile, [outputId]: state } }
}

/** A passage that was on show before this output had any screens of it: all its verses would stand on one. */
export function takeNewScreens(shown: BibleSlide, now: BibleSlide, outputId: string): BibleSlide {
  const state = now.framesByProfile?.[outputId]
  if (!state || shown.framesByProfile?.[outputId] || now.passages !== shown.passages) return shown
  return { ...shown, framesByProfile: { ...shown.framesByProfile, [outputId]: state } }
}

/** Each output goes on with the verse that it has in another state of the item, which may be parted differently. */
export function takeBibleVerses(slide: BibleSlide, other: BibleSlide): BibleSlide {
  return changeFrameStates(slide, (state, outputId) => {
    const shown = other.framesByProfile?.[outputId]
    return shown ? { ...state, ...findScreen(state.frames, followVerse(shown, other, slide)) } : state
  })
}

/** An item with other passages goes on with the verse that it had, once its screens are measured anew. */
export function followBiblePassages(slide: BibleSlide, before: BibleSlide): BibleSlide {
  return changeFrameStates(slide, (state) => {
    const moved = followVerse(state, before, slide)
    return moved === state ? state : { ...moved, dirty: true }
  })
}

/** Holds the verse that it is at where that stands now. */
function followVerse(state: BibleFrameState, before: BibleSlide, now: BibleSlide): BibleFrameState {
  const first = before.passages === now.passages ? undefined : findVerse(state)
  const heldVerse = first && findVerseAgain(first, before.passages, now.passages)
  return !heldVerse || compareVerses(heldVerse, first) === 0
    ? state
    : { ...state, heldVerse: verseOf(heldVerse) }
}

/**
 * The screen that holds the verse of an output. That verse is remembered until a page is turned: each size tried would
 * otherwise lead a little further back.
 */
function findScreen(
  frames: readonly BibleFrame[],
  shown: BibleFrameState | undefined,
): Pick<BibleFrameState, 'currentFrame' | 'heldVerse'> {
  const first = shown && findVerse(shown)
  const place = first ? frames.findIndex((frame) => holdsVerse(frame, first)) : -1
  return {
    currentFrame: place >= 0 ? place : clampIndex(shown?.currentFrame ?? 0, frames.length),
    // One that has gone with its passage must not be looked for in another.
    heldVerse: first && place >= 0 ? verseOf(first) : undefined,
  }
}

/** The verse that an output is at: the first of its screen, or the one that the keys have come to. */
const findVerse = ({ heldVerse, frames, currentFrame }: BibleFrameState): VersePlace | undefined =>
  heldVerse ?? frames[currentFrame]

const verseOf = ({ passageIndex, startVerseIndex }: VersePlace): VersePlace => ({
  passageIndex,
  startVerseIndex,
})

const compareVerses = (one: VersePlace, other: VersePlace) =>
  one.passageIndex - other.passageIndex || one.startVerseIndex - other.startVerseIndex

const holdsVerse = (frame: BibleFrame, { passageIndex, startVerseIndex: first }: VersePlace) =>
  frame.passageIndex === passageIndex && frame.startVerseIndex <= first && first <= frame.endVerseIndex

/** Whether an output is at the same verse as before, however the passage is parted now. */
export function isAtSameVerse(one: BibleSlide, other: BibleSlide): boolean {
  const listVerses = ({ framesByProfile = {} }: BibleSlide) =>
    Object.entries(framesByProfile).map(([key, state]) => {
      const verse = findVerse(state)
      return JSON.stringify([key, verse && verseOf(verse)])
    })
  const [here, there] = [listVerses(one), listVerses(other)]
  return here.length === 0 || there.length === 0 || here.some((verse) => there.includes(verse))
}

/** Whether a passage was parted anew since people saw it, so that the next page would leave out verses on some output. */
export function hasUnseenVerses(
  slide: BibleSlide,
  shown: BibleSlide,
  direction: 1 | -1,
  outputIds: readonly string[],
): boolean {
  const stop = getBibleStop(slide, outputIds) + direction
  const next = stop in findStops(slide, outputIds) ? showBibleStop(slide, stop, outputIds) : undefined
  return outputIds.some((id) => {
    const { [id]: state } = slide.framesByProfile ?? {}
    const { [id]: seen } = shown.framesByProfile ?? {}
    if (!state || !seen || sameJson(state.frames, seen.frames)) return false
    const { frames } = state
    const screen = seen.frames[seen.currentFrame]
    const turned = next?.framesByProfile?.[id].currentFrame
    if (direction === 1) {
      const unseen = frames.findIndex((frame) => compareVerses(lastOf(frame), lastOf(screen)) > 0)
      return unseen >= 0 && unseen < (turned ?? frames.length)
    }
    return frames.findLastIndex((frame) => compareVerses(frame, screen) < 0) > (turned ?? -1)
  })
}

const lastOf = ({ passageIndex, endVerseIndex }: BibleFrame): VersePlace => ({
  passageIndex,
  startVerseIndex: endVerseIndex,
})

export function changeFrameStates(
  slide: BibleSlide,
  change: (state: BibleFrameState, outputId: string) => BibleFrameState,
): BibleSlide {
  const entries = Object.entries(slide.framesByProfile ?? {})
  const changed = entries.map(([key, state]) => [key, change(state, key)] as const)
  return changed.some(([, state], index) => state !== entries[index][1])
    ? { ...slide, framesByProfile: Object.fromEntries(changed) }
    : slide
}
