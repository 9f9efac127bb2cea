import type { BibleFrame, Slide, SlideType } from '../../../bridge/records/program'
import { setPlace } from '../cursors'
import { storeBibleFrames } from '../frame-states'
import { changeSlideOf, type RunningOrder } from '../items'
import { stepProgram } from '../navigation'
import type { SlideOf } from '../records'
import { showSermonPage } from '../sermon'
import type { Access } from '../state'

/** Where the programme stands. Moving through it is neither a change to save nor a step to undo. */
export const createCursorActions = ({ get, change }: Access) => {
  const pick = <T extends SlideType>(id: string, type: T, turn: (slide: SlideOf<T>) => Slide) =>
    change(({ program }) => ({ program: changeSlideOf(program, id, type, turn) }))

  const turnTo = (id: string, type: 'lyrics' | 'bible', place: number, outputIds?: readonly string[]) =>
    pick(id, type, (slide) => setPlace(slide, place, outputIds))

  const navigate = (direction: 1 | -1): boolean => {
    const step = stepProgram(get(), direction)
    change(() => step)
    return step !== undefined
  }

  return {
    /** One step through the programme, for an operator whom nobody watches; false at its end. */
    navigateNext: (): boolean => navigate(1),
    navigatePrev: (): boolean => navigate(-1),

    /** Where a step has led. */
    goTo: ({ program, currentIndex }: RunningOrder): void => change(() => ({ program, currentIndex })),

    setCurrentSection: (id: string, sectionIndex: number): void => turnTo(id, 'lyrics', sectionIndex),

    /** Turns the named output to one of its screens; all others go to the verse that it begins with. */
    setBibleFrame: (id: string, outputId: string, frameIndex: number): void =>
      turnTo(id, 'bible', frameIndex, [outputId]),

    /** Stores the screens that were measured for one output. */
    initBibleFrames(id: string, outputId: string, frames: readonly BibleFrame[]): void {
      change(({ program }) => ({
        program: changeSlideOf(program, id, 'bible', (slide) => storeBibleFrames(slide, outputId, frames)),
      }))
    },

    setSermonProjectionIndex(id: string, pageIndex: number): void {
      pick(id, 'sermon', (slide) => showSermonPage(slide, pageIndex))
    },
  }
}
