import type { BibleSlide, ProjectionProfile, Slide } from '../../bridge/records/program'
import { DEFAULT_OUTPUT } from '../../bridge/records/program'
import { getCanvasSize } from './canvas'
import { changeFrameStates } from './frame-states'
import type { UndoState } from './history'
import { getSlideStyle } from './payload'
import { sameJson } from './plain-data'

/**
 * Marks the Bible screens that an edit has made wrong, so that they are measured again. Otherwise another
 * output would go on with screens cut for the old verses, the old text size or the old canvas.
 */
export function markOutdatedFrames(before: UndoState, after: UndoState): readonly Slide[] {
  const { program } = after
  const stylesChanged = before.defaultStyle !== after.defaultStyle || before.profiles !== after.profiles
  if (!stylesChanged && before.program === program) return program

  const previous = new Map(before.program.map((slide) => [slide.id, slide]))
  const marked = program.map((slide) => {
    const old = previous.get(slide.id)
    const isAffected = slide.type === 'bible' && old?.type === 'bible' && (stylesChanged || slide !== old)
    return isAffected ? markSlide(slide, old, before, after) : slide
  })
  return marked.some((slide, index) => slide !== program[index]) ? marked : program
}

function markSlide(slide: BibleSlide, old: BibleSlide, before: UndoState, after: UndoState): BibleSlide {
  const sameVerses = sameJson(slide.passages, old.passages)
  return changeFrameStates(slide, (state, outputId) => {
    const isFresh = state !== old.framesByProfile?.[outputId]
    if (state.dirty || isFresh) return state
    const sameLayout = sameJson(layoutInputs(slide, outputId, after), layoutInputs(old, outputId, before))
    return sameVerses && sameLayout ? state : { ...state, dirty: true }
  })
}

/** Everything but the verses that decides how much fits on a screen. */
function layoutInputs(slide: BibleSlide, outputId: string, state: UndoState): unknown {
  const profile = findProfile(state.profiles, outputId)
  // Screens of an output that is gone are nobody's; they are left alone.
  if (profile === undefined) return undefined
  const { text, layout } = getSlideStyle(state.defaultStyle, slide, profile)
  return [
    getCanvasSize(profile),
    [text?.fontFamily, text?.fontSize, text?.lineHeight, text?.letterSpacing],
    layout,
  ]
}

function findProfile(
  profiles: readonly ProjectionProfile[],
  outputId: string,
): ProjectionProfile | null | undefined {
  return outputId === DEFAULT_OUTPUT ? null : profiles.find((profile) => profile.id === outputId)
}
