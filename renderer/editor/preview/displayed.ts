import { useMemo } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { DEFAULT_OUTPUT, type ProjectionProfile, type Slide } from '../../../bridge/records/program'
import type { BackgroundConfig, LayoutStyle, SlideStyle } from '../../../bridge/records/style'
import { type CanvasSize, getCanvasSize } from '../../program/canvas'
import { fitStyle } from '../../program/margins'
import { getSlideStyle } from '../../program/payload'
import { type ProgramStore, useProgramStore } from '../../program/store'
import { getProfileEffectiveStyle } from '../../program/style'
import { useHallSize } from '../outputs/hall-size'

/** What the preview shows: the item being edited, else the new one being made, else the current item. */
export function getDisplayedSlide(state: ProgramStore): Slide | undefined {
  return state.getEditingSlide() ?? state.creationDraft ?? state.program[state.currentIndex]
}

export const useDisplayedSlide = () => useProgramStore(getDisplayedSlide)

export const useActiveProfile = (): ProjectionProfile | null =>
  useProgramStore((state) => state.getActiveProfile())

/** Names the output whose Bible screens are shown, measured and moved. */
export const useOutputId = () => useProgramStore((state) => state.activeProfileId ?? DEFAULT_OUTPUT)

/** The canvas that the styles of this level are made for. */
export function useCanvasSize(): CanvasSize {
  const profile = useActiveProfile()
  return useMemo(() => getCanvasSize(profile), [profile])
}

/** The canvas that people see: the built-in output fills the hall's display, whatever shape that has. */
export function useShownCanvas(): CanvasSize {
  const canvas = useCanvasSize()
  const hall = useHallSize()
  return useActiveProfile() || !hall ? canvas : hall
}

/**
 * The style of the displayed item on the active output, without the styles of its sections. It stays the same
 * object while only the item's cursor moves, so a step draws no page again that it doesn't concern.
 */
export function useDisplayedStyle(): SlideStyle {
  const defaultStyle = useProgramStore((state) => state.defaultStyle)
  const profile = useActiveProfile()
  const { id, type, style } = useProgramStore(
    useShallow((state) => {
      const slide = getDisplayedSlide(state)
      // Beside an edited file lies its draft, which has the looks that it was given since.
      return { id: slide?.id, type: slide?.type, style: (state.creationDraft ?? slide)?.style }
    }),
  )
  const canvas = useShownCanvas()
  return useMemo(() => {
    if (id && type) {
      const own = getSlideStyle(defaultStyle, { id, type, style }, profile)
      return profile ? own : fitStyle(own, canvas)
    }
    return profile ? getProfileEffectiveStyle(profile, defaultStyle) : fitStyle(defaultStyle, canvas)
  }, [defaultStyle, profile, canvas, id, type, style])
}

interface CanvasLook {
  readonly background: BackgroundConfig | null
  readonly layout: LayoutStyle
}

/** What lies behind the page and where its text may stand; a section being designed shows its own. */
export function useCanvasLook(): CanvasLook {
  const style = useDisplayedStyle()
  const designStyle = useProgramStore((state) => state.getSectionStyleForDesign())
  return useMemo(() => {
    // A null background means none; only an absent one leaves the item's in place.
    const background = designStyle?.background === undefined ? style.background : designStyle.background
    return { background, layout: { ...style.layout, ...designStyle?.layout } }
  }, [style, designStyle])
}
