import type { BibleFrame, Slide, SlideType } from '../../../bridge/records/program'
import { setPlace } from '../cursors'
import { changeFrameStates, storeBibleFrames } from '../frame-states'
import { changeSlideOf, type RunningOrder } from '../items'
import { stepInside, stepProgram } from '../navigation'
import type { SlideOf } from '../records'
import { revealPoints, showSermonPage } from '../sermon'
import type { Access } from '../state'

type TurnedType = 'lyrics' | 'ppt' | 'pdf' | 'image' | 'bible'

/** Where the programme stands. Moving through it is neither a change to save nor a step to undo. */
export const createCursorActions = ({ get, change }: Access) => {
  const pick = <T extends SlideType>(id: string, type: T, turn: (slide: SlideOf<T>) => Slide) =>
    change(({ program }) => ({ program: changeSlideOf(program, id, type, turn) }))

  const turnTo = (id: string, type: TurnedType, place: number, outputKeys?: readonly string[]) =>
    pick(id, type, (slide) => setPlace(slide, place, outputKeys))

  /** Steps inside the current item when it is of that kind, and never out of it. */
  const stepCurrent = (type: SlideType, direction: 1 | -1) =>
    change(({ program, currentIndex, seenOutputs }) => {
      const slide = program[currentIndex]
      const moved = slide?.type === type ? stepInside(slide, direction, seenOutputs) : undefined
      return moved && { program: program.with(currentIndex, moved) }
    })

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
    setCurrentPPTPage: (id: string, pageIndex: number): void => turnTo(id, 'ppt', pageIndex),
    setCurrentPDFPage: (id: string, pageIndex: number): void => turnTo(id, 'pdf', pageIndex),
    setCurrentImagePage: (id: string, pageIndex: number): void => turnTo(id, 'image', pageIndex),
    nextPPTPage: (): void => stepCurrent('ppt', 1),
    prevPPTPage: (): void => stepCurrent('ppt', -1),
    nextPDFPage: (): void => stepCurrent('pdf', 1),
    prevPDFPage: (): void => stepCurrent('pdf', -1),
    nextImagePage: (): void => stepCurrent('image', 1),
    prevImagePage: (): void => stepCurrent('image', -1),

    /** Turns the named output to one of its screens; all others go to the verse that it begins with. */
    setBibleFrame: (id: string, outputKey: string, frameIndex: number): void =>
      turnTo(id, 'bible', frameIndex, [outputKey]),

    nextBibleFrame: (_outputKey?: string): void => stepCurrent('bible', 1),
    prevBibleFrame: (_outputKey?: string): void => stepCurrent('bible', -1),

    /** Stores the screens that were measured for one output. */
    initBibleFrames(id: string, outputKey: string, frames: readonly BibleFrame[]): void {
      change(({ program }) => ({
        program: changeSlideOf(program, id, 'bible', (slide) => storeBibleFrames(slide, outputKey, frames)),
      }))
    },

    /** Asks for one output's screens to be measured again. */
    markBibleFramesDirty(id: string, outputKey: string): void {
      change(({ program }) => ({
        program: changeSlideOf(program, id, 'bible', (slide) =>
          changeFrameStates(slide, (state, key) =>
            key === outputKey && !state.dirty ? { ...state, dirty: true } : state,
          ),
        ),
      }))
    },

    setSermonProjectionIndex(id: string, pageIndex: number): void {
      pick(id, 'sermon', (slide) => showSermonPage(slide, pageIndex))
    },

    setSermonRevealCount(id: string, pageIndex: number, count: number): void {
      change(({ program }) => ({
        program: changeSlideOf(program, id, 'sermon', (slide) => revealPoints(slide, pageIndex, count)),
      }))
    },
  }
}
