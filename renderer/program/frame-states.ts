import type { BibleFrame, BibleFrameState, BibleSlide } from '../../bridge/records/program'
import { clampIndex } from './plain-data'

function frameStates(slide: BibleSlide): BibleFrameState[] {
  return Object.values(slide.framesByProfile ?? {})
}

/**
 * The screen a Bible item is at. Outputs with larger text have more screens; all advance together, and one
 * that has run out of screens stays on its last.
 */
export function getBibleLogicalCursor(slide: BibleSlide): number {
  return Math.max(0, ...frameStates(slide).map((state) => state.currentFrame ?? 0))
}

export function getBibleMaxFrameCount(slide: BibleSlide): number {
  return Math.max(0, ...frameStates(slide).map((state) => state.frames.length))
}

export function showBibleFrame(slide: BibleSlide, frameIndex: number): BibleSlide {
  return changeFrameStates(slide, (state) => {
    const currentFrame = clampIndex(frameIndex, state.frames.length)
    return state.currentFrame === currentFrame ? state : { ...state, currentFrame }
  })
}

/** Stores newly measured screens of one output, which stays where it was as far as there are screens. */
export function storeBibleFrames(
  slide: BibleSlide,
  outputKey: string,
  frames: readonly BibleFrame[],
): BibleSlide {
  const previous = slide.framesByProfile?.[outputKey]?.currentFrame ?? 0
  const state = { frames, currentFrame: clampIndex(previous, frames.length), dirty: false }
  return { ...slide, framesByProfile: { ...slide.framesByProfile, [outputKey]: state } }
}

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
