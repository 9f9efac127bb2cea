import type { BibleFrame, BibleFrameState, BibleSlide } from '../../bridge/records/program'
import { clampIndex, sameJson, without } from './plain-data'

function frameStates(slide: BibleSlide): BibleFrameState[] {
  return Object.values(slide.framesByProfile ?? {})
}

/**
 * The screen a Bible item is at. Outputs with larger text have more screens; all advance together, and one
 * that has run out of screens stays on its last. The item is at its end when no output has any left.
 */
export function getBibleLogicalCursor(slide: BibleSlide): number {
  const left = frameStates(slide).map(({ frames, currentFrame = 0 }) => frames.length - 1 - currentFrame)
  return Math.max(0, getBibleMaxFrameCount(slide) - 1 - Math.max(0, ...left))
}

export function getBibleMaxFrameCount(slide: BibleSlide): number {
  return Math.max(0, ...frameStates(slide).map((state) => state.frames.length))
}

export function showBibleFrame(slide: BibleSlide, frameIndex: number): BibleSlide {
  return changeFrameStates(slide, (state) => {
    const currentFrame = clampIndex(frameIndex, state.frames.length)
    return state.currentFrame === currentFrame ? state : turnTo(state, currentFrame)
  })
}

/**
 * One step, by which no output leaves out a screen: they may have drifted apart, since a change of the text's size moves
 * each one on its own.
 */
export function stepBibleFrames(slide: BibleSlide, direction: 1 | -1): BibleSlide {
  const cursor = getBibleLogicalCursor(slide)
  return changeFrameStates(slide, (state) => {
    const { frames, currentFrame } = state
    const hasRunOut = currentFrame === frames.length - 1 && currentFrame < cursor
    const target = hasRunOut ? cursor + direction : currentFrame + direction
    const next = clampIndex(target, frames.length)
    return next === currentFrame ? state : turnTo(state, next)
  })
}

/** A turned page has its own first verse. */
const turnTo = (state: BibleFrameState, currentFrame: number): BibleFrameState => ({
  ...without(state, 'heldVerse'),
  currentFrame,
})

/** Whether a passage is parted as before on these outputs; undefined while it is still to be measured. */
export function hasSameScreens(
  before: BibleSlide,
  now: BibleSlide,
  outputKeys: readonly string[],
): boolean | undefined {
  const [old, current] = [before, now].map((slide) => outputKeys.map((key) => slide.framesByProfile?.[key]))
  if (current.some((state) => !state || state.dirty)) return undefined
  return current.every((state, index) => sameJson(state?.frames, old[index]?.frames))
}

/** Stores newly measured screens of one output, which goes on with the verse that it had first. */
export function storeBibleFrames(
  slide: BibleSlide,
  outputKey: string,
  frames: readonly BibleFrame[],
): BibleSlide {
  const place = findPlace(frames, slide.framesByProfile?.[outputKey])
  const state = { frames, ...place, dirty: false }
  return { ...slide, framesByProfile: { ...slide.framesByProfile, [outputKey]: state } }
}

/** Each output goes on with the verse that it has in another state of the item, which may be parted differently. */
export function takeBibleVerses(slide: BibleSlide, other: BibleSlide): BibleSlide {
  return changeFrameStates(slide, (state, outputKey) => {
    const shown = other.framesByProfile?.[outputKey]
    return shown ? { ...state, ...findPlace(state.frames, followPassage(shown, other, slide)) } : state
  })
}

/** An item with other passages goes on with the verse that it had, once its screens are measured anew. */
export function followBiblePassages(slide: BibleSlide, before: BibleSlide): BibleSlide {
  return changeFrameStates(slide, (state) => {
    const moved = followPassage(state, before, slide)
    return moved === state ? state : { ...moved, dirty: true }
  })
}

/** Holds the verse that is shown first where its passage stands now. */
function followPassage(state: BibleFrameState, before: BibleSlide, now: BibleSlide): BibleFrameState {
  const first = state.heldVerse ?? state.frames[state.currentFrame]
  const reference = first && before.passages[first.passageIndex]?.reference
  if (!reference || now.passages[first.passageIndex]?.reference === reference) return state
  const passageIndex = now.passages.findIndex((passage) => passage.reference === reference)
  return passageIndex < 0 ? state : { ...state, heldVerse: { ...verseOf(first), passageIndex } }
}

/**
 * The screen that holds the verse shown first. That verse is remembered until a page is turned: each size tried would
 * otherwise lead a little further back.
 */
function findPlace(
  frames: readonly BibleFrame[],
  shown: BibleFrameState | undefined,
): Pick<BibleFrameState, 'currentFrame' | 'heldVerse'> {
  const first = shown?.heldVerse ?? shown?.frames[shown.currentFrame]
  const place = first ? frames.findIndex((frame) => holdsVerse(frame, first)) : -1
  return {
    currentFrame: place >= 0 ? place : clampIndex(shown?.currentFrame ?? 0, frames.length),
    // One that has gone with its passage must not be looked for in another.
    heldVerse: first && place >= 0 ? verseOf(first) : undefined,
  }
}

type HeldVerse = NonNullable<BibleFrameState['heldVerse']>

const verseOf = ({ passageIndex, startVerseIndex }: HeldVerse): HeldVerse => ({
  passageIndex,
  startVerseIndex,
})

const holdsVerse = (frame: BibleFrame, { passageIndex, startVerseIndex: first }: HeldVerse) =>
  frame.passageIndex === passageIndex && frame.startVerseIndex <= first && first <= frame.endVerseIndex

export function changeFrameStates(
  slide: BibleSlide,
  change: (state: BibleFrameState, outputKey: string) => BibleFrameState,
): BibleSlide {
  const entries = Object.entries(slide.framesByProfile ?? {})
  const changed = entries.map(([key, state]) => [key, change(state, key)] as const)
  return changed.some(([, state], index) => state !== entries[index][1])
    ? { ...slide, framesByProfile: Object.fromEntries(changed) }
    : slide
}
